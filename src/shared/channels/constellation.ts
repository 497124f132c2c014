import { request, type Unbuilt } from './define.ts'

export const constellationChannels = {
  'kelvo:getConstellation': request<(workspaceId?: string, viewMode?: string) => Unbuilt>(2),
}
