import type { WorkLaunchResult } from '../../shared/agent-work/types.ts'
import { AGENT_WORK_BRIEF_MAX_CHARS } from '../../shared/conversations/limits.ts'
import { errorMessage } from '../../shared/values.ts'
import { newQuestion, newReply, type Reply, type Spec } from './messages.ts'
import type { PersonaRoomParts } from './persona-room-state.ts'

interface BuildLaneParts extends PersonaRoomParts {
  /** Ends the work still under way. False when the operator would rather keep it. */
  endWorkbench(): boolean
  launched(session: Extract<WorkLaunchResult, { ok: true }>): void
}

/** Launches a work session that carries out a plan which the operator has read. */
export function createBuildLane(parts: BuildLaneParts) {
  const { bridge, persona, talk, state } = parts
  const { conversation } = talk
  let isGone = false

  return {
    async build(spec: Spec): Promise<void> {
      const brief = spec.text.trim()
      if (!brief || talk.state.get().doing) return
      if (brief.length > AGENT_WORK_BRIEF_MAX_CHARS) {
        // The plan's card stays open, so that the operator can trim the text.
        state.set({ notice: briefTooLong(brief.length, AGENT_WORK_BRIEF_MAX_CHARS) })
        return
      }
      if (!parts.endWorkbench()) return
      const text = `Build brief (reviewed Opus spec):\n\n${brief}`
      const reply = newReply({ text: 'On it. Opening my workbench.' })
      talk.state.set({ doing: 'launch' })
      conversation.replace({ ...newQuestion(text, 'work'), id: spec.id })
      conversation.append(reply)
      const answer = await bridge
        .launchAgentWork(persona.id, state.get().folder, brief, { planId: spec.id })
        .catch((error): WorkLaunchResult => ({ ok: false, error: errorMessage(error) }))
      talk.state.set({ doing: null })
      if (answer.ok && !isGone) return parts.launched(answer)
      // Another window had launched the plan already, and shows the work.
      if (!answer.ok && answer.error === 'already-launched') return conversation.remove(reply.id)
      // Nothing came of the plan: it waits for the operator again.
      conversation.replace(spec)
      if (!answer.ok) return conversation.replace({ ...reply, ...launchProblem(answer) })
      conversation.remove(reply.id)
      void bridge.terminalKill(answer.sessionId).catch(() => {})
    },
    dispose(): void {
      isGone = true
    },
  }
}

function launchProblem(answer: Extract<WorkLaunchResult, { ok: false }>): Partial<Reply> {
  const { error, limit, length } = answer
  if (error === 'claude-not-found') return { text: '', error }
  if (error === 'brief-too-long') {
    return { error: briefTooLong(length, limit) }
  }
  return { error: `The workbench couldn't open (${error || 'launch failed'}).` }
}

function briefTooLong(length = 0, limit = 0): string {
  return `That spec is too long to run as-is (${length}/${limit} chars). Trim it and launch again.`
}
