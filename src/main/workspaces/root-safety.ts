import { dirname, join } from 'node:path'
import type { StartUp } from '../application/lifetime/startup.ts'
import { isInside, realPathForGuard, realPathOrSame } from './path-boundary.ts'

const SYSTEM_TREES = [
  '/usr',
  '/bin',
  '/sbin',
  '/System',
  '/Library',
  '/opt',
  '/dev',
  '/cores',
  '/Applications',
  '/private/etc',
  '/etc',
  '/boot',
  '/lib',
  '/lib64',
  // Here even making a folder can hold the process up for ever.
  '/proc',
  '/sys',
]

/** Broad themselves, while the folders inside them may be projects. */
const CONTAINERS = [
  '/etc',
  '/var',
  '/private',
  '/private/var',
  '/tmp',
  '/private/tmp',
  '/Users',
  '/home',
  '/Volumes',
  '/Network',
]

const SENSITIVE_HOME_FOLDERS = [
  '.ssh',
  '.aws',
  '.gnupg',
  '.config',
  '.kube',
  '.docker',
  '.orrelin-creds',
  '.tamblor-creds',
  'Library',
]

/**
 * A connected folder is open to reading, writing, terminals and commits, so one that holds half
 * the machine would undo every later check. Expects a real path.
 */
export function assertSafeWorkspaceRoot(
  folder: string,
  homeFolder: string,
  { CREDS_DIR, CORE_ROOT }: Pick<StartUp, 'CREDS_DIR' | 'CORE_ROOT'>,
): void {
  const home = realPathOrSame(homeFolder)
  if (dirname(folder) === folder) {
    throw new Error('Refusing to register the filesystem root as a workspace')
  }
  if (isInside(home, folder)) {
    throw new Error(
      'Refusing to register your home folder or a parent of it; pick a specific project folder',
    )
  }
  if (CONTAINERS.includes(folder)) {
    throw new Error('Refusing to register a system directory as a workspace')
  }
  if (SYSTEM_TREES.some((tree) => isInside(folder, tree))) {
    throw new Error(
      'Refusing to register a system directory (or a folder inside one) as a workspace',
    )
  }
  const credentials = realPathForGuard(CREDS_DIR)
  const sensitive = SENSITIVE_HOME_FOLDERS.map((name) => realPathOrSame(join(home, name)))
  if ([credentials, ...sensitive].some((closed) => isInside(folder, closed))) {
    throw new Error(
      'Refusing to register a sensitive credential or system folder; pick a project folder',
    )
  }
  // The Core is open already, whatever lies in it.
  if (isInside(credentials, folder) && folder !== realPathForGuard(CORE_ROOT)) {
    throw new Error(
      'Refusing to register a folder that holds your credentials; pick a folder beside them',
    )
  }
}
