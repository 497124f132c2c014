import { kelvoOS } from '../bridge.ts'

/**
 * Call it straight from the drop event: the browser empties the drop data when the handler returns.
 * The paths follow, since only the main process knows where a file lies.
 */
export async function collectDroppedPaths(drop: DataTransfer | null): Promise<string[]> {
  if (!drop) return []
  const items = [...drop.items].filter((item) => item.kind === 'file')
  const files = [...items.map((item) => item.getAsFile()), ...drop.files].filter((file) => !!file)
  const paths = await Promise.all(files.map((file) => kelvoOS.droppedFilePath(file)))
  return [...new Set(paths.filter(Boolean))]
}
