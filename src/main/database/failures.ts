import type { DatabaseFailure } from '../../shared/tasks/database-failure.ts'
import { DatabaseNotConfigured } from './settings.ts'

/** The database answers, but its tables aren't those that the app relies on. */
export class TablesUnfit extends Error {}

/** PostgreSQL's code for a missing right, which whoever runs the database gives. */
const FORBIDDEN = '42501'
/** Values that don't fit, or break a rule of the table, a view or a trigger. */
const REFUSED_VALUES = /^(22|23|44|P0)...$/
/** What the statement names isn't there, or is of another kind. */
const UNKNOWN_NAMES = /^(0A|3D|3F|42)...$/

/** Judged by PostgreSQL's codes, whose first two characters are the class: messages are translated. */
export function databaseFailure(error: unknown): DatabaseFailure {
  const { cause, code } = error as { cause?: unknown; code?: unknown }
  const reasons = [error, cause]
  if (reasons.some((reason) => reason instanceof DatabaseNotConfigured)) return 'unset'
  if (reasons.some((reason) => reason instanceof TablesUnfit)) return 'unfit'
  const state = String(code)
  if (state === FORBIDDEN || REFUSED_VALUES.test(state)) return 'refusal'
  return UNKNOWN_NAMES.test(state) ? 'unfit' : 'outage'
}
