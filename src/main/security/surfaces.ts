/*
 * Tells which of four security files exist, each under a label a page can show. Three are looked
 * up on disk, and the canon is taken as present because the caller has read it already.
 */
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { SecuritySurface } from '../../shared/security/types.ts'
import { readFolder, safeStat } from '../application/storage/files.ts'

const SETTINGS = 'WORKSPACE-SECURITY-SETTINGS.md'
const SWEEP = 'scripts/security-audit-daily.sh'

/** Which of the Core's security files are there. `canon` is one that was just read. */
export function findSurfaces(coreRoot: string, canon: string): SecuritySurface[] {
  const audit = latestAudit(join(coreRoot, 'security', 'proposals'))
  return [
    // Older setups keep the Core inside a larger workspace.
    { label: SETTINGS, present: existsSync(join(dirname(coreRoot), SETTINGS)) },
    { label: `Daily security sweep (${SWEEP})`, present: existsSync(join(coreRoot, SWEEP)) },
    { label: `Security canon (${canon})`, present: true },
    { label: `Latest deep audit: ${audit ?? 'none found'}`, present: audit !== null },
  ]
}

function latestAudit(folder: string): string | null {
  // A file whose time can't be read counts as changed in 1970 and so sorts behind the others
  // instead of failing the search.
  const audits = readFolder(folder)
    .filter(({ name }) => name.startsWith('AUDIT-') && name.endsWith('.md'))
    .map(({ name }) => ({ name, changed: safeStat(join(folder, name))?.mtime ?? new Date(0) }))
    .sort((a, b) => b.changed.getTime() - a.changed.getTime())
  const [latest] = audits
  // The day is in UTC, so it can differ from the local date.
  return latest ? `${latest.name} (${latest.changed.toISOString().slice(0, 10)})` : null
}
