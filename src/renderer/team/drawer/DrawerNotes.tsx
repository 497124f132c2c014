import { useState } from 'react'
import type { TeamLane } from '../../../shared/team/lanes.ts'
import { Button } from '../../widgets/Button.tsx'
import { Note } from '../../widgets/Note.tsx'
import { TEAM_LANE_INFO } from '../lane-words.ts'
import { NothingHere } from '../NothingHere.tsx'
import { EMPTY_QUEUE, type TeamOwner } from '../owners/merge-owners.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import { teamCapacity } from '../screen/team-marks.ts'
import styles from './Drawer.module.css'

export function CapacityNote({ owner }: { owner: TeamOwner }) {
  const [capacity] = useState(teamCapacity)
  const { total } = owner.taskCounts
  if (owner.kind === 'queue' || total <= capacity) return null
  return (
    <Note tone="warning">
      Over capacity — {total} open vs {capacity} target. Reassign from the selects below or send
      work to the Unassigned queue.
    </Note>
  )
}

export function NothingOpen({ owner, lane }: { owner: TeamOwner | null; lane: TeamLane | 'all' }) {
  const { state } = useTeamScreen()
  if (owner?.kind === 'queue') return <p>Queue is clear — nothing waiting for an owner.</p>
  if (lane !== 'all') {
    return <p>Nothing in the {TEAM_LANE_INFO[lane].label.toLowerCase()} lane.</p>
  }
  return (
    <NothingHere>
      No open work — assign something from the Unassigned queue.
      <Button onClick={() => state.set({ drawer: { kind: 'owner', owner: EMPTY_QUEUE } })}>
        Open Unassigned queue
      </Button>
    </NothingHere>
  )
}

/** Stands in for the rows of tasks while they are loaded. */
export function Skeleton() {
  return (
    <div className={styles.skeleton} role="status" aria-label="Loading…">
      <i />
      <i />
      <i />
    </div>
  )
}
