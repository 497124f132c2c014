import { visibleSigns } from '../visible-signs.ts'

interface Folder {
  name: string
  path: string | null
}

/** To be shown: every client may have its "website". The folder around such a one tells them apart. */
export function distinctName(folder: Folder, folders: readonly Folder[]): string {
  const isAlone = folders.every(({ name, path }) => name !== folder.name || path === folder.path)
  const parent = !isAlone && folder.path?.split(/[\\/]/).filter(Boolean).at(-2)
  return parent ? `${folder.name} (${visibleSigns(parent)})` : folder.name
}
