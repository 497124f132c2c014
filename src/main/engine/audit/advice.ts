import type { IssueCode } from '../../../shared/operations/types.ts'

const VERIFY_PATH =
  'Open the affected file/path and verify whether the automation registry should be updated.'

/** What the operator can do about each kind of issue. */
export const ADVICE: Record<IssueCode, { suggestedFix: string; nextAction: string }> = {
  'missing-source-file': {
    suggestedFix:
      'Create the missing source file, restore it, or update AUTOMATIONS.md/plist references to the real location.',
    nextAction: 'Open affected path',
  },
  'missing-artifact': { suggestedFix: VERIFY_PATH, nextAction: 'Review evidence' },
  'relocated-source-file': {
    suggestedFix:
      'Update the automation registry to reference the tessellar path, or add an explicit compatibility shim if launchd still expects the old path.',
    nextAction: 'Open affected path',
  },
  'schedule-unparsed': {
    suggestedFix:
      'Normalize the schedule to cron or a supported human format so Kelvo can calculate next fire.',
    nextAction: 'Edit automation registry',
  },
  'no-run-preview': {
    suggestedFix: 'Add a clear command reference in the Purpose column, preferably in backticks.',
    nextAction: 'Edit automation registry',
  },
  'no-source-file': {
    suggestedFix:
      'Link the source script or wrapper in AUTOMATIONS.md so devs can jump to the implementation.',
    nextAction: 'Edit automation registry',
  },
  'skill-not-linked': {
    suggestedFix:
      'Link the controlling skill/prompt file from the automation description or registry.',
    nextAction: 'Open related skill',
  },
  'log-not-linked': {
    suggestedFix: 'Add a stable log path to the automation wrapper or registry.',
    nextAction: 'Open or tail log',
  },
  'last-run-failed': {
    suggestedFix: 'Open the run log, inspect the failure, and fix or rerun only after approval.',
    nextAction: 'Open or tail log',
  },
}
