import { existsSync } from 'node:fs'
import { join, sep } from 'node:path'
import type {
  CredentialLocation,
  CredentialSourceReport,
  DangerState,
  SecurityDiagnostics,
  SecuritySnapshot,
} from '../../shared/operations/types.ts'
import { isRecord, record, text } from '../../shared/values.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { readJson, readText } from '../application/storage/files.ts'
import { credExists } from '../workspaces/credentials.ts'

export type SecurityFolders = Pick<
  StartUp,
  'CORE_ROOT' | 'CREDS_DIR' | 'USER_DATA' | 'APP_ROOT' | 'APP_ID' | 'IS_STAGING'
>

const CREDENTIALS: readonly [label: string, first: string, ...others: string[]][] = [
  ['Google OAuth client', 'credentials.json'],
  ['Google Tasks token', 'google-tasks-token.json'],
  ['Google Calendar token', 'dovan-google-calendar-token.json', 'google-calendar-token.json'],
  ['Orrelin Supabase Postgres', 'orrelin-supabase.json'],
]

/** What could go wrong, read from files alone: no network, no change. */
export function diagnoseSecurity(
  folders: SecurityFolders,
  posture: SecuritySnapshot,
): SecurityDiagnostics {
  const { CORE_ROOT, APP_ROOT } = folders
  const credentialSources = CREDENTIALS.map(([label, ...names]) =>
    credentialSource(folders, label, names),
  )
  const phiIndexGuard = readIndexGuard(join(CORE_ROOT, 'orrelin-mind', 'engine', 'store.js'))
  return {
    dangerStates: [
      ...credentialSources.flatMap(credentialDanger),
      ...(posture.updateFeedConfigured ? [] : [UPDATE_FEED_MISSING]),
      ...(phiIndexGuard.present
        ? []
        : [
            {
              severity: 'warning' as const,
              label: 'PHI index guard not readable',
              detail: phiIndexGuard.file,
            },
          ]),
      ...sweepFindings(join(CORE_ROOT, 'orrelin-mind', 'runtime', 'security')),
    ],
    credentialSources,
    phiIndexGuard,
    releaseIntegrity: {
      autoUpdater: posture.autoUpdater,
      updateFeedConfigured: posture.updateFeedConfigured,
      updatePolicy: posture.updatePolicy,
      channel: folders.IS_STAGING ? 'staging' : 'production',
      appId: folders.APP_ID,
      packageSafetyScript: hasScript(APP_ROOT, 'audit-package-safety'),
      macSigningPreflight: hasScript(APP_ROOT, 'preflight-mac-signing'),
    },
    audit: {
      commandLog: posture.commandLog,
      commandLogRows: posture.commandLogRows.length,
      sessionsDir: posture.sessionLogDir,
      sessionsPresent: existsSync(posture.sessionLogDir),
      allowlistedCommands: posture.commandAllowlist.length,
    },
    agentPermissions: {
      approvedRoots: posture.approvedRoots,
      commandAllowlist: posture.commandAllowlist,
      terminalPolicy: posture.terminalPolicy,
    },
  }
}

const UPDATE_FEED_MISSING: DangerState = {
  severity: 'warning',
  label: 'Update feed not configured',
  detail: 'Set ORRELIN_OS_UPDATE_URL before signed public releases.',
}

function credentialSource(
  folders: SecurityFolders,
  label: string,
  names: [string, ...string[]],
): CredentialSourceReport {
  const candidates = names.flatMap((name) => [
    join(folders.CREDS_DIR, name),
    join(folders.CORE_ROOT, name),
  ])
  const found = candidates.find(credExists)
  const source = classifyCredentialPath(folders, found)
  const risk = source === 'core-fallback' ? 'warn' : source === 'missing' ? 'missing' : 'ok'
  return { label, present: found !== undefined, source, path: found ?? candidates[0]!, risk }
}

function classifyCredentialPath(
  folders: SecurityFolders,
  path: string | undefined,
): CredentialLocation {
  if (!path) return 'missing'
  if (path.startsWith(folders.CREDS_DIR + sep)) return 'external-creds'
  if (path.startsWith(folders.CORE_ROOT + sep)) return 'core-fallback'
  return path.startsWith(folders.USER_DATA + sep) ? 'app-user-data' : 'other'
}

function credentialDanger({ label, path, risk }: CredentialSourceReport): DangerState[] {
  if (risk === 'warn') {
    return [{ severity: 'warning', label: `${label} is using Core fallback path`, detail: path }]
  }
  return risk === 'missing' ? [{ severity: 'info', label: `${label} missing`, detail: path }] : []
}

/** Looks at the guard that keeps patients' health information (PHI) out of the Core's index. */
function readIndexGuard(file: string): SecurityDiagnostics['phiIndexGuard'] {
  const content = readText(file) ?? ''
  return {
    file,
    present: content !== '',
    checksPatientFields: /SSN|MRN|patient/i.test(content),
    policy: 'No PHI into Orrelin Mind index; PHI-like docs should be skipped and logged by Core.',
  }
}

const SEVERITY_RANK = ['critical', 'high', 'moderate', 'low']

/** The findings of the Core's daily security sweep, the worst first. */
function sweepFindings(folder: string): DangerState[] {
  const { findings } = record(readJson(join(folder, 'daily-audit-findings.json')))
  const { topRisks } = record(readJson(join(folder, 'daily-audit-status.json')))
  const rows = [findings, topRisks].find(Array.isArray) ?? []
  const rank = (severity: string) => {
    const index = SEVERITY_RANK.indexOf(severity)
    return index < 0 ? SEVERITY_RANK.length : index
  }
  return rows
    .filter(isRecord)
    .map((finding) => ({ finding, severity: text(finding.severity).toLowerCase() }))
    .sort((a, b) => rank(a.severity) - rank(b.severity))
    .map(({ finding, severity }) => ({
      severity: severity === 'critical' ? 'critical' : severity === 'high' ? 'warning' : 'info',
      label: text(finding.title) || text(finding.check) || 'Security finding',
      detail: [finding.evidence, finding.remediation].map(text).filter(Boolean).join(' — '),
    }))
}

function hasScript(appRoot: string, name: string): boolean {
  return ['', '.mjs', '.js', '.ts', '.sh'].some((ending) =>
    existsSync(join(appRoot, 'scripts', `${name}${ending}`)),
  )
}
