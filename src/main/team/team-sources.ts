import type { BoardroomFeedRow } from '../../shared/boardroom/types.ts'
import type { DecisionQueueSummary, FreshnessRow, OpsIssue } from '../../shared/operations/types.ts'
import type { DatabaseFailure } from '../../shared/tasks/database-failure.ts'
import type { TaskBackend, TaskRecord, TeamMember } from '../../shared/tasks/types.ts'
import type { SessionMeta } from '../../shared/terminals/types.ts'
import type { AgentRegistryEntry } from '../agents/registry.ts'

/** Everything that a team state is made of. A source that fails only marks itself. */
export interface TeamStateInput extends TeamFiles, TeamSignals {
  members: StoredRows<TeamMember>
  /** Unfinished ones. */
  tasks: StoredRows<TaskRecord>
}

export interface StoredRows<Row> {
  rows: Row[]
  backend: TaskBackend | 'unavailable'
  /** Why the team's own store didn't answer. */
  error: string | null
  failure?: DatabaseFailure
}

/** What lies in the Core. */
export interface TeamFiles {
  agents: { rows: AgentRegistryEntry[]; error: string | null }
  boardroom: {
    /** No more than `BOARDROOM_POSTS_READ`. */
    postCount: number
    debateCount: number
    /** The newest ones, the newest first. */
    posts: BoardroomFeedRow[]
    error: string | null
  }
  /** The newest ones, the newest first. */
  sessions: SessionMeta[]
}

/** What the engine finds wrong or waiting. */
export interface TeamSignals {
  issues: Pick<
    OpsIssue,
    'id' | 'severity' | 'automation' | 'code' | 'message' | 'actionPathLabel'
  >[]
  stale: Pick<FreshnessRow, 'label' | 'note'>[]
  decisions: Pick<DecisionQueueSummary, 'queued' | 'items'>
}

export const NO_SIGNALS: TeamSignals = {
  issues: [],
  stale: [],
  decisions: { queued: 0, items: [] },
}
