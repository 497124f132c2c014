import { parseTaskQuickAdd, type QuickAddToken } from '../../../shared/tasks/quick-add.ts'
import type { TaskInput, TaskPriority } from '../../../shared/tasks/types.ts'

/** One typed line and four controls that make a task: a token of the line wins over its control. */
export interface QuickAddForm {
  line: string
  ownerId: string
  priority: TaskPriority
  dueMode: 'today' | 'tomorrow' | 'none' | 'custom'
  customDate: string
  project: string
  /** Tokens that the operator took back into the title. */
  ignoredRaws: readonly string[]
}

export interface QuickAddContext {
  owners: readonly { id: string; name: string }[]
  todayKey: string
  tomorrowKey: string
}

export function emptyQuickAddForm(todayKey: string): QuickAddForm {
  return {
    line: '',
    ownerId: '',
    priority: 'med',
    dueMode: 'today',
    customDate: todayKey,
    project: '',
    ignoredRaws: [],
  }
}

type Kind = QuickAddToken['kind']

function tokenOf<Wanted extends Kind>(tokens: readonly QuickAddToken[], kind: Wanted) {
  return tokens.find((token): token is Extract<QuickAddToken, { kind: Wanted }> => {
    return token.kind === kind
  })
}

/** What the form would create now. The controls show these values. */
export function readQuickAdd(form: QuickAddForm, context: QuickAddContext) {
  const { todayKey, tomorrowKey, owners } = context
  const { title, tokens, summary } = parseTaskQuickAdd(
    form.line,
    owners,
    form.ignoredRaws,
    todayKey,
  )
  const dueKey = tokenOf(tokens, 'due')?.dueKey
  let { dueMode, customDate } = form
  if (dueKey === todayKey) dueMode = 'today'
  else if (dueKey === tomorrowKey) dueMode = 'tomorrow'
  else if (dueKey) [dueMode, customDate] = ['custom', dueKey]
  return {
    title: (tokens.length ? title : form.line).trim(),
    tokens,
    summary,
    ownerId: tokenOf(tokens, 'owner')?.memberId ?? form.ownerId,
    priority: tokenOf(tokens, 'priority')?.priority ?? form.priority,
    project: tokenOf(tokens, 'project')?.project ?? form.project,
    dueMode,
    customDate,
  }
}

type QuickAddReading = ReturnType<typeof readQuickAdd>

export function quickAddInput(reading: QuickAddReading, context: QuickAddContext): TaskInput {
  const { title, ownerId, priority, project, dueMode, customDate } = reading
  const { todayKey, tomorrowKey, owners } = context
  const due = { today: todayKey, tomorrow: tomorrowKey, none: null, custom: customDate || null }
  return {
    title,
    assigneeId: ownerId || null,
    assigneeName: owners.find(({ id }) => id === ownerId)?.name ?? null,
    priority,
    due: due[dueMode],
    project: project.trim() || null,
    source: 'app',
  }
}

/** An emptied line forgets which tokens were taken back. */
export function typeLine(form: QuickAddForm, line: string): QuickAddForm {
  return { ...form, line, ignoredRaws: line ? form.ignoredRaws : [] }
}

/** The line has become a task. What was typed behind it meanwhile begins the next one. */
export function clearCreated(form: QuickAddForm, created: string): QuickAddForm {
  if (!form.line.startsWith(created)) return form
  return typeLine(typeLine(form, ''), form.line.slice(created.length))
}

/** The token's text becomes part of the title again. */
export function demoteToken(form: QuickAddForm, raw: string): QuickAddForm {
  const ignoredRaws = [...new Set([...form.ignoredRaws, raw])]
  return { ...form, ignoredRaws }
}

/** Takes the choice of a control. A token of the same kind becomes part of the title again. */
export function chooseField(
  form: QuickAddForm,
  tokens: readonly QuickAddToken[],
  kind: Kind,
  choice: Partial<QuickAddForm>,
): QuickAddForm {
  const token = tokenOf(tokens, kind)
  return { ...(token ? demoteToken(form, token.raw) : form), ...choice }
}
