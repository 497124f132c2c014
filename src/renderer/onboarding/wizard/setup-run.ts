import type { SetupActivityEvent, SetupActivityItem } from '../../../shared/onboarding/setup.ts'
import { findConnection, findWorkspaceId } from './connection.ts'
import type { SetupRunState, WizardParts } from './wizard-state.ts'

const ONBOARDING_CONNECT_POLL_MS = 2000
/** Feeds sort their times as text: a new notification from another time zone may stand far down. */
const NOTIFICATIONS_READ = 500
const ACTIVITY_LIMIT = 50
const RAW_LENGTH = 20_000
/** Between two updates of the raw output: an agent may print thousands of lines at once. */
const RAW_PAUSE_MS = 100

/** Lets an agent set the folder up, and watches for its notification that the folder is connected. */
export function createSetupRun({ state, bridge, log }: WizardParts) {
  let startedAt = 0
  let runId: string | null = null
  let lastItem = 0
  let problem = ''
  let unshown = ''
  let rawTimer: ReturnType<typeof setTimeout> | undefined
  let watchTimer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  let unsubscribe = () => {}

  const root = () => state.get().workspaceRoot!
  const setRun = (run: SetupRunState) => state.set({ run })

  function isWatching(): boolean {
    const { kind } = state.get().run
    return !isStopped && (kind === 'running' || kind === 'by-hand')
  }

  function showItem({ icon, text, detail }: SetupActivityItem): void {
    if (icon === 'error') problem = detail ?? ''
    lastItem += 1
    const activity = [...state.get().activity, { id: lastItem, icon, text }]
    state.set({ activity: activity.slice(-ACTIVITY_LIMIT) })
  }

  function showRaw(line: string): void {
    unshown = `${unshown}${line}\n`.slice(-RAW_LENGTH)
    rawTimer ??= setTimeout(() => {
      rawTimer = undefined
      state.set({ rawOutput: (state.get().rawOutput + unshown).slice(-RAW_LENGTH) })
      unshown = ''
    }, RAW_PAUSE_MS)
  }

  function hear(event: SetupActivityEvent): void {
    if (event.kind === 'error') problem = event.error
    if (event.kind === 'activity') showItem(event.item)
    else if (event.kind === 'raw') showRaw(event.line)
    else if (event.kind === 'error' || event.exitCode) void handOver()
    else void endRun()
  }

  async function handOver(): Promise<void> {
    if (state.get().run.kind === 'connected') return
    setRun({ kind: 'by-hand', prompt: '', problem })
    void watch()
    const answer = await bridge.getSetupPrompt(root()).catch(() => null)
    if (!isWatching()) return
    setRun(
      answer?.ok ? { kind: 'by-hand', prompt: answer.prompt, problem } : { kind: 'folder-gone' },
    )
  }

  /** Looks once more: the agent may have sent its notification a moment before its end. */
  async function endRun(): Promise<void> {
    await look()
    if (isWatching() && state.get().run.kind === 'running') {
      setRun({ kind: 'running', hasEnded: true })
    }
  }

  async function look(): Promise<void> {
    const [registry, feed] = await Promise.all([
      bridge.listWorkspaces().catch(() => null),
      bridge.getWorkspaceNotifications(NOTIFICATIONS_READ).catch(() => null),
    ])
    if (!isWatching() || !feed?.ok) return
    const id = registry ? findWorkspaceId(registry, root()) : undefined
    const connection = findConnection(feed.items, startedAt, id)
    if (!connection) return
    setRun({
      kind: 'connected',
      title: connection.title || 'Workspace connected',
      body: connection.body || 'The .orrelin layer is live and the first brief is written.',
    })
    log('connection_event_seen', { workspaceRoot: root() })
  }

  async function watch(): Promise<void> {
    clearTimeout(watchTimer)
    await look()
    clearTimeout(watchTimer)
    if (isWatching()) watchTimer = setTimeout(watch, ONBOARDING_CONNECT_POLL_MS)
  }

  async function launch(): Promise<void> {
    setRun({ kind: 'launching' })
    const answer = await bridge.launchSetupStream(root()).catch(() => null)
    if (!answer?.ok) {
      if (!isStopped) await handOver()
      return
    }
    runId = answer.runId
    if (isStopped) {
      cancel()
      return
    }
    log('setup_prompt_launched', { mode: 'stream' })
    if (state.get().run.kind !== 'launching') return
    setRun({ kind: 'running', hasEnded: false })
    void watch()
  }

  function cancel(): void {
    if (runId !== null) bridge.cancelSetupStream(runId).catch(() => {})
  }

  return {
    /** Starts the agent, unless there is no folder. */
    begin(): void {
      startedAt ||= Date.now()
      if (state.get().workspaceRoot === null) return
      unsubscribe()
      unsubscribe = bridge.onSetupActivity(hear)
      void launch()
    },
    promptCopied: () => log('setup_prompt_launched', { mode: 'copy' }),
    /** Stops watching, and ends an agent that is still at work. */
    stop(): void {
      isStopped = true
      clearTimeout(rawTimer)
      clearTimeout(watchTimer)
      unsubscribe()
      cancel()
    },
  }
}
