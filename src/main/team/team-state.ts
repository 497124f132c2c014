/*
 * Puts the readings of all sources together into the one state that the team page shows. Open
 * tasks are given their lanes first, and that same list then feeds the counts, the alerts and the
 * owners' rows, so their figures agree. It reads and changes nothing outside its arguments, apart
 * from the clock when no time is passed.
 */
import { tasksDateKey } from '../../shared/tasks/pacific-dates.ts'
import { isClosed } from '../../shared/tasks/types.ts'
import { countLanes, teamTaskLane } from '../../shared/team/lanes.ts'
import type { TeamState } from '../../shared/team/types.ts'
import { teamAlerts } from './team-alerts.ts'
import { teamOwners } from './team-owners.ts'
import type { TeamStateInput } from './team-sources.ts'

/** Pure: who owns what, what needs attention, and which sources answered. */
export function buildTeamState(
  sources: TeamStateInput,
  operatorName: string,
  now = new Date(),
): TeamState {
  const { members, tasks, agents, boardroom, sessions } = sources
  // The day and the alerts' sense of age both come from the one `now`, so they can't fall on
  // different sides of midnight.
  const todayKey = tasksDateKey(0, now)
  const work = tasks.rows
    .filter((task) => !isClosed(task))
    .map((task) => ({ task, lane: teamTaskLane(task, todayKey) }))
  const laneCounts = countLanes(work.map(({ lane }) => lane))
  const alerts = teamAlerts(sources, work, operatorName, now.getTime())
  // A failed source doesn't make the state fail: `ok` stays true, and `status` and `errors` tell
  // which one is out. If both tasks and members report a database failure, that of the tasks is
  // shown.
  return {
    ok: true,
    generatedAt: now.toISOString(),
    status: {
      tasks: tasks.backend,
      team: members.backend,
      agents: agents.error === null ? 'ok' : 'unavailable',
      boardroom: boardroom.error === null ? 'ok' : 'unavailable',
    },
    errors: {
      tasks: tasks.error,
      team: members.error,
      agents: agents.error,
      boardroom: boardroom.error,
    },
    databaseFailure: tasks.failure ?? members.failure,
    summary: {
      activeAgents: agents.rows.filter(({ status }) => status === 'active').length,
      humans: members.rows.filter(({ id }) => !id.startsWith('agent:')).length,
      openTasks: work.length,
      alerts: alerts.length,
      missed: laneCounts.missed,
      blocked: laneCounts.blocked,
      today: laneCounts.today,
      boardroomFeed: boardroom.postCount,
      boardroomDebates: boardroom.debateCount,
    },
    laneCounts,
    owners: teamOwners(agents.rows, members.rows, work),
    alerts,
    recentActivity: { boardroom: boardroom.posts, sessions },
  }
}
