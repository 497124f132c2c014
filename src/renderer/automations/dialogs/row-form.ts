import {
  DEFAULT_SCHEDULE_COMPOSER,
  formatScheduleValue,
  SCHEDULE_MODES,
} from '../../../shared/schedules/picker.ts'
import { sanitizeRegistryCell } from '../../../shared/schedules/registry-rows.ts'
import type { AutomationTableRow } from '../../../shared/schedules/registry-table.ts'
import { parseJson, record } from '../../../shared/values.ts'
import { pageState } from '../../page-state.ts'
import { findPersonaById } from '../model/owner-routes.ts'
import type { RowPrefill } from '../state/monitor-state.ts'
import { intervalProblem, openSchedule, type ScheduleForm, scheduleText } from './schedule-form.ts'

export interface RowForm {
  name: string
  schedule: ScheduleForm
  /** `system` leaves the owner open. */
  agentId: string
  purpose: string
}

export function openRowForm(prefill: RowPrefill | null): RowForm {
  return {
    name: prefill?.name ?? '',
    schedule: openSchedule(prefill?.schedule, prefill?.scheduleMode),
    agentId: prefill?.agentId ?? 'system',
    purpose: prefill?.purpose ?? '',
  }
}

export function registryRowOf({ name, schedule, agentId, purpose }: RowForm): AutomationTableRow {
  return {
    name: sanitizeRegistryCell(name),
    schedule: sanitizeRegistryCell(scheduleText(schedule)),
    agent: findPersonaById(agentId)?.name ?? '',
    purpose: sanitizeRegistryCell(purpose),
  }
}

export function isRowValid(form: RowForm): boolean {
  const { name, schedule } = registryRowOf(form)
  return name !== '' && schedule !== '' && !intervalProblem(form.schedule)
}

const AUTOMATION_COMPOSER_DRAFT_KEY = 'orrelin.automations.composer-draft'

/** Keeps a new row's fields beyond the dialog and the app, until the row is added or discarded. */
export function keepRowForm({ name, schedule, agentId, purpose }: RowForm): void {
  const { picker, written } = schedule
  const isShown = written === null || written === formatScheduleValue(picker)
  const kept = isShown ? picker : { ...picker, mode: 'cron', cron: written }
  const draft = { name, schedule: kept, agentId, purpose }
  pageState.write(AUTOMATION_COMPOSER_DRAFT_KEY, () => JSON.stringify(draft))
}

export function forgetRowForm(): void {
  pageState.remove(AUTOMATION_COMPOSER_DRAFT_KEY)
}

/** The fields that were kept; null when name, purpose and cron expression are all empty. */
export function loadAutomationComposerDraft(): RowForm | null {
  const draft = record(parseJson(pageState.read(AUTOMATION_COMPOSER_DRAFT_KEY)))
  const schedule = record(draft.schedule)
  const filled = (value: unknown, fallback: string) =>
    typeof value === 'string' && value !== '' ? value : fallback
  const defaults = DEFAULT_SCHEDULE_COMPOSER
  const form = {
    name: filled(draft.name, ''),
    schedule: {
      picker: {
        mode: SCHEDULE_MODES.find((mode) => mode === schedule.mode) ?? defaults.mode,
        time: filled(schedule.time, defaults.time),
        day: filled(schedule.day, defaults.day),
        minutes: filled(schedule.minutes, defaults.minutes),
        cron: filled(schedule.cron, ''),
      },
      written: null,
    },
    agentId: filled(draft.agentId, 'system'),
    purpose: filled(draft.purpose, ''),
  }
  return form.name || form.purpose || form.schedule.picker.cron ? form : null
}
