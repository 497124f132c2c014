import { lastPathSegments } from '../widgets/paths.ts'

/** What is in use of a folder: open files and those with unsaved changes, by path, and terminals. */
export interface FolderUse {
  open: readonly string[]
  unsaved: readonly string[]
  terminals: number
}

/** Null when nothing of the folder is in use. */
export function disconnectQuestion(
  name: string,
  { open, unsaved, terminals }: FolderUse,
): string | null {
  const later = 'can’t be saved until the folder is connected again.'
  const lines: string[] = []
  if (unsaved.length > 0) {
    const names = unsaved.map((path) => lastPathSegments(path))
    const changes = new Intl.ListFormat('en').format(names)
    lines.push(`The unsaved changes to ${changes} are kept, but ${later}`)
  } else if (open.length > 0) {
    lines.push(
      open.length === 1
        ? `A file of it is open. It ${later}`
        : `${open.length} of its files are open. They ${later}`,
    )
  }
  if (terminals > 0) {
    const running = terminals === 1 ? 'A terminal runs' : `${terminals} terminals run`
    lines.push(`${running} there and will go on. Agents at work in its chats will be stopped.`)
  }
  return lines.length > 0 ? [`Disconnect ${name}?`, ...lines].join('\n\n') : null
}
