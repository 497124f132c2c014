import { BOARDROOM_POSTS_READ } from '../../shared/boardroom/types.ts'
import { TEAM_LANES } from '../../shared/team/lanes.ts'
import type { TeamState } from '../../shared/team/types.ts'
import { openBoardroom } from '../workbench/chat-hand-off.ts'
import { useIsCoreAway } from '../workbench/core-connection.ts'
import { TEAM_LANE_INFO, TEAM_STALE_RULE } from './lane-words.ts'
import styles from './Summary.module.css'
import { useTeamScreen } from './screen/team-context.ts'

interface SummaryProps {
  /** Undefined before the first answer. */
  team: Pick<TeamState, 'summary' | 'laneCounts'> | undefined
  humans: number
  onAlerts: () => void
}

export function Summary({ team, humans, onAlerts }: SummaryProps) {
  const { onNavigate, openDrawer } = useTeamScreen()
  const isCoreAway = useIsCoreAway()
  const summary = team?.summary
  const { alerts = 0, missed = 0, blocked = 0, openTasks = 0, today = 0 } = summary ?? {}
  const { activeAgents = 0, boardroomFeed = 0, boardroomDebates = 0 } = summary ?? {}
  // Systems and decisions raise alerts too: then only the work is clear.
  const clear = alerts > 0 || isCoreAway ? 'work is clear' : 'clear'
  const cards = [
    {
      label: 'Alerts',
      value: alerts,
      more: missed + blocked ? `${missed} missed · ${blocked} blocked` : clear,
      tip: 'Critical = missed work and critical system issues · Warning = blocked or 48h-stale · Info = decisions and boardroom',
      leadsTo: 'review the needs-attention list',
      press: onAlerts,
    },
    {
      label: 'Open work',
      value: openTasks,
      more: `${today} due today`,
      tip: `${TEAM_LANE_INFO.today.description} ${TEAM_STALE_RULE}`,
      leadsTo: 'open the all-lanes drawer',
      press: () => openDrawer({ kind: 'lane', lane: 'all' }),
    },
    {
      label: 'Agents',
      value: activeAgents,
      more: `${humans} humans`,
      tip: "Agents come from the connected Core's registry; humans from the team store.",
      leadsTo: 'open the Agents view',
      press: () => onNavigate('agents'),
    },
    {
      label: 'Boardroom',
      value: isCoreAway
        ? '–'
        : `${boardroomFeed}${boardroomFeed < BOARDROOM_POSTS_READ ? '' : '+'}`,
      more: isCoreAway ? 'no news of your Core' : `${boardroomDebates} debates`,
      tip: 'Boardroom feed and debates mirrored from the connected Core.',
      leadsTo: 'open the Boardroom',
      press: () => openBoardroom(onNavigate),
    },
  ]
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div role="group" aria-label="Team operating summary" className={styles.summary}>
      {cards.map(({ label, value, more, tip, leadsTo, press }) => (
        <button
          key={label}
          type="button"
          aria-label={`${label}: ${value}, ${more} — ${leadsTo}`}
          title={tip}
          onClick={press}
        >
          <span>{label}</span> <strong>{value}</strong> <small>{more}</small>
        </button>
      ))}
    </div>
  )
}

/** How the open work is spread over the lanes, each as wide as it is full. */
export function LaneBar({ counts }: { counts: TeamState['laneCounts'] }) {
  const { openDrawer } = useTeamScreen()
  const filled = TEAM_LANES.filter((lane) => counts[lane] > 0)
  if (filled.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend.
    <div
      role="group"
      aria-label="Open work by lane — select a lane to drill in"
      className={styles.lanes}
    >
      {filled.map((lane) => {
        const { label, tone, description } = TEAM_LANE_INFO[lane]
        const count = counts[lane]
        return (
          <button
            key={lane}
            type="button"
            data-tone={tone}
            style={{ flexGrow: count }}
            title={`${label}: ${count} — ${description}`}
            aria-label={`${label} ${count} open — drill into the lane`}
            onClick={() => openDrawer({ kind: 'lane', lane })}
          >
            {label} <strong>{count}</strong>
          </button>
        )
      })}
    </div>
  )
}
