import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { PageState } from '../page-state.ts'
import { createStore } from '../workbench/store.ts'
import { advanceBoardTurn } from './board.ts'
import { createConversation } from './conversation.ts'
import { createDraft } from './draft.ts'
import { newQuestion, newReply, type Question, type Reply } from './messages.ts'
import { talkBefore } from './recent-talk.ts'
import { leftUnfinished, settleReply } from './reply.ts'
import { chatTranscriptKey } from './transcript.ts'
import { createTurnLane, type Turn } from './turn-lane.ts'

const BOARDROOM_WELCOME_MESSAGE = `@@seat:oskin@@
Welcome to Orrelin OS. I'm Oskin, your COO: I coordinate the seats in this room and keep your tasks and calendar moving. Ask the board anything here, or click into any seat on the left for a one-on-one. To wire your own workflows in, run through Get Started on the Constellation tab; I'll route work to the right seat from there.`

interface RoomParts {
  bridge: Pick<KelvoOS, 'chatSend' | 'chatCancel' | 'onChatEvent'>
  storage: PageState
  /** None stands for the Core. */
  workspace: { id: string; path: string | null } | null
  /** Called when no program is installed that could answer. */
  onMissing(): void
}

/** The room of all seats in one workspace. They only talk there. */
export function createBoardroomRoom({ bridge, storage, workspace, onMissing }: RoomParts) {
  const key = chatTranscriptKey(workspace?.id, 'agent.boardroom')
  const conversation = createConversation(storage, key)
  const draft = createDraft(storage, workspace?.id, 'boardroom')
  const state = createStore({
    isReplying: false,
    model: '',
    /** The workspace's folder, which may be moved while the room is open. */
    folder: workspace?.path ?? null,
  })
  const turns = createTurnLane<Turn>({
    bridge,
    conversation,
    ask: ({ question, sessionId, reply }, requestId) =>
      bridge.chatSend({
        prompt: question,
        targetPath: state.get().folder,
        sessionId: sessionId || null,
        agentId: 'boardroom',
        requestId,
        history: talkBefore(conversation.messages(), reply),
      }),
    advance(turn, moment) {
      if (moment.kind === 'init') state.set({ model: moment.model })
      return advanceBoardTurn(turn, moment)
    },
    ended({ reply }) {
      state.set({ isReplying: false })
      if (reply.error === 'claude-not-found') onMissing()
    },
  })

  function stop(): void {
    turns.stop((turn) => ({ ...turn, reply: settleReply(turn.reply, { meta: 'stopped' }) }))
  }

  function begin(reply: Reply, question: string): void {
    state.set({ isReplying: true })
    turns.begin({ reply, question, sessionId: conversation.sessionId() })
  }

  function ask(question: string): void {
    const reply = newReply({ pending: true })
    conversation.append(newQuestion(question), reply)
    begin(reply, question)
  }

  return {
    state,
    conversation,
    draft,
    stop,
    /** Called when the page closes: the reply is left unfinished. */
    leave: () =>
      turns.stop((turn) => ({
        ...turn,
        reply: leftUnfinished(settleReply(turn.reply), turn.question),
      })),
    /** Whoever comes to an empty room is welcomed, also after "New chat". */
    async enter(): Promise<void> {
      await conversation.load()
      const isEmpty = conversation.messages().length === 0 && !conversation.sessionId()
      if (isEmpty) conversation.append(newReply({ id: 'welcome', text: BOARDROOM_WELCOME_MESSAGE }))
    },
    /** Asks in a new message: only by those do other windows learn that a reply is under way. */
    askAgain({ id, text }: Question): void {
      conversation.remove(id)
      ask(text)
    },
    retry({ id, retryText }: Reply): void {
      if (!state.get().isReplying) begin(newReply({ id, pending: true }), retryText)
    },
    async send(words = draft.text()): Promise<void> {
      const text = words.trim()
      if (!text || state.get().isReplying) return
      if (words === draft.text()) draft.set('')
      state.set({ isReplying: true })
      if (!conversation.isLoaded()) await conversation.load()
      ask(text)
    },
    startAnew(): void {
      stop()
      conversation.clear()
    },
  }
}

export type BoardroomRoom = ReturnType<typeof createBoardroomRoom>
