/**
 * What the rest of the app may ask of the desktop. Nothing outside this folder knows that a
 * Chromium process stands behind it.
 */

/** Removes a listener. The call that added the listener answers with it. */
export type Stop = () => void

/** The document of one window. It outlives reloads and crashes; only closing its window destroys it. */
export interface Page {
  readonly id: number
  readonly isDestroyed: boolean
  /** Calls back once, also when the page is destroyed already. */
  onDestroyed(listener: () => void): Stop
  /** Pushes arrive in the order sent. A destroyed page drops them. */
  send(channel: string, payload?: unknown): void
}

export type WindowEvent =
  | 'closed'
  | 'shown'
  | 'hidden'
  | 'minimized'
  | 'restored'
  /** The page's process died; the window stays. */
  | 'crashed'
  /** The main frame starts an allowed load of a new document, before any of its scripts run. */
  | 'reloading'

export interface HostWindow {
  readonly kind: 'main' | 'popout'
  readonly page: Page
  readonly isDestroyed: boolean
  readonly isVisible: boolean
  readonly isMinimized: boolean
  on(event: WindowEvent, listener: () => void): Stop
  show(): void
  focus(): void
  reload(): void
  close(): void
}

export interface MessageBoxOptions {
  type: 'info' | 'warning' | 'error' | 'question'
  title: string
  message: string
  detail?: string
  /** Index 0 stands first. */
  buttons: string[]
  defaultIndex?: number
  /** Answered when the box is closed without a choice. */
  cancelIndex?: number
  parent?: HostWindow | null
}

export interface FolderPickerOptions {
  title: string
  confirmLabel?: string
  defaultPath?: string
  parent?: HostWindow | null
}

export interface NoticeOptions {
  title: string
  body: string
  onClick?: () => void
}

/** Answers every request for `name://…`, in frames whose `src` is `https://name.localhost/…`. */
export type SchemeHandler = (url: string) => Promise<SchemeResponse> | SchemeResponse

export interface SchemeResponse {
  status: number
  headers: Record<string, string>
  body: string | Uint8Array
}

export interface HostOptions {
  appName: string
  appId: string
  /** Chromium's own profile lies in a folder below, where Chromium may write to it. */
  userDataFolder: string
  /** Holds index.html and popout.html. */
  rendererFolder: string
  /** A classic script that runs in the main frame of every main window before the page's own. */
  bridgeScriptPath: string
  /** A classic script for frames of another origin, apart from their own; see `page/frame.ts`. */
  frameScriptPath: string
  contentSecurityPolicy: string
  /** When given, the shell is loaded from there instead of `rendererFolder`. */
  developmentServerUrl?: string
  /** Windows are never shown, but paint all the same. */
  silent: boolean
  deniedPermissions: readonly string[]
  /** By name, without the colon. The policy's `frame-src` must let their frames in. */
  schemes: Record<string, SchemeHandler>
  /** Answers what a page asks for. A `JsonText` reaches the page as it is, without being parsed here. */
  onRequest(page: Page, channel: string, args: unknown[]): Promise<unknown>
  onMessage(page: Page, channel: string, args: unknown[]): void
  /** Popouts are announced too, before their opener can use them. */
  onWindowCreated(window: HostWindow): void
  onAllWindowsClosed(): void
  /**
   * Someone wants the page loaded anew: by a key, by a menu or by a script. False leaves it as it is;
   * `reload` of its window then loads it without asking again.
   */
  mayReload?(window: HostWindow): boolean
  /** The operator pressed Chromium's key for a new window (Ctrl+N, Cmd+N). */
  onNewWindowRequested?(): void
  /** A signal asks the app to end, or Chromium was quit. The app then calls `stop` and ends itself. */
  onQuitRequested(): void
  /** What this process was started for: handed to the app if that runs already. */
  startArguments: readonly string[]
  /** Grows from build to build, so that a running app and a start beside it can tell the older. */
  build: number
  /**
   * The app was started once more, for these, maybe from a newer build. False when this one is ending:
   * the new process then becomes the app.
   */
  onStartedAgain(startArguments: string[], isNewer: boolean): boolean
  /** Chromium died or stopped answering for good; every page is gone. */
  onFatal(error: Error): void
}

export interface Host {
  /** Windows share one Chromium; the first call is the one that waits for it. */
  openWindow(): Promise<HostWindow>
  /** Resolves to the path behind a picked folder; empty when cancelled. */
  pickFolder(options: FolderPickerOptions): Promise<string[]>
  /** Resolves to the index of the chosen button. The page can neither see nor answer the box. */
  showMessageBox(options: MessageBoxOptions): Promise<number>
  showNotice(options: NoticeOptions): void
  /** Opens with the desktop's default application. Rejects with the desktop's reason. */
  openPath(path: string): Promise<void>
  openUrl(url: string): Promise<void>
  revealPath(path: string): Promise<void>
  /** Rejects where there is no trash; the item stays then. */
  trashItem(path: string): Promise<void>
  /** True only for a path that the operator dropped or pasted into a page as a real file. */
  wasDropped(path: string): boolean
  /** Closes every window and Chromium itself. */
  stop(): Promise<void>
  /** Starts this program again once this process has ended, with exactly this environment. */
  relaunch(environment: NodeJS.ProcessEnv): void
}
