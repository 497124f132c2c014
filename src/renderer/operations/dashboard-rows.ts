import type {
  BranchSnapshot,
  FreshnessRow,
  OpsIssue,
  SnapshotRecord,
} from '../../shared/operations/types.ts'
import type { MetricTileProps } from '../widgets/MetricTile.tsx'
import type { TitledItem } from '../widgets/TitledItemList.tsx'

const SHOWN_ISSUES = 8

/** What the dashboard shows of a snapshot, and no more: anything else may change without it. */
export function readDashboard({ branches, kelvo, ops }: SnapshotRecord) {
  return {
    branch: branchTile(branches),
    workingTree: workingTreeTile(branches),
    automations: kelvo.schedule.total,
    critical: ops.summary.critical,
    systems: ops.systems,
    issues: issueRows(ops.issues),
    moreIssues: Math.max(0, ops.issues.length - SHOWN_ISSUES),
    freshness: freshnessRows(kelvo.freshness),
  }
}

type Tile = Pick<MetricTileProps, 'value' | 'tone'>

function branchTile({ repository, current }: BranchSnapshot): Tile {
  if (repository === 'none') return { value: 'no repository', tone: 'neutral' }
  return { value: current || 'unknown', tone: current === 'staging' ? 'ok' : 'warn' }
}

function workingTreeTile({ repository, dirty, dirtyCount }: BranchSnapshot): Tile {
  if (repository === 'none') return { value: 'not tracked', tone: 'neutral' }
  if (repository === 'unreadable') return { value: 'unknown', tone: 'warn' }
  return dirty ? { value: `${dirtyCount} changed`, tone: 'warn' } : { value: 'clean', tone: 'ok' }
}

export function issueRows(issues: readonly OpsIssue[]): TitledItem[] {
  const critical = issues.filter((issue) => issue.severity === 'critical')
  const others = issues.filter((issue) => issue.severity !== 'critical')
  return [...critical, ...others].slice(0, SHOWN_ISSUES).map((issue) => ({
    title: issue.automation,
    meta: `${issue.severity} · ${issue.code}`,
    body: issue.message,
  }))
}

export function freshnessRows(rows: readonly FreshnessRow[]): TitledItem[] {
  return rows.map((row) => ({
    title: row.label,
    meta: row.exists ? `${row.ageH?.toFixed(1) ?? '?'}h old` : 'missing',
    body: row.exists && !row.stale ? 'fresh' : row.note || (row.exists ? 'stale' : 'no file there'),
  }))
}
