import type { ChildProcess } from 'node:child_process'
import type { IPty } from 'node-pty'
import type { Host, Page } from '../../host/api.ts'
import type { AppendCommandLog } from './command-log.ts'
import type { OwnerLifecycleGuard } from './owner-lifecycle.ts'
import type { StartUp } from './startup.ts'
import type { AppWindows } from './windows.ts'

type OwnedChildKind = 'pty' | 'chat' | 'setup' | 'consult' | 'build-spec'

export interface OwnedChild {
  key: string
  kind: OwnedChildKind
  handle: ChildProcess | IPty
  /** The page that asked for the child; null when none did. */
  owner: Page | null
  reason: string
  startedAt: number
}

/** Call right after a successful spawn: quitting waits for and ends whatever is registered. */
export type RegisterOwnedChild = (
  kind: OwnedChildKind,
  handle: ChildProcess | IPty | null | undefined,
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
