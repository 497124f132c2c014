const REASONS: Partial<Record<string, string>> = {
  ENOENT: 'is missing',
  EISDIR: 'is a folder, not a file',
  EACCES: 'is protected; check its permissions',
  EPERM: 'is protected; check its permissions',
  EROFS: 'is on a disk that can only be read',
  ENOSPC: 'finds no room: the disk is full',
  EDQUOT: 'finds no room: the disk is full',
}

/** What the file system says is wrong with a file, for an operator who knows it as `name`. */
export function inPlainWords(name: string, message: string): string {
  const reason = REASONS[/^E[A-Z]+(?=:)/.exec(message)?.[0] ?? '']
  return reason ? `${name} ${reason}` : message
}
