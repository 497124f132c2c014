import type { WorkspaceMapNode } from '../files/types.ts'
import type { ExternalOpenItem, WorkspaceRecord, WorkspaceRegistry } from '../workspaces/types.ts'
import { push, request } from './define.ts'

export const workspaceChannels = {
  'kelvo:listWorkspaces': request<() => WorkspaceRegistry>(0),
  'kelvo:getWorkspaceRootNode': request<(id: string) => WorkspaceMapNode | null>(1),
  'kelvo:addWorkspace': request<(root: string, name?: string) => WorkspaceRecord>(2),
  'kelvo:setActiveWorkspace': request<(id: string) => WorkspaceRecord>(1),
  'kelvo:removeWorkspace': request<(id: string) => boolean>(1),
  'kelvo:renameWorkspace': request<(id: string, name: string) => WorkspaceRecord | null>(2),
  'kelvo:takeExternalOpenFiles': request<() => ExternalOpenItem[]>(0),
  'kelvo:externalOpenPending': push<void>(),
  'kelvo:workspacesChanged': push<WorkspaceRegistry>(),
}
