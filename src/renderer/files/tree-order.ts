const TREE_PRIORITY_FOLDERS = [
  'app',
  'src',
  'site',
  'order-world',
  'agents',
  'clients',
  'lib',
  'scripts',
  'security',
  'orrelin-mind',
  'public',
  'components',
  'pages',
  'server',
  'docs',
  'build',
]

const TREE_NOISE_FOLDERS = new Set([
  'node_modules',
  '.git',
  '.cache',
  '.next',
  'dist',
  'release',
  'coverage',
  'tmp',
  'logs',
])

const TREE_KEY_FILES = new Set([
  'readme.md',
  'agents.md',
  'claude.md',
  'package.json',
  'package-lock.json',
  'pnpm-lock.yaml',
  'yarn.lock',
])

const GIT_STATUS_LABELS: Record<string, string> = {
  modified: 'Modified',
  added: 'Added',
  deleted: 'Deleted',
  renamed: 'Renamed',
  untracked: 'Untracked',
  conflicted: 'Conflict',
}

interface TreeEntry {
  name: string
  type: string
}

function groupOf(name: string, isFolder: boolean): number {
  if (isFolder) {
    if (TREE_NOISE_FOLDERS.has(name)) return 5
    return name.startsWith('.') ? 4 : 0
  }
  if (TREE_KEY_FILES.has(name)) return 1
  return name.startsWith('.') || name.endsWith('.lock') ? 4 : 2
}

function priorityOf(name: string): number {
  const index = TREE_PRIORITY_FOLDERS.indexOf(name)
  return index < 0 ? 999 : index
}

/** Folders one works in first, then key files, other files, hidden entries, and build output last. */
export function compareTreeEntries(left: TreeEntry, right: TreeEntry): number {
  const [a, b] = [left.name.toLowerCase(), right.name.toLowerCase()]
  return (
    groupOf(a, left.type === 'directory') - groupOf(b, right.type === 'directory') ||
    priorityOf(a) - priorityOf(b) ||
    a.localeCompare(b)
  )
}

export function describeGitStatus(status: string | null | undefined): string {
  if (!status) return ''
  return GIT_STATUS_LABELS[status] ?? 'Changed'
}
