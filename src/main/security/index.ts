/*
 * Answers the channel for a Core's security posture, gathered from its files anew at each call.
 * `readPosture` needs the canon and throws without it; `envelope` turns that into a failed answer.
 * The registry, the surfaces and the daily audit are then read independently of each other, and
 * the app's own diagnostics are added last.
 */
import { join } from 'node:path'
import type { securityChannels } from '../../shared/channels/security.ts'
import type { SecurityDiagnostics } from '../../shared/operations/types.ts'
import { readFrontMatter } from '../../shared/security/front-matter.ts'
import type { SecurityPosture } from '../../shared/security/types.ts'
import { textOrList } from '../../shared/values.ts'
import { requireCoreUnlessThere } from '../application/core/resolve-core.ts'
import { envelope, type HandlersOf } from '../application/handlers.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { readJsonRecord } from '../application/storage/files.ts'
import { withPlainFailure } from '../application/storage/plain-failure.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { readDailyAudit } from './daily-audit.ts'
import { readHardRules } from './hard-rules.ts'
import { findSurfaces } from './surfaces.ts'

const CANON = 'orrelin-mind/canon/global/security.md'
/**
 * Stands in a failed answer and also where the canon's front matter names no owner.
 */
const DEFAULT_OWNER = 'ithra'

export function securityHandlers(
  { CORE_ROOT }: Pick<StartUp, 'CORE_ROOT'>,
  securityDiagnostics: () => SecurityDiagnostics,
): HandlersOf<typeof securityChannels> {
  return {
    'kelvo:getSecurity': () =>
      envelope(() => readPosture(CORE_ROOT, securityDiagnostics), {
        owner: DEFAULT_OWNER,
        hardRules: [],
        humanGates: [],
        surfaces: [],
      }),
  }
}

/** Fails without the canon. Whatever else is missing or broken is empty or absent. */
function readPosture(
  coreRoot: string,
  securityDiagnostics: () => SecurityDiagnostics,
): SecurityPosture {
  const file = join(coreRoot, CANON)
  // Has to come before the read: it tells a Core that is away from one that is there but lacks the
  // canon, and the two give different errors.
  requireCoreUnlessThere(file, coreRoot)
  const canon = withPlainFailure(CANON, () => readRegularFileSync(file).toString('utf8'))
  const { owner, status, last_reviewed, freshness } = readFrontMatter(canon)
  // Null when it can't be read; the gates are then an empty list.
  const registry = readJsonRecord(join(coreRoot, 'agents', 'registry.json'))
  const runtime = join(coreRoot, 'orrelin-mind', 'runtime', 'security')
  // The diagnostics are spread last, so a field of theirs would replace one of the same name
  // above.
  return {
    ok: true,
    owner: owner ?? DEFAULT_OWNER,
    status: status ?? 'canon',
    lastReviewed: last_reviewed ?? null,
    freshness: freshness ?? null,
    hardRules: readHardRules(canon),
    humanGates: textOrList(registry?.humanGates),
    surfaces: findSurfaces(coreRoot, CANON),
    dailyAudit: readDailyAudit(join(runtime, 'daily-audit-status.json')),
    ...securityDiagnostics(),
  }
}
