import type { ChildProcess } from 'node:child_process'
import type { Host, Page } from '../../host/api.ts'
import type { AppendCommandLog } from './command-log.ts'
import type { OwnerLifecycleGuard } from './lifetime/owner-lifecycle.ts'
import type { StartUp } from './lifetime/startup.ts'
import type { AppWindows } from './lifetime/windows.ts'

export type OwnedChildKind =
  'engine' | 'command' | 'pty' | 'chat' | 'setup' | 'consult' | 'build-spec'

/** A process with all that it started, such as a terminal. */
export interface ProcessFamily {
  readonly pid: number
  kill(signal?: string): void
  onExit(listener: () => void): unknown
}

export interface OwnedChild {
  key: string
  kind: OwnedChildKind
  handle: ChildProcess | ProcessFamily
  /** The page that asked for the child; null when none did. */
  owner: Page | null
  reason: string
  startedAt: number
}

/** Call right after a successful spawn: quitting waits for and ends whatever is registered. */
export type RegisterOwnedChild = (
  kind: OwnedChildKind,
  handle: ChildProcess | ProcessFamily | null | undefined,
  meta?: { owner?: Page | null; reason?: string },
) => OwnedChild | null

/** The ground every domain stands on. A domain is a folder whose `createX(app, …)` takes this. */
export interface App extends AppWindows {
  readonly startup: StartUp
  readonly host: Host
  readonly owners: OwnerLifecycleGuard
  appendCommandLog: AppendCommandLog
  registerOwnedChild: RegisterOwnedChild
}
