import { dirname, join } from 'node:path'
import { isInside, realPathOrSame } from './path-boundary.ts'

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
export function assertSafeWorkspaceRoot(folder: string, homeFolder: string): void {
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
  if (SENSITIVE_HOME_FOLDERS.some((name) => isInside(folder, realPathOrSame(join(home, name))))) {
    throw new Error(
      'Refusing to register a sensitive credential or system folder; pick a project folder',
    )
  }
}
