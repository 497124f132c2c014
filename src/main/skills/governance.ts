/*
 * Reads the registry and the overrides from `.orrelin`, finds the skill folders under `agents`,
 * and makes one row for each. Registered names that no folder has get rows of their own, and all
 * rows are then sorted and counted. Folders and registry rows meet by the skill's name alone, so
 * skills of the same name under two owners share one row of the registry.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type {
  SkillDriftState,
  SkillGovernanceCounts,
  SkillGovernanceReport,
  SkillGovernanceRow,
} from '../../shared/skills/governance.ts'
import { isRecord, text } from '../../shared/values.ts'
import { readFolder, readJsonRecord, readText } from '../application/storage/files.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import { governanceShaOfDir } from './folder-digest.ts'
import { parseForgeStamp } from './forge-stamp.ts'
import { agentSkillsRel } from './places.ts'
import { compareLabels } from './safe-files.ts'

type Row = Record<string, unknown>

/** What the Core's own scripts expect of its skills. */
interface Expectations {
  /** By the skill's name. Null without a registry. */
  registered: Map<string, Row> | null
  /**
   * Names whose override asks for a manual review.
   */
  held: Set<string>
}

/** Compares every skill folder of the Core with what the Core's registry says. Changes nothing. */
export function computeSkillGovernance(
  coreRoot: string,
): Extract<SkillGovernanceReport, { ok: true }> {
  const settings = join(coreRoot, '.orrelin')
  const registry = readJsonRecord(join(settings, 'skills-registry.json'))
  const overrides = readJsonRecord(join(settings, 'skills-scrub-overrides.json'))
  // Only a list of skills makes a registry. Without one each drift is `unknown` and no skill is
  // missing, whereas an empty list makes every folder `unregistered`.
  const expected: Expectations = {
    registered: Array.isArray(registry?.skills) ? byName(registry.skills) : null,
    held: heldSkills(overrides ?? {}),
  }
  const present = findSkillFolders(coreRoot).map((place) => presentRow(coreRoot, place, expected))
  // A name counts as present under whichever owner it was found, even if the registry names
  // another.
  const names = new Set(present.map(({ name }) => name))
  const missing = [...(expected.registered ?? [])]
    .filter(([name]) => !names.has(name))
    .map(([name, row]) => missingRow(coreRoot, name, row, expected))
  const skills = [...present, ...missing].sort(
    (a, b) => compareLabels(a.owner, b.owner) || compareLabels(a.name, b.name),
  )
  return {
    ok: true,
    coreRoot,
    registryPresent: expected.registered !== null,
    registryGenerated: (expected.registered && text(registry?.generated)) || null,
    overridesPresent: overrides !== null,
    counts: countSkills(skills),
    skills,
  }
}

/** A row without a name says nothing about any folder. */
function byName(rows: unknown[]): Map<string, Row> {
  // Of two rows with the same name the later one counts.
  return new Map(
    rows
      .filter(isRecord)
      .map((row): [string, Row] => [text(row.name), row])
      .filter(([name]) => name !== ''),
  )
}

/**
 * `_meta` is taken out first, or its own `manualReview` would hold a skill of that name. Only a
 * literal `true` holds: the text `no` doesn't.
 */
function heldSkills({ _meta, ...skills }: Row): Set<string> {
  const held = Object.entries(skills).filter(
    ([, override]) => isRecord(override) && override.manualReview === true,
  )
  return new Set(held.map(([name]) => name))
}

interface SkillFolder {
  owner: string
  name: string
}

/**
 * A folder without a `SKILL.md` isn't a skill, and neither is a lone document such as
 * `skills/single.md`.
 */
function findSkillFolders(coreRoot: string): SkillFolder[] {
  return visibleFolders(join(coreRoot, 'agents')).flatMap((owner) =>
    visibleFolders(join(coreRoot, agentSkillsRel(owner)))
      .filter((name) => existsSync(join(coreRoot, agentSkillsRel(owner), name, 'SKILL.md')))
      .map((name) => ({ owner, name })),
  )
}

function visibleFolders(folder: string): string[] {
  return readFolder(folder)
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => name)
}

function presentRow(
  coreRoot: string,
  { owner, name }: SkillFolder,
  { registered, held }: Expectations,
): SkillGovernanceRow {
  const canonicalRel = `${agentSkillsRel(owner)}/${name}`
  const folder = join(coreRoot, canonicalRel)
  const row = registered?.get(name)
  // Null when a file can't be read. With a registry the skill then shows as drifted or
  // unregistered, never as clean.
  const shaCurrent = governanceShaOfDir(folder)
  const facts = registeredFacts(row)
  // Without a `shipPath` the copy is looked for at the same relative path under `.orrelin`, as in
  // `.orrelin/agents/truvo/skills/held`.
  const shipCopyPresent = isInCore(coreRoot, facts.shipPath ?? `.orrelin/${canonicalRel}`)
  // `driftOf` gets undefined when there is no row, and null when the row has no digest. Passing
  // `facts.shaExpected` alone would blur the two, since it is null in both cases.
  return {
    name,
    owner,
    canonicalRel,
    canonicalPresent: true,
    forge: parseForgeStamp(readText(join(folder, 'SKILL.md')) ?? ''),
    shaCurrent,
    drift: registered ? driftOf(row && facts.shaExpected, shaCurrent) : 'unknown',
    held: held.has(name),
    heldShipCopyStale: held.has(name) && shipCopyPresent,
    shipCopyPresent,
    ...facts,
  }
}

/** The row of a skill that is registered, but whose folder is gone. */
function missingRow(
  coreRoot: string,
  name: string,
  row: Row,
  { held }: Expectations,
): SkillGovernanceRow {
  const facts = registeredFacts(row)
  return {
    name,
    owner: text(row.owner) || '?',
    canonicalRel: text(row.canonical),
    canonicalPresent: false,
    forge: { kind: 'unknown', stamp: null, refreshed: null },
    shaCurrent: null,
    drift: 'missing-canonical',
    held: held.has(name),
    heldShipCopyStale: false,
    shipCopyPresent: facts.shipPath !== null && isInCore(coreRoot, facts.shipPath),
    ...facts,
  }
}

/**
 * Without a row every fact is null. An empty digest or path becomes null too, so callers have one
 * case to test for.
 */
function registeredFacts(row: Row | undefined) {
  return {
    shaExpected: text(row?.sha) || null,
    clientClass: row?.clientClass ?? null,
    shipWave: row?.shipWave ?? null,
    shipPath: text(row?.shipPath) || null,
  }
}

/** No expected digest at all means that the registry doesn't know the skill. */
function driftOf(expected: string | null | undefined, current: string | null): SkillDriftState {
  if (expected === undefined) return 'unregistered'
  // The check for null comes first because an unreadable folder has a null digest too: two nulls
  // would otherwise pass as clean.
  return expected !== null && expected === current ? 'clean' : 'drifted'
}

/**
 * `join` resolves the dots, so a registered `../outside` ends beside the Core and answers false
 * before the disk is asked.
 */
function isInCore(coreRoot: string, path: string): boolean {
  const target = join(coreRoot, path)
  return isInside(target, coreRoot) && existsSync(target)
}

/**
 * Each row has one drift, but `unknown` ones count only in the total. `held` cuts across the
 * states: the five rows 1 + 2 + 1 + 1 may include a held one. An empty list gives all zeros.
 */
export function countSkills(skills: readonly SkillGovernanceRow[]): SkillGovernanceCounts {
  const count = (drift: SkillDriftState) => skills.filter((skill) => skill.drift === drift).length
  return {
    total: skills.length,
    clean: count('clean'),
    drifted: count('drifted'),
    unregistered: count('unregistered'),
    missingCanonical: count('missing-canonical'),
    held: skills.filter(({ held }) => held).length,
  }
}
