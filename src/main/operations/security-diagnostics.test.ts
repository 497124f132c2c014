import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { createAllowlist } from './allowlist.ts'
import { diagnoseSecurity, type SecurityFolders } from './security-diagnostics.ts'
import { type PostureSources, readSecurityPosture } from './security-posture.ts'

let root: string
let folders: SecurityFolders & { COMMAND_LOG: string }

beforeEach(() => {
  root = temporaryFolder()
  folders = {
    CORE_ROOT: join(root, 'core'),
    CREDS_DIR: join(root, 'creds'),
    USER_DATA: join(root, 'data'),
    APP_ROOT: join(root, 'app'),
    APP_ID: 'app.example',
    IS_STAGING: false,
    COMMAND_LOG: join(root, 'log.jsonl'),
  }
})

function write(path: string, content = 'x'): void {
  writeFiles(root, { [path]: content })
}

function posture(updates: Partial<ReturnType<PostureSources['updateStatus']>> = {}) {
  const settings = { autoCheck: true, autoDownload: false, installOnQuit: false, notify: true }
  return readSecurityPosture({
    startup: folders,
    allowlist: createAllowlist(folders),
    updateStatus: () => ({ supported: true, configured: true, settings, ...updates }),
    allowedRoots: () => [],
  })
}

test('tells where each credential lies', () => {
  write('core/credentials.json')
  write('creds/google-tasks-token.json.enc')
  write('creds/google-calendar-token.json')
  const { credentialSources, dangerStates } = diagnoseSecurity(folders, posture())
  expect(credentialSources.map(({ source, risk, path }) => [source, risk, path])).toEqual([
    ['core-fallback', 'warn', join(root, 'core/credentials.json')],
    ['external-creds', 'ok', join(root, 'creds/google-tasks-token.json')],
    ['external-creds', 'ok', join(root, 'creds/google-calendar-token.json')],
    ['missing', 'missing', join(root, 'creds/orrelin-supabase.json')],
  ])
  expect(dangerStates.map(({ severity, label }) => [severity, label])).toEqual([
    ['warning', 'Google OAuth client is using Core fallback path'],
    ['info', 'Orrelin Supabase Postgres missing'],
    ['warning', 'PHI index guard not readable'],
  ])
})

test('ranks the findings of the daily sweep, whichever file holds them', () => {
  const sweepStates = () => diagnoseSecurity(folders, posture()).dangerStates.slice(5)
  const sweep = 'core/orrelin-mind/runtime/security'
  write(`${sweep}/daily-audit-status.json`, '{"topRisks":[{"check":"Ports"}]}')
  write(`${sweep}/daily-audit-findings.json`, '{"findings":')
  expect(sweepStates()).toEqual([{ severity: 'info', label: 'Ports', detail: '' }])

  const findings = [
    { severity: 'low', title: 'Low' },
    null,
    { severity: 'Critical', title: 'Worst', evidence: 'Seen', remediation: 'Fix it' },
    { severity: 'HIGH' },
  ]
  write(`${sweep}/daily-audit-findings.json`, JSON.stringify({ findings }))
  expect(sweepStates()).toEqual([
    { severity: 'critical', label: 'Worst', detail: 'Seen — Fix it' },
    { severity: 'warning', label: 'Security finding', detail: '' },
    { severity: 'info', label: 'Low', detail: '' },
  ])
})

test('states the update policy', () => {
  const settings = { autoCheck: true, autoDownload: true, installOnQuit: false, notify: true }
  const policyOf = (...updates: Parameters<typeof posture>) => {
    const { updatePolicy, autoUpdater } = posture(...updates)
    return [updatePolicy, autoUpdater]
  }
  expect(policyOf()).toEqual(['auto-check-notify', true])
  expect(policyOf({ settings })).toEqual(['auto-check-auto-download', true])
  expect(policyOf({ settings: { ...settings, autoCheck: false } })).toEqual([
    'manual-check-download-install',
    true,
  ])
  expect(policyOf({ configured: false })).toEqual(['disabled', false])
})
