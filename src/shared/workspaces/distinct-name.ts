import { visibleSigns } from '../visible-signs.ts'

interface Folder {
  name: string
  path: string | null
}

/** To be shown: every client may have its "website". The folders around such a one tell them apart. */
export function distinctName({ name, path }: Folder, folders: readonly Folder[]): string {
  const others = folders.filter((other) => other.name === name && other.path !== path)
  if (others.length === 0 || path === null) return name
  const places = path.split(/[\\/]/).map((_, index) => foldersAround(path, index + 1))
  const place = places.find((one, index) =>
    others.every((other) => foldersAround(other.path ?? '', index + 1) !== one),
  )
  // A renamed folder may lie beside one that has its former name.
  return `${name} (${visibleSigns(place || path)})`
}

/** The nearest ones. */
function foldersAround(path: string, count: number): string {
  const names = path.split(/[\\/]/).filter(Boolean)
  return names.slice(-1 - count, -1).join('/')
}
