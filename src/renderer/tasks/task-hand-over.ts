import type { MappedRoot } from '../../shared/files/types.ts'
import { guessTaskOwner } from '../../shared/tasks/owners.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { openChatRoom, storeWorkHandoff } from '../workbench/chat-hand-off.ts'

/** How a task goes on in a terminal or in the room of an agent. */

/**
 * The folder to work on a task in. A project is a folder beside the Core when it is named like one and
 * the app may work there; all other tasks belong to the Core. Empty while the Core isn't known.
 */
export function taskFolder(
  { project }: Pick<TaskRecord, 'project'>,
  coreRoot: string,
  roots: readonly Pick<MappedRoot, 'path' | 'enabled'>[],
): string {
  const parent = coreRoot.slice(0, Math.max(0, coreRoot.lastIndexOf('/')))
  const name = project?.trim() ?? ''
  const isFolderName = /^[\p{L}\p{M}\p{N}._-]+$/u.test(name) && !/^\.+$/.test(name)
  const folder = `${parent}/${name}`
  const isApproved = roots.some(
    ({ path, enabled }) => enabled && `${folder}/`.startsWith(`${path}/`),
  )
  return isFolderName && parent && isApproved ? folder : coreRoot
}

export function taskBrief({ id, title, due, priority, notes }: TaskRecord): string {
  const when = due ? ` (due ${due})` : ''
  const rank = priority ? ` [${priority}]` : ''
  return [
    `Task: ${title}${when}${rank}`,
    ...(notes ? [notes] : []),
    `(From the Tasks board — task ${id.slice(0, 8)})`,
  ].join('\n\n')
}

/** Leaves the brief in the agent's room, for the operator to send. False when no agent is found. */
export function handToAgent(task: TaskRecord, workspaceId: string | null): boolean {
  const agentId = guessTaskOwner(task)
  if (!agentId) return false
  storeWorkHandoff(agentId, workspaceId, taskBrief(task))
  openChatRoom(agentId)
  return true
}
