import { dirname, join } from 'node:path'
import type { FreshnessRow } from '../../../shared/operations/types.ts'
import { textList } from '../../../shared/values.ts'
import { makeCoreFolder } from '../../application/core/resolve-core.ts'
import { readJson, writeJson } from '../../application/storage/files.ts'

/**
 * Which of the files that not every Core is fed with this one once had. Only those can be missing
 * from it.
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
    // A Core that can't be written to is told of the files that it has.
  }
}

function recordFile(coreRoot: string): string {
  return join(coreRoot, 'orrelin-mind', 'runtime', 'kelvo', 'known-key-files.json')
}
