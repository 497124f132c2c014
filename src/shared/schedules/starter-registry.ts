import { type AutomationTableRow, parseAutomations } from './registry-table.ts'

/** A registry to begin with: one job of each kind of schedule. */
export const AUTOMATIONS_MD_TEMPLATE = `# Automations

Each table row below becomes a scheduled job in Orrelin OS.
Supported Schedule formats: 5-field cron, "7:00 daily", "7:00 Mon", "every 15 min", or "manual".

| Name | Schedule | Agent | Purpose |
| --- | --- | --- | --- |
| Morning briefing | 0 7 * * * | Oskin | Compile the daily brief from overnight runs and the calendar. |
| Daily inbox sweep | 7:00 daily | Ilvo | Triage new mail into today's priorities. |
| Quarterly books deep-clean | manual | Penfra | On-demand ledger reconciliation before board reviews. |
`

const STARTER_JOBS = parseAutomations(AUTOMATIONS_MD_TEMPLATE)

/** Whether a row is still the starter's example: it has nothing to run, so it lacks no script. */
export function isStarterJob({
  name,
  purpose,
}: Pick<AutomationTableRow, 'name' | 'purpose'>): boolean {
  return STARTER_JOBS.some((job) => job.name === name && job.purpose === purpose)
}
