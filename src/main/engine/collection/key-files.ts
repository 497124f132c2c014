import { dirname, join } from 'node:path'
import type { FreshnessRow } from '../../../shared/operations/types.ts'
import { textList } from '../../../shared/values.ts'
import { makeCoreFolder } from '../../application/core/resolve-core.ts'
import { readJson, writeJson } from '../../application/storage/files.ts'

/**
 * The labels of the key files that this Core has had. Of those that not every Core gets, only these can
 * be missing from it.
 */
export function knownKeyFiles(coreRoot: string): string[] {
  return textList(readJson(recordFile(coreRoot)))
}

export function rememberKeyFiles(coreRoot: string, rows: readonly FreshnessRow[]): void {
  const known = knownKeyFiles(coreRoot)
  const found = rows
    .filter(({ exists }) => exists)
    .map(({ label }) => label.replace(/ [\d-]+$/, ''))
  const all = new Set([...known, ...found])
  if (all.size === known.length) return
  try {
    const file = recordFile(coreRoot)
    makeCoreFolder(coreRoot, dirname(file))
    writeJson(file, [...all])
  } catch {
    // The Core can't be written to. If it loses a file that not every Core gets, nobody is told.
  }
}

function recordFile(coreRoot: string): string {
  return join(coreRoot, 'orrelin-mind', 'runtime', 'kelvo', 'known-key-files.json')
}
