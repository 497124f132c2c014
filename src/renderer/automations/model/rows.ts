import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import { hyphenate } from '../../../shared/hyphenate.ts'
import type { RunEvent, ScheduleItem } from '../../../shared/operations/types.ts'
import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { prettifyAutomationName } from '../../../shared/schedules/display-names.ts'
import { isScheduled } from '../../../shared/schedules/next-fire.ts'
import type { CronSchedule } from '../../../shared/schedules/types.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { findPersonaById, type OwnerVia, routeAutomationOwner } from './owner-routes.ts'

export const COUNTED_AUTOMATION_SCOPES = [
  'active',
  'manual',
  'failed',
  'unscheduled',
  'draft',
] as const
export type AutomationStatus = (typeof COUNTED_AUTOMATION_SCOPES)[number]

/** A job of the Core or a draft of the folder, as the list shows it. */
export interface AutomationRow extends CronSchedule {
  id: string
  domId: string
  name: string
  displayName: string
  schedule: string
  purpose: string
  /** The owner as written. */
  rawAgent: string
  agentId: string
  agentName: string
  agentColor: string
  agentGradient: string
  agentInitial: string
  agentPortrait?: string
  ownerVia: OwnerVia
  status: AutomationStatus
  nextFireMs: number | null
  lastRun: RunEvent | null
  /** Only drafts have one: what the folder stores. */
  draft?: WorkspaceAutomation
}

export const SYSTEM_OWNER_COLOR = '#6b7280'
const SYSTEM_OWNER_GRADIENT = 'linear-gradient(135deg, #9ca3af 0%, #374151 100%)'

/** Items of one name and owner are one job with several times. */
export function buildCoreAutomationRows(items: readonly ScheduleItem[]): AutomationRow[] {
  const rows = new Map<string, AutomationRow>()
  const uniqueDomId = createDomIds()
  for (const item of items) {
    const { owner, via } = routeAutomationOwner(item)
    const agentId = owner?.id ?? 'system'
    const id = `cron:${item.name}:${agentId}`
    const known = rows.get(id)
    if (known) {
      mergeItem(known, item)
      continue
    }
    rows.set(id, {
      id,
      domId: uniqueDomId(`automation-${slugifyAutomationRowId(item.name)}-${agentId}`),
      name: item.name,
      displayName: prettifyAutomationName(item.name),
      schedule: item.schedule || item.kind || '—',
      cron: item.cron,
      kind: item.kind,
      everyMinutes: item.everyMinutes,
      purpose: item.purpose ?? '',
      ...ownerFields(owner, item.agent ?? ''),
      ownerVia: via,
      status: deriveAutomationStatus(item),
      nextFireMs: item.nextFireMs,
      lastRun: item.lastRun,
    })
  }
  return [...rows.values()]
}

export function draftDomId(id: string): string {
  return `automation-draft-${id}`
}

function mergeItem(row: AutomationRow, item: ScheduleItem): void {
  row.cron = [row.cron, item.cron].filter(Boolean).join('\n') || null
  row.nextFireMs = [row, item].sort(compareRowsByNextFire)[0]!.nextFireMs
  row.lastRun = lastRunOrHiddenFailure(row.lastRun, item.lastRun)
  row.purpose ||= item.purpose
  if (hasFailed(item.lastRun)) row.status = 'failed'
}

/** The last run, unless that hid a failure at another of the job's times. */
function lastRunOrHiddenFailure(a: RunEvent | null, b: RunEvent | null): RunEvent | null {
  if (!a || !b) return a ?? b
  if (hasFailed(a) !== hasFailed(b)) return hasFailed(a) ? a : b
  return a.tMs > b.tMs ? a : b
}

export function buildDraftAutomationRows(drafts: readonly WorkspaceAutomation[]): AutomationRow[] {
  const uniqueDomId = createDomIds()
  return drafts.map((draft) => {
    const owner = findPersonaById(draft.agent)
    return {
      id: `draft:${draft.id}`,
      domId: uniqueDomId(draftDomId(draft.id)),
      name: draft.name,
      displayName: draft.name || draft.id,
      schedule: draft.schedule || 'manual',
      ...classifySchedule(draft.schedule),
      purpose: draft.purpose,
      ...ownerFields(owner, draft.agent === 'system' ? 'System' : draft.agent),
      rawAgent: draft.agent,
      ownerVia: owner ? 'tag' : 'system',
      status: 'draft',
      nextFireMs: null,
      lastRun: null,
      draft,
    }
  })
}

export function ownerFields(owner: PersonaCatalogEntry | undefined, written: string) {
  return {
    rawAgent: written,
    agentId: owner?.id ?? 'system',
    agentName: owner?.name ?? (written || 'System'),
    agentColor: owner?.color ?? SYSTEM_OWNER_COLOR,
    agentGradient: owner?.gradient ?? SYSTEM_OWNER_GRADIENT,
    agentInitial: (owner?.initials || written[0] || 'S').toUpperCase(),
    agentPortrait: owner?.portrait,
  }
}

/** Makes the ids of elements unique: names that differ may lead to the same one. */
function createDomIds(): (wanted: string) => string {
  const used = new Set<string>()
  return (wanted) => {
    const id = used.has(wanted) ? `${wanted}-${used.size}` : wanted
    used.add(id)
    return id
  }
}

export function slugifyAutomationRowId(text: string): string {
  return hyphenate(text) || 'row'
}

/** What the Core's audit found out goes before what the schedule promises, but hides no failure. */
export function deriveAutomationStatus(item: ScheduleItem): AutomationStatus {
  if (item.coreStatus === 'dead' || hasFailed(item.lastRun)) return 'failed'
  if (item.coreStatus === 'live') return 'active'
  if (item.coreStatus === 'unknown') return 'unscheduled'
  if (item.kind === 'manual') return 'manual'
  return isScheduled(item) ? 'active' : 'unscheduled'
}

function hasFailed(run: RunEvent | null): boolean {
  return typeof run?.rc === 'number' && run.rc !== 0
}

const STATUS_WORDS: Record<AutomationStatus, string> = {
  active: 'Active',
  manual: 'Manual',
  failed: 'Failed',
  draft: 'Draft',
  unscheduled: 'Unscheduled',
}

export function describeAutomationStatus(status: AutomationStatus): string {
  return STATUS_WORDS[status]
}

/** Rows without a next fire come last. */
export function compareRowsByNextFire(
  a: Pick<AutomationRow, 'nextFireMs'>,
  b: Pick<AutomationRow, 'nextFireMs'>,
): number {
  return (a.nextFireMs || Number.MAX_SAFE_INTEGER) - (b.nextFireMs || Number.MAX_SAFE_INTEGER)
}
