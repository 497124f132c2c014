import type { BoardroomFeedRow } from '../boardroom/types.ts'
import type { DatabaseFailure } from '../tasks/database-failure.ts'
import type { TaskBackend } from '../tasks/types.ts'
import type { SessionMeta } from '../terminals/types.ts'
import type { LaneCounts } from './lanes.ts'

type TeamOwnerKind = 'agent' | 'human' | 'queue'

/** An owner and how many tasks they have. One person may have several rows; the page joins them. */
export interface TeamOwnerCard {
  id: string
  label: string
  kind: TeamOwnerKind
  /** Empty when there is none, as are the next two. */
  role: string
  status: string
  color: string
  email: string | null
  taskCounts: LaneCounts & { total: number }
  /** Of the first three unfinished tasks. */
  activeTaskTitles: string[]
  latestActivity: string | null
}

export interface TeamAlert {
  id: string
  severity: 'critical' | 'warning' | 'info'
  source: 'tasks' | 'system' | 'freshness' | 'decisions' | 'boardroom'
  /** A display name. */
  owner: string
  title: string
  body: string
  primaryAction: string
  taskId?: string
  /** The revision that a change of the task is based on. */
  taskUpdatedAt?: string
  /** Somebody in the team has made a task of the alert. */
  isConverted?: boolean
}

type TeamSource = 'tasks' | 'team' | 'agents' | 'boardroom'

/** The whole Team page, from whichever sources answered. */
export interface TeamState {
  ok: true
  generatedAt: string
  status: Record<'tasks' | 'team', TaskBackend | 'unavailable'> &
    Record<'agents' | 'boardroom', 'ok' | 'unavailable'>
  /** Why a source is missing, or why the local store stands in; null when all is well. */
  errors: Record<TeamSource, string | null>
  /** Why the local store stands in, by kind. */
  databaseFailure?: DatabaseFailure
  summary: {
    activeAgents: number
    humans: number
    openTasks: number
    alerts: number
    missed: number
    blocked: number
    today: number
    boardroomFeed: number
    boardroomDebates: number
  }
  laneCounts: LaneCounts
  /** Whoever has most to do comes first. */
  owners: TeamOwnerCard[]
  /** The most severe first, and no more than a screen can show. */
  alerts: TeamAlert[]
  recentActivity: { boardroom: BoardroomFeedRow[]; sessions: SessionMeta[] }
}
