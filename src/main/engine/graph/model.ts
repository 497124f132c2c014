import type {
  ActivityRow,
  CoreMeta,
  CoreNode,
} from '../../../shared/constellation/document-types.ts'
import type {
  ConstellationLink,
  ConstellationModel,
} from '../../../shared/constellation/model-types.ts'
import type { EngineSnapshotModel, GitRepoRow } from '../../../shared/operations/model.ts'
import type { OpsIssue, ScheduleItem } from '../../../shared/operations/types.ts'
import type { EngineFrame } from '../core/frame.ts'
import { type Bucket, ORRELIN_BUCKETS } from './buckets.ts'
import { rounded } from './rounded.ts'
import type { Subbucket } from './subbuckets.ts'
import { type SubbucketStats, shareOutWork, shownPath } from './workload.ts'
import { readWorkspaceNodes } from './workspace-nodes.ts'

export type CoreGraph = ConstellationModel<CoreNode, CoreMeta>

const SOON_MS = 3_600_000
const LISTED = 60
const ACTIVITY_ROWS = 14
const SUBBUCKET_R = 108
const MIND_HALF_WIDTH = 150

const ROOT_COLORS: Record<string, string> = { healthy: '#39d98a', attention: '#f5a623' }
const ROOT_FAILED_COLOR = '#ff4d6d'
const BUCKET_FILES = ['agents/registry.json', 'AUTOMATIONS.md']
const ROOT_FILES = [
  ...BUCKET_FILES,
  'orrelin-mind/runtime/kelvo/runs.jsonl',
  'reports/ops/2026-05/AUTO-STRATEGY-2026-05-24-kelvo-aios.md',
]

/** A group with what was counted in it. */
interface Group extends SubbucketStats {
  subbucket: Subbucket
  soon: number
}

/** The Core's operating areas around the Mind, each with what runs in it and how that goes. */
export function buildOrrelinGraphModel(
  frame: EngineFrame,
  subbuckets: readonly Subbucket[],
  model: EngineSnapshotModel,
): CoreGraph {
  const now = model.generatedAtMs || Date.now()
  const health = model.health ?? { score: 'attention', stale: 0 }
  const workspaceFields = readWorkspaceNodes(frame)
  const { stats, clientAutomations, criticalIssues } = shareOutWork(frame, subbuckets, model)
  const groups = [...stats].map(
    ([subbucket, work]): Group => ({ subbucket, ...work, soon: countSoon(work.automations, now) }),
  )
  const groupsOf = (bucket: string) => groups.filter(({ subbucket }) => subbucket.bucket === bucket)
  const binnedIn = (bucket: Bucket) =>
    groupsOf(bucket.key).reduce((sum, { automations }) => sum + automations.length, 0)

  const root: CoreNode = {
    ...common('root', [
      ...counted(health.stale, 'stale freshness signals'),
      ...counted(criticalIssues, 'critical audit issues'),
      ...counted(model.decisions.queued, 'decisions queued'),
    ]),
    label: 'Orrelin Mind',
    type: 'root',
    color: ROOT_COLORS[health.score] ?? ROOT_FAILED_COLOR,
    val: 14,
    x: 0,
    y: 0,
    status: health.score,
    files: ROOT_FILES,
  }
  const areas = ORRELIN_BUCKETS.map((bucket) => {
    const binned = binnedIn(bucket)
    const workflows = bucket.key === 'clients' && binned === 0 ? clientAutomations : binned
    return describeBucket(bucket, groupsOf(bucket.key), workflows, frame.site.operatorName)
  })
  const details = groups.map((group) => {
    const siblings = groupsOf(group.subbucket.bucket)
    return describeGroup(frame, group, siblings.indexOf(group), siblings.length)
  })
  return {
    nodes: [root, ...areas, ...details].map((node) => ({ ...node, ...workspaceFields(node.id) })),
    links: [
      ...areas.map((node) => linkTo(node, 'root', 'bucket')),
      ...details.map((node) => linkTo(node, `bucket:${node.bucket}`, 'subbucket')),
    ],
    meta: {
      generatedAtMs: now,
      health,
      priorities: model.priorities?.operatorItems ?? [],
      systemLayout: ORRELIN_BUCKETS.map(({ key, label, color, x, y }) => ({
        id: key,
        label,
        color,
        x,
        y,
      })),
      legend: ORRELIN_BUCKETS.map((bucket) => ({
        fn: bucket.label,
        agent: 'bucket',
        color: bucket.color,
        count: binnedIn(bucket),
      })),
      activity: newestCommits(model.git.repos),
    },
  }
}

/** Sorted by moment, not as text: commits write their times with different offsets. */
function newestCommits(repos: GitRepoRow[]): ActivityRow[] {
  return repos
    .flatMap(({ repo, recent }) =>
      recent.map(({ when, host, subject }) => ({ when, repo, host, subject })),
    )
    .sort((a, b) => Date.parse(b.when) - Date.parse(a.when))
    .slice(0, ACTIVITY_ROWS)
}

function common(id: string, notifications: string[]) {
  return {
    id,
    phase: phaseOf(id),
    layoutLocked: true,
    notifications,
    notificationCount: notifications.length,
  }
}

function describeBucket(
  bucket: Bucket,
  groups: Group[],
  workflows: number,
  operatorName: string,
): CoreNode {
  const { key, label, color, x, y } = bucket
  const issues = groups.flatMap((group) => group.issues)
  const skills = groups.flatMap((group) => group.skills)
  const soon = groups.reduce((sum, group) => sum + group.soon, 0)
  return {
    ...common(`bucket:${key}`, [
      ...counted(issues.length, 'audit issues'),
      ...counted(soon, 'jobs firing within 1h'),
      `${workflows} workflows`,
      `${skills.length} active skills`,
    ]),
    label,
    type: 'bucket',
    bucket: key,
    color,
    val: 8.5 + 0.55 * Math.sqrt(Math.max(workflows, 1)),
    x,
    y,
    groups: [...bucket.groups, 'all'],
    status: statusOf(issues, soon > 0),
    soon,
    pulsing: workflows > 0,
    primitive: 'First Ring Bucket',
    owner: operatorName,
    runtime: 'Orrelin route',
    nextAction: 'Click sub-buckets to inspect workflows, active skills, files, and audit issues.',
    files: BUCKET_FILES,
  }
}

function describeGroup(frame: EngineFrame, group: Group, position: number, siblings: number) {
  const { subbucket, automations, issues, skills, files, soon } = group
  const bucket = bucketOf(subbucket)
  const node: CoreNode = {
    ...common(`sub:${subbucket.id}`, [
      ...counted(issues.length, 'audit issues'),
      ...counted(soon, 'fires within 1h'),
      `${automations.length} workflows`,
      ...counted(skills.length, 'skills'),
    ]),
    label: subbucket.label,
    type: 'subbucket',
    bucket: bucket.key,
    color: bucket.color,
    val: 4.8 + 0.38 * Math.sqrt(Math.max(automations.length + skills.length, 1)),
    ...placeOf(bucket, position, siblings),
    groups: [...bucket.groups, 'all'],
    status: statusOf(issues, false),
    soon,
    pulsing: automations.length > 0,
    primitive: 'Sub-bucket',
    owner: bucket.label,
    runtime: 'workflow / skill group',
    nextAction:
      'Use the inspector or Skills Index to open source, prompts, logs, and active skills.',
    automations: automations.slice(0, LISTED).map(({ name, schedule }) => ({ name, schedule })),
    skills: skills
      .slice(0, LISTED)
      .map(({ name, runtimeOwner, status }) => ({ name, runtimeOwner, status })),
    files: [...files].slice(0, LISTED).map((path) => shownPath(frame, path)),
  }
  return node
}

function bucketOf({ id, bucket }: Subbucket): Bucket {
  const found = ORRELIN_BUCKETS.find(({ key }) => key === bucket)
  if (found) return found
  throw new Error(
    `The Core's constellation-config.json puts the group "${id}" into "${bucket}", which isn't there`,
  )
}

/** The Mind's groups stand on a line before it, all others around their bucket. */
function placeOf(bucket: Bucket, position: number, siblings: number) {
  if (bucket.key === 'mind') {
    const along = siblings > 1 ? (2 * position) / (siblings - 1) - 1 : 0
    return { x: rounded(MIND_HALF_WIDTH * along, 2), y: -150 }
  }
  const angle = -Math.PI / 2 + (2 * Math.PI * position) / siblings
  return {
    x: rounded(bucket.x + SUBBUCKET_R * Math.cos(angle), 2),
    y: rounded(bucket.y + SUBBUCKET_R * Math.sin(angle), 2),
  }
}

function linkTo(
  node: CoreNode,
  source: string,
  kind: ConstellationLink['kind'],
): ConstellationLink {
  return {
    source,
    target: node.id,
    kind,
    active: node.status === 'failed',
    standby: node.status === 'attention' || node.pulsing === true,
  }
}

function statusOf(issues: OpsIssue[], isBusy: boolean): 'failed' | 'attention' | 'healthy' {
  if (issues.some(({ severity }) => severity === 'critical')) return 'failed'
  return issues.length > 0 || isBusy ? 'attention' : 'healthy'
}

function countSoon(automations: ScheduleItem[], now: number): number {
  return automations.filter(({ nextFireMs }) => nextFireMs && nextFireMs - now < SOON_MS).length
}

/** A notification that names a count. None for zero. */
function counted(count: number, what: string): string[] {
  return count > 0 ? [`${count} ${what}`] : []
}

/** Where a node's animation begins: always the same for an id, and unlike its neighbours'. */
function phaseOf(id: string): number {
  let hue = 0
  for (const character of `${id}:phase`) hue = (hue * 31 + character.charCodeAt(0)) % 360
  return rounded((hue / 360) * 6.283, 3)
}
