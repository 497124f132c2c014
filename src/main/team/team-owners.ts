/*
 * Turns agents, members and open tasks into one list of rows that shows who has how much to do.
 * Rows are collected in a map by id: first agents and members, then the queue for unassigned
 * tasks, then whoever else a task names. Tasks are counted into these rows in a last pass, and the
 * result is sorted by load.
 */
import type { TaskRecord, TeamMember } from '../../shared/tasks/types.ts'
import { countLanes, type TeamLane } from '../../shared/team/lanes.ts'
import { ownerRowId, UNASSIGNED_ID } from '../../shared/team/owner-rows.ts'
import type { TeamOwnerCard } from '../../shared/team/types.ts'
import type { AgentRegistryEntry } from '../agents/registry.ts'

export interface LanedTask {
  task: TaskRecord
  lane: TeamLane
}

const TITLES = 3

/** A row for each agent, each member and whoever else has a task, and for unassigned tasks, if any. */
export function teamOwners(
  agents: readonly AgentRegistryEntry[],
  members: readonly TeamMember[],
  work: readonly LanedTask[],
): TeamOwnerCard[] {
  const owners = new Map<string, TeamOwnerCard>()

  /** Answers an owner's row, or makes it. The first to name an owner describes it. */
  function ensureOwner(
    id: string,
    kind: TeamOwnerCard['kind'],
    about: { label?: string | null; role?: string | null; status?: string; color?: string },
    email: string | null = null,
  ): TeamOwnerCard {
    const { label, role, status = '', color = '' } = about
    const known = owners.get(id)
    // A known row comes back unchanged, so the order of the loops below decides whose label, kind
    // and role win.
    if (known) return known
    const owner: TeamOwnerCard = {
      id,
      label: label || id,
      kind,
      role: role || '',
      status,
      color,
      email,
      taskCounts: { total: 0, ...countLanes([]) },
      activeTaskTitles: [],
      latestActivity: null,
    }
    owners.set(id, owner)
    return owner
  }

  for (const agent of agents) {
    // An agent without an id goes by its name; one with neither gets no row.
    const id = agent.id || agent.name
    if (id) ensureOwner(id, 'agent', { ...agent, label: agent.name })
  }
  for (const { id, name, role, email } of members) {
    ensureOwner(id, 'human', { label: name, role, status: 'active' }, email)
  }
  const status = work.length ? 'attention' : 'clear'
  const queue = { label: 'Unassigned', role: 'Needs triage', status }
  ensureOwner(UNASSIGNED_ID, 'queue', queue)

  // The kind and label given here matter just for owners not seen before. The queue has to exist
  // by now, or the first unassigned task would describe it as an agent.
  for (const { task, lane } of work) {
    const kind = task.assignee_id ? 'human' : 'agent'
    const about = { label: task.assignee_name, status: 'active' }
    const owner = ensureOwner(ownerRowId(task), kind, about)
    owner.taskCounts.total += 1
    owner.taskCounts[lane] += 1
    if (owner.activeTaskTitles.length < TITLES) owner.activeTaskTitles.push(task.title)
    const moved = lastMove(task)
    if (moved && moved > (owner.latestActivity ?? '')) owner.latestActivity = moved
  }
  return [...owners.values()]
    .filter(({ id, taskCounts }) => id !== UNASSIGNED_ID || taskCounts.total > 0)
    .sort((a, b) => b.taskCounts.total - a.taskCounts.total || a.label.localeCompare(b.label))
}

/** Null for a task that nobody dated: its record then says the beginning of time. */
export function lastMove({ updated_at }: Pick<TaskRecord, 'updated_at'>): string | null {
  // An unreadable date parses to `NaN`, which isn't greater than zero either, so it also gives
  // null.
  return Date.parse(updated_at) > 0 ? updated_at : null
}
