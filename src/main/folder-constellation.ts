import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import type { GraphViewMode } from '../shared/constellation/document-types.ts'
import { errorMessage } from '../shared/values.ts'
import { writeFileAtomically } from './application/storage/files.ts'
import { buildAgentGraph } from './constellation/folder-graph/model.ts'
import { renderFolderGraph } from './constellation/folder-graph/page.ts'

export { buildAgentGraph }

const folder = dirname(fileURLToPath(import.meta.url))

/** A folder's graph as HTML. For scripts outside the app, like this whole module. */
export function renderFolderGraphHtml(
  folderPath: string,
  options: { viewMode?: GraphViewMode } = {},
): string {
  return renderFolderGraph(folder, folderPath, options)
}

/** Writes the folder's graph to an HTML file, and answers its URL. */
export function buildFolderConstellation(
  folderPath: string,
  workspaceId: string,
  userDataDir: string,
): { url: string } | { error: string } {
  let html: string
  try {
    html = renderFolderGraphHtml(folderPath)
  } catch (error) {
    return { error: errorMessage(error) }
  }
  const file = join(userDataDir, `constellation-${workspaceId.replace(/[^a-z0-9]/gi, '_')}.html`)
  try {
    writeFileAtomically(file, html)
    return { url: pathToFileURL(file).href }
  } catch (error) {
    return { error: `Cannot write constellation: ${errorMessage(error)}` }
  }
}
