import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { compareText } from '../../../shared/compare.ts'
import type {
  AutomationDependencyIndex,
  AutomationIndexRecord,
  EngineSnapshotModel,
  OpsClient,
  OpsCoreResult,
} from '../../../shared/operations/model.ts'
import type { LogFileEntry, OpsIssue, ScheduleItem } from '../../../shared/operations/types.ts'
import { records, text, textList } from '../../../shared/values.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import type { EngineFrame } from '../core/frame.ts'
import {
  automationRegistryFile,
  type ProjectRegistry,
  readProjectRegistry,
} from '../core/project-registry.ts'
import { logSlug } from '../core/slugs.ts'
import { ADVICE } from './advice.ts'
import { findDeliverables } from './deliverables.ts'
import { auditAutomation, type Finding } from './findings.ts'

const NOT_SYSTEMS = new Set(['all', 'today', 'stale'])
const SEVERITY_ORDER = { critical: 0, warning: 1, info: 2 }

export function buildAudit(
  frame: EngineFrame,
  model: Pick<EngineSnapshotModel, 'schedule'>,
  index: Pick<AutomationDependencyIndex, 'nodes'> | undefined,
  { logs = [] }: { logs?: LogFileEntry[] } = {},
): OpsCoreResult {
  const now = Date.now()
  const registry = readProjectRegistry(frame)
  const nodes = index?.nodes ?? []
  const issues = findIssues(frame, registry, model.schedule.items, nodes, logs)
  const tally = createTally(nodes, issues)
  const clients = clientCards(frame, registry).map(
    (client): OpsClient => ({ ...client, ...tally(textList(client.groups)) }),
  )
  const systems = registry.groups.map(({ id, label }) => ({ id, label, ...tally([id]) }))
  const deliverables = findDeliverables(frame, registry, now)
  return {
    generatedAtMs: now,
    clients,
    systems,
    deliverables,
    issues,
    summary: {
      clients: clients.length,
      systems: systems.length,
      deliverables: deliverables.length,
      issues: issues.length,
      critical: issues.filter((issue) => issue.severity === 'critical').length,
      warning: issues.filter((issue) => issue.severity === 'warning').length,
    },
  }
}

/** The worst first. */
function findIssues(
  frame: EngineFrame,
  registry: ProjectRegistry,
  items: ScheduleItem[],
  nodes: AutomationIndexRecord[],
  logs: LogFileEntry[],
): OpsIssue[] {
  const recordOf = new Map(nodes.map((node) => [node.automationName, node]))
  const logSlugs = logs.map(logSlug)
  const registryFile = automationRegistryFile(frame)
  const issues = new Map<string, OpsIssue>()
  for (const item of items) {
    const record = recordOf.get(item.name)
    for (const finding of auditAutomation(frame, item, record, logSlugs)) {
      const issue = describeIssue(registry, registryFile, item, record, finding)
      if (!issues.has(issue.id)) issues.set(issue.id, issue)
    }
  }
  return [...issues.values()].sort(
    (a, b) =>
      SEVERITY_ORDER[a.severity] - SEVERITY_ORDER[b.severity] ||
      compareText(a.automation, b.automation),
  )
}

function describeIssue(
  registry: ProjectRegistry,
  registryFile: string,
  item: ScheduleItem,
  record: AutomationIndexRecord | undefined,
  { code, severity, message, path, source }: Finding,
): OpsIssue {
  const confidence = 'explicit'
  const systems = (record?.groups ?? []).filter((group) => !NOT_SYSTEMS.has(group))
  const clients = registry.clients ?? []
  const client =
    clients.find(({ groups }) => textList(groups).some((group) => systems.includes(group))) ??
    clients[0]
  const existingPath = path && existsSync(path) ? path : null
  return {
    id: `${code}:${item.name}:${path ?? ''}`,
    severity,
    code,
    automation: item.name,
    agent: item.agent,
    schedule: item.schedule,
    message,
    path,
    source,
    confidence,
    client: text(client?.label) || 'Unassigned',
    clientId: text(client?.id) || null,
    systems,
    facets: record?.facets ?? [],
    owner: item.agent || 'Unassigned',
    affectedFiles: path ? [{ path, label: visibleSigns(basename(path)), source, confidence }] : [],
    actionPath: existingPath ?? registryFile,
    actionPathLabel: existingPath ? visibleSigns(basename(existingPath)) : 'AUTOMATIONS.md',
    missingPath: existingPath ? null : path,
    ...ADVICE[code],
  }
}

/** The registry's clients, else those that the site's configuration names for the Core. */
function clientCards(frame: EngineFrame, registry: ProjectRegistry): Record<string, unknown>[] {
  return (
    registry.clients ??
    records(frame.site.defaultClients).map((client) => ({ root: frame.coreRoot, ...client }))
  )
}

/** Counts the automations of some groups and their issues. */
function createTally(nodes: AutomationIndexRecord[], issues: OpsIssue[]) {
  return (groups: string[]) => {
    const members = nodes.filter((node) => node.groups.some((group) => groups.includes(group)))
    const names = new Set(members.map((node) => node.automationName))
    const own = issues.filter((issue) => names.has(issue.automation))
    const criticalCount = own.filter((issue) => issue.severity === 'critical').length
    return {
      automationCount: members.length,
      issueCount: own.length,
      criticalCount,
      status: criticalCount > 0 ? ('attention' as const) : ('ok' as const),
    }
  }
}
