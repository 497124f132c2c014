import { isRecord, record, text, textList } from '../values.ts'
import { TaskStoreError } from './store-error.ts'
import {
  TASK_PATCH_FIELDS,
  TASK_PRIORITIES,
  TASK_STATUSES,
  type TaskPatchField,
  type TaskPriority,
  type TaskRecord,
  type TaskStatus,
} from './types.ts'

/** The most that a new task or a change may hold: screens that list tasks are sent each one whole. */
const MAX_CHARACTERS = 100_000

const PARENT_REFUSALS = {
  itself: 'a task cannot be its own parent',
  missing: 'parent task does not exist',
  loop: 'that parent is a subtask of this task — the chain would loop',
  unsupported:
    'subtasks are not enabled yet — core migration 0010 (parent_task_id) has not been applied',
} as const

/** What a change sets, once it has passed the checks that need no stored task. */
export interface CheckedChange {
  /** Only the fields that the change names. */
  patch: Partial<Record<TaskPatchField, string | null>>
  tagsAdd: string[]
  tagsRemove: string[]
  isEmpty: boolean
}

/**
 * The rules that both task stores keep. A refusal reads the same from either, but for the store's name
 * at its beginning.
 */
export function taskContract(store: 'tasks-db' | 'local-tasks') {
  const outage = (reason: string) => new TaskStoreError(`${store}: ${reason}`)
  const refusal = (reason: string, flags: { conflict?: true; parentInvalid?: true } = {}) =>
    new TaskStoreError(`${store}: ${reason}`, { noFallback: true, ...flags })

  function requireShort(given: unknown): void {
    if (JSON.stringify(given).length <= MAX_CHARACTERS) return
    throw refusal(`a task may hold ${MAX_CHARACTERS} characters at most`)
  }

  function normalizeStatus(value: unknown): TaskStatus {
    const status = word(value)
    if (!isOneOf(TASK_STATUSES, status)) throw refusal('status is outside the task contract')
    return status
  }

  function normalizePriority(value: unknown): TaskPriority {
    const priority = isBlank(value) ? 'med' : word(value)
    if (!isOneOf(TASK_PRIORITIES, priority)) {
      throw refusal('priority must be max, high, med, or low')
    }
    return priority
  }

  function tagList(options: Record<string, unknown>, key: 'tagsAdd' | 'tagsRemove'): string[] {
    const tags = options[key] ?? []
    if (!Array.isArray(tags)) throw refusal(`options.${key} must be an array`)
    return tags.map((tag) => text(tag).trim()).filter(Boolean)
  }

  return {
    outage,
    refusal,
    normalizeStatus,
    normalizePriority,
    parentInvalid: (reason: keyof typeof PARENT_REFUSALS) =>
      refusal(PARENT_REFUSALS[reason], { parentInvalid: true }),
    conflict: (change: 'update' | 'delete', id: string) =>
      refusal(`concurrent ${change}, task moved since it was read: ${id}`, { conflict: true }),

    newTitle(input: unknown): string {
      const title = text(record(input).title).trim()
      if (!title) throw outage('task title required')
      return title
    },

    /** All of a new task that the caller may choose, but its title. */
    newFields(input: unknown, defaultSource: string) {
      const given = record(input)
      requireShort(given)
      return {
        notes: text(given.notes),
        assignee_id: text(given.assigneeId ?? given.assignee_id) || null,
        assignee_name: text(given.assigneeName ?? given.assignee_name) || null,
        status: isBlank(given.status) ? 'open' : normalizeStatus(given.status),
        priority: normalizePriority(given.priority),
        due: text(given.due) || null,
        project: text(given.project) || null,
        tags: textList(given.tags),
        source: text(given.source) || defaultSource,
        parent_task_id: text(given.parentTaskId ?? given.parent_task_id) || null,
        created_by: text(given.createdBy ?? given.created_by) || null,
      } satisfies Partial<TaskRecord>
    },

    checkChange(patch: unknown, options: Record<string, unknown>): CheckedChange {
      if (!isRecord(patch)) throw refusal('task patch must be an object')
      if ('tags' in patch) {
        throw refusal('full tag replacement is disabled; use options.tagsAdd/tagsRemove')
      }
      const foreign = Object.keys(patch).filter((key) => !isOneOf(TASK_PATCH_FIELDS, key))
      if (foreign.length) throw refusal(`unsupported task patch field: ${foreign.join(', ')}`)
      requireShort([patch, options])
      const tagsAdd = tagList(options, 'tagsAdd')
      const tagsRemove = tagList(options, 'tagsRemove')

      const fields = TASK_PATCH_FIELDS.filter((field) => patch[field] !== undefined)
      const values = fields.map((field) => {
        const value = patch[field]
        if (value !== null && typeof value === 'object') {
          throw refusal(`task patch field must be text: ${field}`)
        }
        const detaches = field === 'parent_task_id' && value === ''
        return [field, value === null || detaches ? null : String(value)]
      })
      return {
        patch: Object.fromEntries(values),
        tagsAdd,
        tagsRemove,
        isEmpty: !fields.length && !tagsAdd.length && !tagsRemove.length,
      }
    },

    /** The state that a change is based on, in whole milliseconds: a database may know finer ones. */
    mutationRevision(ifUpdatedAt: unknown): number {
      if (isBlank(ifUpdatedAt)) {
        throw refusal('options.ifUpdatedAt is required for task mutations')
      }
      const revision =
        ifUpdatedAt instanceof Date ? ifUpdatedAt.getTime() : Date.parse(text(ifUpdatedAt))
      if (Number.isNaN(revision)) throw refusal('options.ifUpdatedAt must be a valid timestamp')
      return revision
    },
  }
}

/** Added tags follow the stored ones; each stays once, where it stood first. */
export function changedTags(
  tags: readonly string[],
  { tagsAdd, tagsRemove }: Pick<CheckedChange, 'tagsAdd' | 'tagsRemove'>,
): string[] {
  const removed = new Set(tagsRemove)
  return [...new Set([...tags, ...tagsAdd])].filter((tag) => !removed.has(tag))
}

/**
 * A task as screens can rely on it, from a row that anyone may have written. Fields that they don't know
 * stay in place.
 */
export function readTaskRecord(row: Record<string, unknown>): TaskRecord {
  const optional = (field: keyof TaskRecord) => text(row[field]) || null
  const createdAt = moment(row.created_at) ?? NO_TIME
  return {
    ...row,
    id: text(row.id),
    tenant_id: text(row.tenant_id),
    title: text(row.title),
    notes: text(row.notes),
    assignee_id: optional('assignee_id'),
    assignee_name: optional('assignee_name'),
    status: (text(row.status) || 'open') as TaskStatus,
    priority: (text(row.priority) || 'med') as TaskPriority,
    due: optional('due'),
    project: optional('project'),
    tags: textList(row.tags),
    source: text(row.source),
    calendar_event_id: optional('calendar_event_id'),
    ...('parent_task_id' in row && { parent_task_id: optional('parent_task_id') }),
    created_by: optional('created_by'),
    created_at: createdAt,
    updated_at: moment(row.updated_at) ?? createdAt,
    completed_at: moment(row.completed_at),
  }
}

/** Stands in for a missing time: without a revision, a task could never be changed again. */
const NO_TIME = new Date(0).toISOString()

function moment(value: unknown): string | null {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value)) ? value : null
}

function isBlank(value: unknown): boolean {
  return (value ?? '') === '' || (typeof value === 'string' && value.trim() === '')
}

function word(value: unknown): string {
  return text(value).trim().toLowerCase()
}

function isOneOf<Word extends string>(words: readonly Word[], value: string): value is Word {
  return (words as readonly string[]).includes(value)
}
