import { basename, join } from 'node:path'
import type { FreshnessRow } from '../../../shared/operations/types.ts'
import { records } from '../../../shared/values.ts'
import { readFolder } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { ageInHours } from '../core/reading.ts'
import { outreachPlaces, PRIORITIES_PLACES } from './documents.ts'
import { knownKeyFiles } from './key-files.ts'

interface FreshnessTarget {
  label: string
  rels: string[]
  /** Infinite for a file that may be of any age. */
  staleAfterH: number
}

/** Files that only some Cores get. One that a Core never had doesn't count as missing from it. */
const GENERAL_TARGETS: FreshnessTarget[] = [
  { label: 'daily_priorities', rels: PRIORITIES_PLACES, staleAfterH: 28 },
  { label: 'executive_context', rels: ['strategy/executive_context.md'], staleAfterH: 30 },
  {
    label: 'smartlead-sync',
    rels: outreachPlaces('smartlead-summary.json'),
    staleAfterH: 30,
  },
]

export function buildFreshness(frame: EngineFrame, now: Date): FreshnessRow[] {
  const site = siteTargets(frame.site.extraFreshnessTargets)
  const replaced = new Set(site.map((target) => target.label))
  const general = GENERAL_TARGETS.filter((target) => !replaced.has(target.label))
  const known = knownKeyFiles(frame.coreRoot)
  const rowOf = (target: FreshnessTarget) => targetRow(frame, target, now)
  return [
    ...general.map(rowOf).filter(({ exists, label }) => exists || known.includes(label)),
    ...site.map(rowOf),
    ...decisionRows(frame, now, known),
  ]
}

function siteTargets(entries: unknown[]): FreshnessTarget[] {
  return records(entries).flatMap(({ label, rels, staleAfterH }) => {
    if (typeof label !== 'string' || !label || !Array.isArray(rels)) return []
    return {
      label,
      rels: rels.filter((rel) => typeof rel === 'string'),
      staleAfterH: typeof staleAfterH === 'number' ? staleAfterH : Number.POSITIVE_INFINITY,
    }
  })
}

function targetRow(frame: EngineFrame, target: FreshnessTarget, now: Date): FreshnessRow {
  const [first, ...others] = target.rels
  const ageH =
    first === undefined ? null : ageInHours(frame.locate(first, ...others), now.getTime())
  return {
    label: target.label,
    exists: ageH !== null,
    ageH,
    stale: ageH === null || ageH > target.staleAfterH,
  }
}

const DECISIONS_FOLDERS = [
  'orrelin-mind/archive/reports',
  'orrelin-mind/archive/reports/boardroom',
  'reports',
] as const
const DECISIONS = 'executive-decisions-'
const DECISIONS_LABEL = 'exec-decisions'

/** Each day's decisions are posted by half past eight, in a Core that posts them at all. */
function decisionRows(frame: EngineFrame, now: Date, known: string[]): FreshnessRow[] {
  const posted = DECISIONS_FOLDERS.flatMap((folder) =>
    readFolder(join(frame.coreRoot, folder))
      .filter(({ name }) => name.startsWith(DECISIONS))
      .map(({ name }) => join(frame.coreRoot, folder, name)),
  )
  if (posted.length === 0 && !known.includes(DECISIONS_LABEL)) return []
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  const monthAndDay = `${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`
  const name = `${DECISIONS}${now.getFullYear()}-${monthAndDay}.md`
  const file = posted.find((path) => basename(path) === name)
  const ageH = file === undefined ? null : ageInHours(file, now.getTime())
  const exists = ageH !== null
  const due = now.getHours() * 60 + now.getMinutes() >= 8 * 60 + 30
  const note = exists ? 'posted' : due ? 'missing today' : 'expected 08:30'
  return [{ label: `${DECISIONS_LABEL} ${monthAndDay}`, exists, ageH, stale: !exists && due, note }]
}
