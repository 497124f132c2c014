import {
  type AutomationOwner,
  MAX_AUTOMATION_NAME_LENGTH,
  MAX_AUTOMATION_PROMPT_LENGTH,
  MAX_AUTOMATION_PURPOSE_LENGTH,
  MAX_AUTOMATION_SCHEDULE_LENGTH,
  type WorkspaceAutomation,
} from '../../../shared/automations/types.ts'
import { mergeTexts } from '../../../shared/text-difference.ts'
import { kelvoOS } from '../../bridge.ts'
import type { DraftRequest } from '../state/monitor-state.ts'
import { type KnownDraft, newDraftId } from './new-draft-id.ts'
import { intervalProblem, openSchedule, type ScheduleForm, scheduleText } from './schedule-form.ts'

export interface DraftForm {
  name: string
  agent: AutomationOwner
  schedule: ScheduleForm
  prompt: string
  purpose: string
}

export function openDraftForm({ seed }: DraftRequest): DraftForm {
  return {
    name: seed.name ?? '',
    agent: seed.agent ?? 'oskin',
    schedule: openSchedule(seed.schedule),
    prompt: seed.prompt ?? '',
    purpose: seed.purpose ?? '',
  }
}

interface DraftErrors {
  name?: string
  schedule?: string
  prompt?: string
  purpose?: string
}

/** The id of a new draft comes from its name. Afterwards it stays, whatever the name becomes. */
export function draftId(
  { name }: DraftForm,
  { mode, seed }: DraftRequest,
  existing: readonly KnownDraft[],
): string {
  return mode === 'edit' ? (seed.id ?? '') : newDraftId(name, existing)
}

export function checkDraft(
  form: DraftForm,
  request: DraftRequest,
  existing: readonly KnownDraft[],
): DraftErrors {
  const schedule = scheduleText(form.schedule).trim()
  return {
    name: checkName(form, request, existing),
    schedule:
      schedule === ''
        ? 'Pick a schedule.'
        : // An emptied field stands for the usual interval, which the value below it names.
          (form.schedule.picker.minutes && intervalProblem(form.schedule)) ||
          tooLong('Schedule', schedule, MAX_AUTOMATION_SCHEDULE_LENGTH),
    prompt: tooLong('Prompt', form.prompt, MAX_AUTOMATION_PROMPT_LENGTH),
    purpose: tooLong('Purpose', form.purpose, MAX_AUTOMATION_PURPOSE_LENGTH),
  }
}

function checkName(
  form: DraftForm,
  request: DraftRequest,
  existing: readonly KnownDraft[],
): string | undefined {
  const name = form.name.trim()
  const id = draftId(form, request, existing)
  if (name === '') return 'Name is required.'
  if (name.length > MAX_AUTOMATION_NAME_LENGTH) {
    return tooLong('Name', name, MAX_AUTOMATION_NAME_LENGTH)
  }
  if (request.mode === 'edit') return undefined
  if (id === '') return 'Name needs at least one letter or number to form a valid id.'
  return existing.some((draft) => draft.id === id) ? takenId(id) : undefined
}

function tooLong(field: string, text: string, most: number): string | undefined {
  return text.length > most
    ? `${field} must be ${most.toLocaleString()} characters or fewer.`
    : undefined
}

function takenId(id: string): string {
  return `An automation with the id "${id}" already exists. Pick a different name.`
}

/** Saves a draft. An error that it throws is worded for the operator. */
export async function saveDraft(
  form: DraftForm,
  request: DraftRequest,
  folderId: string,
): Promise<WorkspaceAutomation> {
  // Agents and other windows write drafts too, and the list may be old or may never have been read.
  const list = await kelvoOS.listAutomations(folderId)
  if (!list.ok) throw new Error(list.error || 'Save failed.')
  const id = draftId(form, request, list.automations)
  const own = draftOf(form, request, id)
  const stored = list.automations.find((draft) => draft.id === id)
  if (stored && request.mode === 'create') throw new Error(takenId(id))
  const opened = draftOf(openDraftForm(request), request, id)
  const draft = stored ? mergeDrafts(opened, stored, own) : own
  const answer = await kelvoOS.saveAutomation(draft, folderId)
  if (!answer.ok) throw new Error(answer.error || 'Save failed.')
  return answer.automation
}

function draftOf(form: DraftForm, request: DraftRequest, id: string): WorkspaceAutomation {
  return {
    id,
    name: form.name.trim(),
    enabled: request.seed.enabled ?? true,
    agent: form.agent,
    schedule: scheduleText(form.schedule).trim(),
    prompt: form.prompt,
    purpose: form.purpose.trim(),
    createdAt: null,
    updatedAt: null,
  }
}

/** What the operator left alone stays as somebody else has made it since the form was opened. */
function mergeDrafts(
  opened: WorkspaceAutomation,
  stored: WorkspaceAutomation,
  own: WorkspaceAutomation,
): WorkspaceAutomation {
  const pick = <Key extends keyof WorkspaceAutomation>(key: Key) =>
    own[key] === opened[key] ? stored[key] : own[key]
  return {
    ...own,
    name: pick('name'),
    enabled: pick('enabled'),
    agent: pick('agent'),
    schedule: pick('schedule'),
    prompt: mergeTexts(opened.prompt, stored.prompt, own.prompt),
    purpose: pick('purpose'),
  }
}
