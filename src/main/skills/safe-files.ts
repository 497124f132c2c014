import { createHash } from 'node:crypto'
import { lstatSync, readdirSync, type Stats } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { SkillCatalogItem } from '../../shared/skills/catalog.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'

const SKILL_TEXT_EXTS = new Set(['.md', '.txt', '.json', '.yaml', '.yml'])
const SKILL_COPY_MAX_BYTES = 1024 * 1024
const DEEPEST = 4
const LEFT_OUT = new Set(['.git', 'node_modules', '__pycache__'])

const { compare } = new Intl.Collator('en')

/** Sorts alike on every machine, whatever its language: the digests of skills depend on the order. */
export function compareLabels(a: string, b: string): number {
  return compare(a, b) || compareText(a, b)
}

export interface SkillSourceFile {
  /** Relative to the skill's folder; the name of a skill that is a single file. */
  rel: string
  buf: Buffer
}

/**
 * All that is ever copied or hashed of a skill, whoever wrote it: short texts, no links, no
 * programs. Read one at a time.
 */
export function* safeSkillFiles(source: string): Generator<SkillSourceFile> {
  const status = lstatSync(source)
  const rel = status.isDirectory() ? '' : basename(source)
  const files = findFiles({ path: source, rel, depth: 0, status })
  for (const { path, rel } of files.sort((a, b) => compareLabels(a.rel, b.rel))) {
    const buf = readRegularFileSync(path)
    if (!buf.includes(0)) yield { rel, buf }
  }
}

interface Place {
  path: string
  rel: string
  depth: number
  status: Stats
}

function findFiles({ path, rel, depth, status }: Place): { path: string; rel: string }[] {
  if (status.isDirectory()) {
    if (LEFT_OUT.has(basename(path)) || depth === DEEPEST) return []
    return readdirSync(path)
      .filter((name) => !name.startsWith('.') || name === '.codex')
      .flatMap((name) =>
        findFiles({
          path: join(path, name),
          rel: rel ? `${rel}/${name}` : name,
          depth: depth + 1,
          status: lstatSync(join(path, name)),
        }),
      )
  }
  const isSafe =
    status.isFile() &&
    status.size <= SKILL_COPY_MAX_BYTES &&
    SKILL_TEXT_EXTS.has(extname(path).toLowerCase())
  return isSafe ? [{ path, rel }] : []
}

/** The digest of a skill's files, which tells whether an installed skill is up to date. */
export function skillSourceDigest(source: string): string {
  const hash = createHash('sha256')
  for (const { rel, buf } of safeSkillFiles(source)) {
    hash.update(rel).update('\0').update(buf).update('\0')
  }
  return hash.digest('hex')
}

/** The files to install. An installed skill is always a folder, so a single file becomes `SKILL.md`. */
export function skillFiles({
  sourcePath,
  sourceSkillMd,
  sourceRel,
}: Pick<SkillCatalogItem, 'sourcePath' | 'sourceSkillMd' | 'sourceRel'>): SkillSourceFile[] {
  const files = [...safeSkillFiles(sourcePath)].map((file) =>
    sourcePath === sourceSkillMd ? { ...file, rel: 'SKILL.md' } : file,
  )
  if (files.some(({ rel }) => rel === 'SKILL.md')) return files
  throw new Error(
    `${sourceRel} can't be installed: its instructions must be a text file of at most 1 MB, not a link`,
  )
}
