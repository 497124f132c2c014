import { useEffect, useRef } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { scrollBehavior } from '../../widgets/motion.ts'
import { Note } from '../../widgets/Note.tsx'
import { Spinner } from '../../widgets/Spinner.tsx'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { AgentProfileSkillRow } from './AgentProfileSkillRow.tsx'
import { useProfile, useProfileState } from './profile-context.ts'
import { Section } from './Section.tsx'
import { SkillEditor } from './SkillEditor.tsx'
import styles from './SkillsSection.module.css'
import { skillRows } from './skill-rows.ts'

const HIGHLIGHT_MS = 2200

/** The agent's skills, or what is planned where the Core has none. */
export function SkillsSection() {
  const { agent } = useProfile()
  const { status, skills, error } = useProfileState((state) => state.catalog)
  const rows = skillRows(skills, agent)
  const isReal = skills.length > 0
  const list = useRef<HTMLUListElement>(null)
  const highlightedId = useHighlight(list, status !== 'loading')

  return (
    <Section id="skills" label={`${agent.name} skills`}>
      <header>
        <h2>Skills</h2>
        <p>
          {isReal
            ? 'Install from the connected Core; personalization and lessons stay local.'
            : 'Planned capability checklist — preview only on this Core.'}
          {status === 'error' && <span className={styles.error}> {error}</span>}
        </p>
      </header>
      {status === 'error' && <UnreadableCatalog />}
      {!isReal && status === 'ok' && <NoCatalog isPlanned={rows.length > 0} />}
      {status === 'loading' && <Spinner label="Loading skill catalog..." />}
      <ul ref={list} className={styles.rows}>
        {rows.map((row) => (
          <AgentProfileSkillRow key={row.id} row={row} isHighlighted={row.id === highlightedId} />
        ))}
      </ul>
      <SkillEditor />
    </Section>
  )
}

/** For a catalog in which one damaged file, such as a `pack.json`, hides all skills. Nothing is lost. */
function UnreadableCatalog() {
  const { agent, loadCatalog } = useProfile()
  return (
    <Note tone="warning" action={<Button onClick={loadCatalog}>Try again</Button>}>
      <strong>{agent.name}'s skills can't be listed</strong>
      <p>
        They are still in <code>agents/{agent.id}/skills</code>, and what you installed stays
        installed. They show again once that is mended.
      </p>
    </Note>
  )
}

function NoCatalog({ isPlanned }: { isPlanned: boolean }) {
  const { agent } = useProfile()
  return isPlanned ? (
    <Note>
      <strong>Preview — nothing here installs on this Core</strong>
      <p>
        This Core has no <code>agents/{agent.id}/skills</code> folder, so the rows below are{' '}
        {agent.name}'s planned capability set, not real files. Marking one records intent only —
        connect a full Orrelin Core to install real skills.
      </p>
    </Note>
  ) : (
    <Note>
      <strong>No skills for {agent.name} in this Core</strong>
      <p>
        Nothing found under <code>agents/{agent.id}/skills</code>. Add SKILL.md folders (or a
        pack.json) there and they appear here as installable skills.
      </p>
    </Note>
  )
}

/** The skill that the tour points at, for a moment. */
function useHighlight(list: { current: HTMLElement | null }, isLoaded: boolean) {
  const { state } = useAgents()
  const skillId = useAgentsState(({ visit }) => visit.skillId)
  useEffect(() => {
    if (!skillId || !isLoaded) return
    const row = [...list.current!.children].find(
      (element) => (element as HTMLElement).dataset.skill === skillId,
    )
    row?.scrollIntoView({ block: 'center', behavior: scrollBehavior() })
    const timer = setTimeout(() => state.set({ visit: {} }), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [skillId, isLoaded, list, state])
  return isLoaded ? skillId : undefined
}
