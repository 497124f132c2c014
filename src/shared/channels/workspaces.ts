import type { OnboardingAnswers } from '../application/state.ts'
import type {
  ExternalOpenItem,
  LayerInstallResult,
  WorkspaceLayerAnswer,
  WorkspaceRecord,
  WorkspaceRegistry,
} from '../workspaces/types.ts'
import { push, request } from './define.ts'

export const workspaceChannels = {
  'kelvo:getWorkspaceFolderStatus': request<(id: string) => WorkspaceLayerAnswer>(1),
  'kelvo:initWorkspaceFolder': request<(id: string) => WorkspaceLayerAnswer>(1),
  'kelvo:openFolderDialog': request<() => WorkspaceRecord | null>(0),
  'kelvo:initWorkspaceLayer':
    request<(rootPath: string, answers?: OnboardingAnswers) => LayerInstallResult>(2),
  'kelvo:listWorkspaces': request<() => WorkspaceRegistry>(0),
  'kelvo:addWorkspace': request<(root: string, name?: string) => WorkspaceRecord>(2),
  'kelvo:setActiveWorkspace': request<(id: string) => WorkspaceRecord>(1),
  'kelvo:removeWorkspace': request<(id: string) => boolean>(1),
  'kelvo:renameWorkspace': request<(id: string, name: string) => WorkspaceRecord | null>(2),
  /** Asks the operator where a folder was moved to. Null when the dialog is cancelled. */
  'kelvo:locateWorkspace': request<(id: string) => WorkspaceRecord | null>(1),
  'kelvo:takeExternalOpenFiles': request<() => ExternalOpenItem[]>(0),
  'kelvo:externalOpenPending': push<void>(),
  'kelvo:workspacesChanged': push<WorkspaceRegistry>(),
  /** The id of a folder that the operator disconnected in any window. */
  'kelvo:workspaceDisconnected': push<string>(),
}
