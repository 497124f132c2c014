import { useMemo } from 'react'
import { compareText } from '../../../shared/compare.ts'
import { DEFAULT_TENANT, isClosed, type TaskRecord } from '../../../shared/tasks/types.ts'
import { countLanes, TEAM_LANES, type TeamLane, teamTaskLane } from '../../../shared/team/lanes.ts'
import { ownerRowId } from '../../../shared/team/owner-rows.ts'
import { kelvoOS } from '../../bridge.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { useWindowEvent } from '../../workbench/window-events.ts'
import { storedAssigneeId } from '../owners/merge-owners.ts'
import type { TeamDrawerTarget } from '../screen/team-parts.ts'

export interface LanedTask {
  task: TaskRecord
  lane: TeamLane
}

/** The open tasks of an owner, or of everybody, read afresh whenever the drawer opens. */
export function useDrawerTasks(target: TeamDrawerTarget, todayKey: string) {
  const owner = target.kind === 'owner' ? target.owner : null
  const assigneeId = owner ? storedAssigneeId(owner) : undefined
  const { value, error, refresh } = useRequest(
    ['team-tasks', assigneeId ?? ''],
    () => kelvoOS.tasksList(DEFAULT_TENANT, { assigneeId }),
    { freshFor: 0 },
  )
  useWindowEvent('orrelin:tasks-changed', refresh)

  const tasks = useMemo(
    () => value && openTasks(value.tasks, owner?.aliasIds, todayKey),
    [value, owner, todayKey],
  )
  const counts = useMemo(() => countLanes((tasks ?? []).map(({ lane }) => lane)), [tasks])
  return { tasks, counts, backend: value?.backend, error, refresh }
}

/** An owner's open tasks, or all, by lane, then by date; those without a date come last. */
export function openTasks(
  tasks: readonly TaskRecord[],
  ownerIds: readonly string[] | undefined,
  todayKey: string,
): LanedTask[] {
  const rank = ({ lane }: LanedTask) => TEAM_LANES.indexOf(lane)
  return tasks
    .filter((task) => !isClosed(task))
    .filter((task) => !ownerIds || ownerIds.includes(ownerRowId(task)))
    .map((task) => ({ task, lane: teamTaskLane(task, todayKey) }))
    .sort((a, b) => rank(a) - rank(b) || compareText(dueText(a), dueText(b)))
}

function dueText({ task }: LanedTask): string {
  return task.due || '9999-12-31'
}
