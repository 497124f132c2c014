import { visibleSigns } from '../visible-signs.ts'

interface Folder {
  name: string
  path: string | null
}

/** A folder's name as shown, with the end of its path where others share it, such as "website". */
export function distinctName({ name, path }: Folder, folders: readonly Folder[]): string {
  const others = folders.filter((other) => other.name === name && other.path !== path)
  if (others.length === 0 || path === null) return name
  const folderName = endOf(path, 1)
  const isOwn = (end: string, index: number) =>
    others.every((other) => endOf(other.path ?? '', index + 1) !== end)
  const end =
    path
      .split(/[\\/]/)
      .map((_, index) => endOf(path, index + 1))
      .find(isOwn) ?? path
  // A renamed folder may lie beside one that has its former name.
  const place = end === folderName ? end : end.slice(0, -folderName.length - 1)
  return place === name ? name : `${name} (${visibleSigns(place || path)})`
}

/** The last names in a path, as many as `count`. */
function endOf(path: string, count: number): string {
  return path.split(/[\\/]/).filter(Boolean).slice(-count).join('/')
}
