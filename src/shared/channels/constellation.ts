import { type Envelope, request } from './define.ts'

/** Where a frame finds the graph of a workspace. */
export interface ConstellationDocumentRef {
  url: string
  /** Changes exactly when the graph does. */
  revision: string
  /** Where a copy of the document lies for debugging; empty when there is none. */
  debugFile: string
  workspaceId: string
}

export const constellationChannels = {
  'kelvo:getConstellation':
    request<(workspaceId?: string, viewMode?: string) => Envelope<ConstellationDocumentRef>>(2),
}
