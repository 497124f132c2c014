import { type ReactNode, useEffect, useState } from 'react'
import { TEAM_LANES } from '../../../shared/team/lanes.ts'
import { IconButton } from '../../widgets/Button.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { TEAM_LANE_INFO, TEAM_STALE_RULE } from '../lane-words.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import { TEAM_HELP_SECTIONS, type TeamHelpSection } from '../screen/team-parts.ts'
import styles from './TeamHelp.module.css'

const HIGHLIGHT_MS = 1500

const SECTIONS: Readonly<Record<TeamHelpSection, { title: string; Content: () => ReactNode }>> = {
  lanes: { title: 'Lanes — how work is grouped', Content: Lanes },
  alerts: { title: 'Alerts — severities, sources, actions', Content: Alerts },
  dataflow: { title: 'Where data comes from', Content: DataFlow },
}

/** Opens on the section that was asked for, else on the first. */
export function TeamHelpPopover({ section }: { section: TeamHelpSection | null }) {
  const { state } = useTeamScreen()
  const [expanded, setExpanded] = useState<readonly TeamHelpSection[]>([section ?? 'lanes'])
  const [highlighted, setHighlighted] = useState(section)
  useEffect(() => {
    const timer = setTimeout(() => setHighlighted(null), HIGHLIGHT_MS)
    return () => clearTimeout(timer)
  }, [])
  const close = () => state.set({ help: null })

  return (
    <Dialog label="How Team works" onClose={close} width={560} className={styles.help}>
      <header className={styles.head}>
        <h2>How Team works</h2>
        <IconButton label="Close help" onClick={close}>
          ×
        </IconButton>
      </header>
      {TEAM_HELP_SECTIONS.map((id) => {
        const { title, Content } = SECTIONS[id]
        const isExpanded = expanded.includes(id)
        const others = expanded.filter((other) => other !== id)
        return (
          <section key={id} data-highlighted={id === highlighted} className={styles.section}>
            <h3>
              <button
                type="button"
                aria-expanded={isExpanded}
                onClick={() => setExpanded(isExpanded ? others : [...others, id])}
              >
                {title}
                <span aria-hidden="true">{isExpanded ? '−' : '+'}</span>
              </button>
            </h3>
            {isExpanded && <Content />}
          </section>
        )
      })}
    </Dialog>
  )
}

function Lanes() {
  return (
    <>
      <ul>
        {TEAM_LANES.map((lane) => {
          const { label, tone, description } = TEAM_LANE_INFO[lane]
          return (
            <li key={lane} data-tone={tone}>
              <strong>{label}</strong> {description}
            </li>
          )
        })}
      </ul>
      <p>{TEAM_STALE_RULE}</p>
    </>
  )
}

function Alerts() {
  return (
    <>
      <ul>
        <li data-tone="bad">
          <strong>Critical</strong> Missed due dates and critical system issues.
        </li>
        <li data-tone="warning">
          <strong>Warning</strong> Blocked work, 48h-stale tasks, and stale data signals.
        </li>
        <li data-tone="info">
          <strong>Info</strong> Queued decisions and new boardroom posts.
        </li>
      </ul>
      <p>
        Alerts come from five sources: <em>tasks</em> (missed, blocked, stale), <em>system</em>{' '}
        (automation issues), <em>freshness</em> (stale data signals), <em>decisions</em> (the
        operator's queued decisions) and <em>boardroom</em> (latest post).
      </p>
      <p>
        Every button does what it says: <em>Today</em> and <em>Tomorrow</em> reschedule the
        underlying task, <em>Unblock</em> reopens it, <em>Done</em> completes it,{' '}
        <em>Convert to task</em> creates a real triage task assigned to Oskin, <em>Re-check</em>{' '}
        re-reads every source, and <em>Snooze</em> hides the alert for 24 hours on this Mac only.
      </p>
      <p>
        By keys: arrows move between alerts, <kbd>Enter</kbd> or <kbd>1</kbd> does the first thing,{' '}
        <kbd>2</kbd> the second, <kbd>s</kbd> snoozes, <kbd>o</kbd> opens the task, <kbd>c</kbd>{' '}
        opens a chat about it.
      </p>
    </>
  )
}

function DataFlow() {
  return (
    <>
      <p>
        <em>Tasks &amp; members</em> come from the shared team store when it is connected; otherwise
        from a local file on this Mac (“working offline”). Tasks that you add there stay on this
        machine, also when the store is back.
      </p>
      <p>
        <em>Roster</em> is the connected Core's <code>agents/registry.json</code>; with no Core, the
        starter roster of eight agents.
      </p>
      <p>
        <em>Boardroom &amp; sessions</em> are read from files in the connected Core (Orrelin Mind).
        Closed chat transcripts are captured there and resurface under Recent Sessions.
      </p>
      <p>
        <em>Review state</em>, such as the “New” badges on transcripts, and Team view preferences
        stay on this Mac. They are never written back to the Core or shared.
      </p>
      <p>Nothing on this tab calls out to the network beyond the configured task store.</p>
    </>
  )
}
