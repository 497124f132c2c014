import type { StartUp } from '../application/startup.ts'

export interface AllowlistEntry {
  id: string
  label: string
  cwd: string
  /** `node` stands for this program, which runs the Core's scripts. */
  command: string
  args: string[]
}

/** All that a page can have run. Pages send an id; no text of theirs reaches a command. */
export function createAllowlist({
  CORE_ROOT,
  APP_ROOT,
}: Pick<StartUp, 'CORE_ROOT' | 'APP_ROOT'>): readonly AllowlistEntry[] {
  const inCore = (id: string, label: string, command: string, ...args: string[]) => ({
    id,
    label,
    cwd: CORE_ROOT,
    command,
    args,
  })
  const inApp = (id: string, label: string, ...args: string[]) => ({
    id,
    label,
    cwd: APP_ROOT,
    command: 'npm',
    args,
  })
  const pipeline = (id: string, label: string, text: string) =>
    inCore(id, label, '/bin/sh', '-lc', text)
  return [
    inCore('branchStatus', 'Branch status', 'node', 'scripts/branch-sync.js', 'status', '--json'),
    // Without a prefix npm would look for a package in every folder above, and run its tests.
    inCore('kelvoEvals', 'Orrelin Core tests', 'npm', 'test', '--prefix', '.'),
    inApp('npmTest', 'Orrelin OS smoke test', 'test'),
    inApp('kelvoBuild', 'Orrelin OS build', 'run', 'build'),
    inApp('hostVerify', 'Orrelin OS Chromium verify', 'run', 'e2e'),
    inCore('skillsDoctor', 'Core skill-layer doctor', 'node', 'scripts/orrelin-os.js', 'doctor'),
    inCore('healthUptime', 'Load averages (uptime)', 'uptime'),
    inCore('healthSwap', 'Swap usage', 'sysctl', '-n', 'vm.swapusage'),
    inCore(
      'healthPressure',
      'VM memory-pressure level',
      'sysctl',
      '-n',
      'kern.memorystatus_vm_pressure_level',
    ),
    pipeline('healthCpuHogs', 'Top CPU processes', 'ps -axo pid,pcpu,rss,comm -r | head -8'),
    pipeline(
      'healthMemHogs',
      'Top memory processes',
      'ps -axo pid,rss,pcpu,comm | sort -k2 -nr | head -8',
    ),
    pipeline(
      'healthClaudeSessions',
      'Claude CLI sessions',
      `ps -axo pid=,rss=,command= | awk '$3 == "claude" || $3 ~ /\\/claude$/'`,
    ),
    inCore(
      'healthRevealActivityMonitor',
      'Reveal in Activity Monitor',
      'open',
      '-a',
      'Activity Monitor',
    ),
  ]
}

export function commandText({ command, args }: Pick<AllowlistEntry, 'command' | 'args'>): string {
  return [command, ...args].join(' ')
}
