export type HostProbe = [program: string, ...args: string[]]

/**
 * A session's command line can hold its whole brief, so only what tells that it works with the
 * greatest effort is left of it.
 */
const CLAUDE_SESSIONS = `ps -axwwo pid=,rss=,command= | awk '$3 == "claude" || $3 ~ /\\/claude$/ { print $1, $2, $3 (/--effort(=| +)max([^A-Za-z0-9_]|$)/ ? " --effort max" : "") }'`

/** Prints the swap of Linux in the words of macOS. */
const SWAP_OF_LINUX =
  '/^SwapTotal:/ { total = $2 / 1024 } /^SwapFree:/ { free = $2 / 1024 } END { printf "total = %.2fM  used = %.2fM  free = %.2fM\\n", total, total - free, free }'

/**
 * The shares of one second, as `ps` only knows a process's average since its start. A line tells
 * id, percent of a processor, resident kilobytes and name.
 */
const PROCESSES_OF_LINUX = `
look() { cat /proc/uptime /proc/[0-9]*/stat 2>/dev/null; }
{ look; sleep 1; look; } | awk -v hertz="$(getconf CLK_TCK)" -v page="$(getconf PAGESIZE)" '
  NF == 2 { seconds = $1 - time; time = $1; next }
  {
    name = values = $0
    sub(/^[0-9]+ \\(/, "", name)
    sub(/\\)[^)]*$/, "", name)
    sub(/.*\\) /, "", values)
    split(values, value, " ")
    ticks = value[12] + value[13]
    if ($1 in before) {
      share = 100 * (ticks - before[$1]) / hertz / seconds
      printf "%d %.1f %d %s\\n", $1, share, value[22] * page / 1024, name
    }
    before[$1] = ticks
  }'`

/** Commands that only look at the machine, in the same form on macOS and Linux. */
export function hostProbes(platform = process.platform) {
  const isLinux = platform === 'linux'
  const pipeline = (text: string): HostProbe => ['/bin/sh', '-lc', text]
  return {
    swap: (isLinux
      ? ['awk', SWAP_OF_LINUX, '/proc/meminfo']
      : ['sysctl', '-n', 'vm.swapusage']) as HostProbe,
    // Linux has no such level: there it fails, and pages say that they don't know.
    pressure: ['sysctl', '-n', 'kern.memorystatus_vm_pressure_level'] as HostProbe,
    cpuHogs: pipeline(
      isLinux
        ? `echo "PID %CPU RSS COMMAND"; ${PROCESSES_OF_LINUX} | sort -k2 -nr | head -7`
        : 'ps -axo pid,pcpu,rss,comm -r | head -8',
    ),
    memoryHogs: pipeline(
      isLinux
        ? `${PROCESSES_OF_LINUX} | sort -k3 -nr | head -8 | awk '{ t = $2; $2 = $3; $3 = t } 1'`
        : 'ps -axo pid,rss,pcpu,comm | sort -k2 -nr | head -8',
    ),
    claudeSessions: pipeline(CLAUDE_SESSIONS),
  }
}
