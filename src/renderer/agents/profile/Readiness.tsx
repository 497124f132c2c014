import type { MindAgent } from '../../../shared/agents/mind.ts'
import { useAgentsState } from '../agents-context.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import { useProfile, useProfileState } from './profile-context.ts'
import styles from './Readiness.module.css'

interface Part {
  text: string
  mark?: 'ok' | 'warning' | 'bad'
}

export function readinessId({ id }: RosterAgent): string {
  return `agents-readiness-${id}`
}

/** Whether the agent can be talked with, has skills and is known to the Core. */
export function Readiness({ entry }: { entry: MindAgent | undefined }) {
  const { agent } = useProfile()
  const chat = useChatPart()
  const isMissing = useProbedChat()?.chat === 'missing'
  const { status, skills } = useProfileState((state) => state.catalog)
  const registryOk = useAgentsState(({ probe }) => probe.registryOk)
  const parts = [chat, skillsPart(status, skills.length), registryPart(registryOk, !!entry)]
  return (
    <div>
      <p id={readinessId(agent)} className={styles.line}>
        {parts.map(({ text, mark }) => (
          <span key={text} data-mark={mark}>
            {text}
          </span>
        ))}
      </p>
      {isMissing && (
        <p className={styles.remedy}>
          Connect a full Orrelin Core in Settings — this one has no brain for {agent.name} yet.
        </p>
      )}
    </div>
  )
}

/** Whether a chat with the agent can start; undefined until this visit has asked the Core. */
export function useProbedChat() {
  const { agent } = useProfile()
  const isProbed = useProfileState((state) => state.isChatProbed)
  const probe = useAgentsState((state) => state.probe.perAgent.get(agent.id))
  return isProbed ? probe : undefined
}

function useChatPart(): Part {
  const { agent } = useProfile()
  const probe = useProbedChat()
  if (!probe) return { text: 'Chat …' }
  if (probe.chat === 'ok') return { text: 'Chat ✓', mark: 'ok' }
  const text =
    probe.chat === 'missing'
      ? `Chat unavailable — this Core has no agents/${agent.id}/config.json`
      : `Chat check failed${probe.chatError ? ` — ${probe.chatError}` : ''}`
  return { text, mark: 'warning' }
}

function skillsPart(status: 'loading' | 'ok' | 'error', count: number): Part {
  if (status === 'loading' && count === 0) return { text: 'Skill catalog …' }
  if (status === 'error') return { text: 'Skill catalog unreadable', mark: 'warning' }
  return count > 0
    ? { text: `Skill catalog ✓ (${count})`, mark: 'ok' }
    : { text: 'No skill catalog in this Core', mark: 'warning' }
}

function registryPart(registryOk: boolean | null, isKnown: boolean): Part {
  if (registryOk === null) return { text: 'Registry …' }
  if (isKnown) return { text: 'Registry ✓', mark: 'ok' }
  return registryOk
    ? { text: 'Not in Core registry', mark: 'warning' }
    : { text: 'Registry unreadable', mark: 'bad' }
}
