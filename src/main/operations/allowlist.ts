import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { StartUp } from '../application/lifetime/startup.ts'
import { type HostProbe, hostProbes } from './host-probes.ts'

export interface AllowlistEntry {
  id: string
  label: string
  cwd: string
  /** `node` stands for the Node.js that runs the app, which runs the Core's scripts too. */
  command: string
  args: string[]
  /** A file of the Core without which there is nothing to run. */
  needs?: string
  /** Asked again and again while its screen is shown: only a changed outcome is recorded. */
  isPolled?: boolean
  /** The only system that has the program. */
  platform?: NodeJS.Platform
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
  const coreScript = (id: string, label: string, script: string, ...args: string[]) => ({
    ...inCore(id, label, 'node', script, ...args),
    needs: script,
  })
  const inApp = (id: string, label: string, ...args: string[]) => ({
    id,
    label,
    cwd: APP_ROOT,
    command: 'npm',
    args,
  })
  const probe = (id: string, label: string, [command, ...args]: HostProbe) => ({
    ...inCore(id, label, command, ...args),
    isPolled: true,
  })
  const probes = hostProbes()
  return [
    coreScript('branchStatus', 'Branch status', 'scripts/branch-sync.js', 'status', '--json'),
    // Without a prefix npm would look for a package in every folder above, and run its tests.
    {
      ...inCore('kelvoEvals', 'Orrelin Core tests', 'npm', 'test', '--prefix', '.'),
      needs: 'package.json',
    },
    // All tests together take longer than a command may.
    inApp('npmTest', 'Orrelin OS smoke test', 'test', '--', 'e2e/operations.test.ts'),
    inApp('kelvoBuild', 'Orrelin OS build', 'run', 'build'),
    inApp(
      'hostVerify',
      'Orrelin OS Chromium verify',
      'run',
      'e2e',
      '--',
      'src/host/host.e2e.test.ts',
    ),
    coreScript('skillsDoctor', 'Core skill-layer doctor', 'scripts/orrelin-os.js', 'doctor'),
    probe('healthUptime', 'Load averages (uptime)', ['uptime']),
    probe('healthSwap', 'Swap usage', probes.swap),
    probe('healthPressure', 'VM memory-pressure level', probes.pressure),
    probe('healthCpuHogs', 'Top CPU processes', probes.cpuHogs),
    probe('healthMemHogs', 'Top memory processes', probes.memoryHogs),
    probe('healthClaudeSessions', 'Claude CLI sessions', probes.claudeSessions),
    {
      ...inCore(
        'healthRevealActivityMonitor',
        'Reveal in Activity Monitor',
        'open',
        '-a',
        'Activity Monitor',
      ),
      platform: 'darwin',
    },
  ]
}

export function missingScript({ cwd, needs }: AllowlistEntry): string | null {
  return needs && !existsSync(join(cwd, needs)) ? `There is no ${needs} in this Core.` : null
}

/** Why the command can't do anything here; null for one that can. */
export function obstacleTo(entry: AllowlistEntry): string | null {
  const { platform = process.platform } = entry
  return platform === process.platform ? missingScript(entry) : 'Only macOS has this program.'
}

export function commandText({ command, args }: Pick<AllowlistEntry, 'command' | 'args'>): string {
  return [command, ...args].join(' ')
}
