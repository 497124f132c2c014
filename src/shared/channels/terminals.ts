import type {
  LiveSessionRow,
  SavedTerminalAttachment,
  SessionFilter,
  SessionMeta,
  TerminalAttachment,
  TerminalCreateOptions,
  TerminalCreateResult,
  TerminalDataPush,
  TerminalExitPush,
  TerminalKillResult,
  TerminalReplay,
  TerminalRestoredSnapshot,
  TerminalSessionContext,
  TerminalSnapshot,
} from '../terminals/types.ts'
import { type Envelope, oneWay, push, request, type Unbuilt } from './define.ts'

export const terminalChannels = {
  'kelvo:listSessions':
    request<
      (filter?: SessionFilter) => Envelope<{ sessions: SessionMeta[] }, { sessions: SessionMeta[] }>
    >(1),
  'kelvo:listLiveSessions':
    request<() => Envelope<{ sessions: LiveSessionRow[] }, { sessions: LiveSessionRow[] }>>(0),
  'kelvo:cliUsage': request<() => Unbuilt>(0),
  'kelvo:readSession': request<(file: string) => Envelope<{ file: string; content: string }>>(1),
  'kelvo:listTmuxWorkSessions': request<() => Unbuilt>(0),
  'kelvo:attachTmuxWorkSession': request<(sessionId: string) => Unbuilt>(1),
  'kelvo:getFolderPolicy': request<(rootPath: string) => Unbuilt>(1),
  'kelvo:setFolderPolicy': request<(rootPath: string, patch: unknown) => Unbuilt>(2),
  'terminal:create':
    request<
      (
        targetPath?: string,
        context?: TerminalSessionContext,
        execPreset?: string,
        options?: TerminalCreateOptions,
      ) => TerminalCreateResult
    >(4),
  'terminal:ack': request<(sessionId: string) => TerminalReplay>(1),
  'terminal:write': oneWay<(sessionId: string, data: string) => void>(2),
  'terminal:consumed': oneWay<(sessionId: string, seq: number) => void>(2),
  'terminal:resize': oneWay<(sessionId: string, cols: number, rows: number) => void>(3),
  'terminal:kill': request<(sessionId: string) => TerminalKillResult>(1),
  'terminal:saveAttachment':
    request<(attachment: TerminalAttachment) => Envelope<SavedTerminalAttachment>>(1),
  'terminal:snapshotSave': oneWay<(payload: TerminalSnapshot) => void>(1),
  'terminal:restoreSnapshot': request<() => TerminalRestoredSnapshot>(0),
  'kelvo:sessionTails': request<() => Unbuilt>(0),
  'kelvo:agentCensus': request<() => Unbuilt>(0),
  'kelvo:killAllOwned': request<(ids: string[]) => Unbuilt>(1),
  'terminal:data': push<TerminalDataPush>(),
  'terminal:exit': push<TerminalExitPush>(),
}
