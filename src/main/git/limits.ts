/** Kilobytes. A million files take two thirds of it, and several repositories are looked at at once. */
const MOST_MEMORY = 512 * 1024

/** macOS has no `timeout`, and few Linux machines are without it. */
const LIMITS = `ulimit -d ${MOST_MEMORY} 2> /dev/null
if command -v timeout > /dev/null; then exec timeout -s KILL "$@"; fi
exec perl -e 'alarm shift; exec @ARGV' "$@"`

type Command = [program: string, ...args: string[]]

/**
 * For git, and what starts it to look at a repository. Where git expects a file, a folder may hold a
 * pipe that nobody writes to or a link to an endless device. These limits of time and memory hold
 * without this app, which may end first.
 */
export function withinLimits(milliseconds: number, command: Command): Command {
  if (process.platform === 'win32') return command
  return ['/bin/sh', '-c', LIMITS, 'sh', String(Math.ceil(milliseconds / 1000)), ...command]
}
