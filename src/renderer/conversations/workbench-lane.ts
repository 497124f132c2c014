import type { WorkSession } from '../../shared/agent-work/types.ts'
import { withoutControls } from '../../shared/terminals/typed-text.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { agentWait } from '../terminals/agent-wait.ts'
import { findCompletions } from './completions.ts'
import {
  HAS_ENDED,
  newQuestion,
  nextPersonaMessageId,
  OUTLIVES_PAGE,
  type Workbench,
} from './messages.ts'
import type { HeldWork, PersonaRoomParts, RoomWorkbench } from './persona-room-state.ts'
import type { PersonaWorkbenchEntry } from './workbenches.ts'

const COMPLETION_ITEMS = 100
/** A program must have taken the whole text in before the key that sends it. */
const STEER_ENTER_DELAY_MS = 140
const ESCAPE = '\x1b'

interface WorkbenchLaneParts extends PersonaRoomParts {
  /** Called when a session has begun or ended. */
  followWork(): void
}

/** The session that an agent works in: shown, steered, and heard when it is done. */
export function createWorkbenchLane(parts: WorkbenchLaneParts) {
  const { bridge, persona, workspace, workbenches, state } = parts
  const { conversation, draft } = parts.talk
  const workspaceId = workspace?.id ?? null
  let isGone = false
  /** The session whose end is known, but whose last report may still have to be read. */
  let endingId = ''

  /** The room's session, if it still runs. */
  function live(): RoomWorkbench | null {
    const { workbench } = state.get()
    return workbench && workbench.status !== 'ended' ? workbench : null
  }

  function show(workbench: RoomWorkbench | null, isCollapsed = false): void {
    state.set({ workbench, isCollapsed, notice: '' })
    parts.followWork()
  }

  function messageOf({ msgId, cwd, persistent }: PersonaWorkbenchEntry): Workbench {
    const text = `${persona.name}'s workbench (${shortenWorkbenchPath(cwd)})`
    return { kind: 'workbench', id: msgId, text, cwd, meta: persistent ? OUTLIVES_PAGE : '' }
  }

  function launched({ sessionId, cwd, persistent, ...session }: WorkSession): void {
    const entry = {
      sessionId,
      agentId: persona.id,
      workspaceId,
      buildWorkspaceId: session.workspaceId,
      persistent,
      msgId: nextPersonaMessageId(),
      cwd,
      launchTs: new Date().toISOString(),
      status: 'live' as const,
      completedTs: null,
    }
    show({ ...entry, owned: true })
    conversation.append(messageOf(entry))
    workbenches.register(entry)
  }

  /** Reads what the session reported as done. More may follow, when the operator asks for more. */
  async function collect(): Promise<void> {
    const { workbench } = state.get()
    if (!workbench) return
    const answer = await bridge.getWorkspaceNotifications(COMPLETION_ITEMS).catch(() => null)
    const isKnown = (wanted: string) => conversation.messages().some(({ id }) => id === wanted)
    // Another view may have begun a new conversation.
    if (isGone || !answer?.ok || !isKnown(workbench.msgId)) return
    const reported = findCompletions(answer.items, {
      ...workbench,
      workspaceId: workbench.buildWorkspaceId,
    })
    const found = reported.filter(({ id }) => !isKnown(id))
    if (found.length === 0) return
    conversation.append(...found)
    workbenches.completed(workbench.sessionId, found.at(-1)!.ts || new Date().toISOString())
  }

  async function end(workbench: RoomWorkbench): Promise<void> {
    if (endingId === workbench.sessionId) return
    endingId = workbench.sessionId
    await collect()
    if (isGone || state.get().workbench?.sessionId !== workbench.sessionId) return
    show({ ...workbench, status: 'ended' }, state.get().isCollapsed)
    conversation.replace({ ...messageOf(workbench), meta: HAS_ENDED })
  }

  /** Takes up what any view of the room learnt of its work. */
  function follow(): void {
    const { workbench } = state.get()
    if (workbench && workbench.status !== 'ended') {
      const entry = workbenches.find(workbench.sessionId)
      if (!entry || entry.status === 'ended') return void end({ ...workbench, ...entry })
      const hasReported = entry.completedTs !== workbench.completedTs
      state.set({
        workbench: { ...workbench, ...entry },
        ...(hasReported && { isCollapsed: true }),
      })
      return
    }
    const other = workbenches.findLive(persona.id, workspaceId)
    if (!other) return
    if (!conversation.messages().some(({ id }) => id === other.msgId)) {
      conversation.append(messageOf(other))
    }
    show({ ...other, owned: false }, other.status === 'done')
  }

  function kill(sessionId: string): void {
    void bridge.terminalKill(sessionId).catch(() => {})
  }

  return {
    live,
    /** The running session whose terminal this view of the room holds. */
    held(): HeldWork | null {
      const workbench = live()
      if (!workbench?.owned) return null
      const { sessionId } = workbench
      return {
        sessionId,
        end() {
          kill(sessionId)
          conversation.replace({ ...messageOf(workbench), meta: HAS_ENDED })
          workbenches.ended(sessionId)
        },
      }
    },
    launched,
    collect,
    follow,
    async steer(text: string): Promise<void> {
      const { sessionId } = live()!
      state.set({ isCollapsed: false })
      const screen = (await parts.readScreen(sessionId))?.trim()
      // A program that is still starting drops what it is sent. A question takes it for the answer.
      if (!screen || agentWait(screen) === 'question') {
        draft.set([text, draft.text()].filter(Boolean).join('\n\n'))
        const hint = screen
          ? 'asks something first. Click its terminal to answer, then send this.'
          : 'is still starting. Send this in a moment.'
        return state.set({ notice: `${persona.name}'s session ${hint}` })
      }
      conversation.append(newQuestion(text, 'forward'))
      bridge.terminalWrite(sessionId, withoutControls(text))
      setTimeout(() => bridge.terminalWrite(sessionId, '\r'), STEER_ENTER_DELAY_MS)
    },
    interrupt(): void {
      const workbench = live()
      if (!workbench) return
      bridge.terminalWrite(workbench.sessionId, ESCAPE)
      const notice = `Interrupted ${persona.name}. Steer from the composer, or Stop to end the session.`
      state.set({ notice })
    },
    /** Ends the running session. False when the operator would rather keep it. */
    stop(): boolean {
      const workbench = live()
      if (!workbench) return true
      if (!parts.confirmClose(`${persona.name}'s workbench`)) return false
      kill(workbench.sessionId)
      return true
    },
    /** Drops the session, also one about to end: the next look at the room would bring it back. */
    forget(): void {
      const { workbench } = state.get()
      show(null)
      if (workbench) workbenches.ended(workbench.sessionId)
    },
    /** Follows the page's work sessions until the function that it answers is called. */
    start(): () => void {
      const stopFollowing = workbenches.subscribe(follow)
      return () => {
        isGone = true
        stopFollowing()
      }
    },
  }
}

/** The last two folders tell a place apart. */
export function shortenWorkbenchPath(path: string): string {
  const parts = path.split('/').filter(Boolean)
  return visibleSigns(parts.length > 2 ? `…/${parts.slice(-2).join('/')}` : path)
}
