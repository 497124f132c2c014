import type { KelvoOS } from '../../../shared/channels/bridge.ts'
import { isAbsolutePath, lastPathSegment } from '../../../shared/constellation/paths.ts'
import type { FileEntry } from '../../../shared/files/types.ts'
import { fileDisplay, isImageFileName } from '../../files/file-kinds.ts'
import { fileTab, imageTab, type WorkbenchTab } from './dock-tabs.ts'

export interface OpenedFile extends Pick<FileEntry, 'path' | 'rel' | 'name'> {
  tab: WorkbenchTab
}

type Readers = Pick<
  KelvoOS,
  'readFile' | 'readImageFile' | 'readConstellationFile' | 'readConstellationImage'
>

/**
 * Reads a file before it gets a tab: one that can't be read gets none. The Core's own graph names
 * files relative to the Core; only the main process knows where those are.
 */
export async function readForTab(bridge: Readers, path: string): Promise<OpenedFile> {
  const name = lastPathSegment(path)
  const isAbsolute = isAbsolutePath(path)
  if (isImageFileName(name)) {
    const image = await (isAbsolute
      ? bridge.readImageFile(path)
      : bridge.readConstellationImage(path))
    return { ...pick(image), tab: imageTab(image) }
  }
  if (isAbsolute && fileDisplay(name) === 'outside') return withFileTab({ path, rel: path, name })
  const file = await (isAbsolute ? bridge.readFile(path) : bridge.readConstellationFile(path))
  return withFileTab(pick(file))
}

const pick = ({ path, rel, name }: Pick<FileEntry, 'path' | 'rel' | 'name'>) => ({
  path,
  rel,
  name,
})

function withFileTab(file: Pick<FileEntry, 'path' | 'rel' | 'name'>): OpenedFile {
  return { ...file, tab: fileTab(file, Date.now()) }
}
