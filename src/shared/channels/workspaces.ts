import type { WorkspaceMapNode } from '../files/types.ts'
import { push, request, type Unbuilt } from './define.ts'

export const workspaceChannels = {
  'kelvo:listWorkspaces': request<() => Unbuilt>(0),
  'kelvo:getWorkspaceRootNode': request<(id: string) => WorkspaceMapNode | null>(1),
  'kelvo:addWorkspace': request<(root: string, name?: string) => Unbuilt>(2),
  'kelvo:setActiveWorkspace': request<(id: string) => Unbuilt>(1),
  'kelvo:removeWorkspace': request<(id: string) => boolean>(1),
  'kelvo:renameWorkspace': request<(id: string, name: string) => Unbuilt>(2),
  'kelvo:takeExternalOpenFiles': request<() => Unbuilt>(0),
  'kelvo:externalOpenPending': push<void>(),
  'kelvo:workspacesChanged': push<Unbuilt>(),
}
