import { existsSync, renameSync } from 'node:fs'

/** The copies' paths, by the path that each damaged file had. */
const copies = new Map<string, string>()

/** Makes room for a new file without losing a damaged one, which may hold work with a slip in it. */
export function setAside(file: string): void {
  const copy = `${file}.corrupt-${Date.now()}`
  renameSync(file, copy)
  copies.set(file, copy)
}

/** Where the file is that was set aside since this start, until the operator takes it away. */
export function damagedCopy(file: string): string | undefined {
  const copy = copies.get(file)
  return copy && existsSync(copy) ? copy : undefined
}
