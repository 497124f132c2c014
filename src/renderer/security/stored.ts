import { record } from '../../shared/values.ts'
import { createStoredRecord } from '../workbench/stored-record.ts'
import { loadSecurityChecklist } from './model/checklist.ts'
import { loadPostureJournal } from './model/journal.ts'
import { readRiskAcks } from './model/risks.ts'

/** When the tour ended, and whether it was finished or skipped. Before that, the record is empty. */
interface IntroState {
  dismissedAt: string
  completed: boolean
}

export const storedChecklist = createStoredRecord(
  'orrelin.security.checklist.v1',
  loadSecurityChecklist,
)
export const storedRiskAcks = createStoredRecord('orrelin.security.riskAcks.v1', readRiskAcks)
export const storedJournal = createStoredRecord('orrelin.security.history.v1', loadPostureJournal)
export const storedIntro = createStoredRecord(
  'orrelin.security.intro.v1',
  (stored): Partial<IntroState> => {
    const { dismissedAt, completed } = record(stored)
    return typeof dismissedAt === 'string' ? { dismissedAt, completed: completed === true } : {}
  },
)
