import type { SessionTail, SessionTailsReport } from '../grid/types.ts'
import type {
  FolderPolicy,
  FolderPolicyPatch,
  TerminalKillOptions,
  TmuxWorkSession,
} from '../terminals/persistence.ts'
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
import { type Envelope, oneWay, push, request } from './define.ts'

export const terminalChannels = {
  'kelvo:listSessions':
    request<
      (filter?: SessionFilter) => Envelope<{ sessions: SessionMeta[] }, { sessions: SessionMeta[] }>
    >(1),
  /** `closed` are those that the operator ended lately, `adrift` those that run on without their page. */
  'kelvo:listLiveSessions':
    request<
      () => Envelope<
        { sessions: LiveSessionRow[]; closed: string[]; adrift: string[] },
        { sessions: LiveSessionRow[] }
      >
    >(0),
  'kelvo:readSession': request<(file: string) => Envelope<{ file: string; content: string }>>(1),
  /** Every session in tmux, those with a client in this run too. */
  'kelvo:listTmuxWorkSessions':
    request<() => Envelope<{ sessions: TmuxWorkSession[] }, { sessions: TmuxWorkSession[] }>>(0),
  /** Fails with "requester-gone", "already-attached", "not-found" or a message. */
  'kelvo:attachTmuxWorkSession':
    request<(sessionId: string) => Envelope<{ sessionId: string; cwd: string }>>(1),
  /**
   * Null asks for the folder in which work starts when none is named. `damagedFile` is where the file
   * of all policies is, when it can't be read.
   */
  'kelvo:getFolderPolicy':
    request<
      (
        rootPath: string | null,
      ) => Envelope<FolderPolicy & { damagedFile?: string }, Pick<FolderPolicy, 'cloud' | 'host'>>
    >(1),
  /** A policy that couldn't be `saved` holds until the app ends. */
  'kelvo:setFolderPolicy':
    request<
      (
        rootPath: string,
        patch: FolderPolicyPatch,
      ) => Envelope<
        FolderPolicy & { saved: boolean; damagedFile?: string },
        Pick<FolderPolicy, 'cloud' | 'host'>
      >
    >(2),
  'kelvo:folderPolicyChanged': push<void>(),
  'terminal:create':
    request<
      (
        targetPath?: string,
        context?: TerminalSessionContext,
        execPreset?: string,
        options?: TerminalCreateOptions,
      ) => TerminalCreateResult
    >(4),
  /** The command that starts an agent in the operator's shell; null when its program isn't found. */
  'terminal:agentCommand': request<(preset: string) => string | null>(1),
  'terminal:ack': request<(sessionId: string) => TerminalReplay>(1),
  'terminal:write': oneWay<(sessionId: string, data: string) => void>(2),
  'terminal:consumed': oneWay<(sessionId: string, seq: number) => void>(2),
  'terminal:resize': oneWay<(sessionId: string, cols: number, rows: number) => void>(3),
  'terminal:kill':
    request<(sessionId: string, options?: TerminalKillOptions) => TerminalKillResult>(2),
  'terminal:saveAttachment':
    request<(attachment: TerminalAttachment) => Envelope<SavedTerminalAttachment>>(1),
  'terminal:snapshotSave': oneWay<(payload: TerminalSnapshot) => void>(1),
  'terminal:restoreSnapshot': request<() => TerminalRestoredSnapshot>(0),
  'kelvo:sessionTails':
    request<() => Envelope<SessionTailsReport, { tails: Record<string, SessionTail> }>>(0),
  /** Ends the sessions with these ids; without any, all sessions of the page. */
  'kelvo:killAllOwned':
    request<(ids?: string[]) => Envelope<{ killed: number }, { killed: number }>>(1),
  'terminal:data': push<TerminalDataPush>(),
  'terminal:exit': push<TerminalExitPush>(),
}
