import type { MappedRoot } from '../../shared/files/types.ts'
import type {
  RendererHardening,
  SecuritySnapshot,
  UpdatePolicy,
} from '../../shared/operations/types.ts'
import type { UpdateStatus } from '../../shared/updates/types.ts'
import { commandLogTail } from '../application/command-log.ts'
import type { StartUp } from '../application/lifetime/startup.ts'
import { FILE_ROOTS } from '../files/listing.ts'
import { transcriptFolder } from '../terminals/transcripts.ts'
import { type AllowlistEntry, commandText, obstacleTo } from './allowlist.ts'

const ROWS_SHOWN = 20

const TERMINAL_POLICY =
  'Interactive PTY sessions require an explicit Start Session action, then log lifecycle, cwd, shell, and exit status. Interactive output is captured to a secret-scrubbed transcript on session end (orrelin-mind/runtime/sessions/) so agent conversations persist locally without committing raw terminal logs; credentials, tokens, and keys are redacted before write. Disable with KELVO_NO_CAPTURE.'

/** A statement of how every window is opened, kept in step with the desktop host. */
const RENDERER_HARDENING: Readonly<RendererHardening> = {
  nodeIntegration: false,
  contextIsolation: true,
  sandbox: true,
  webSecurity: true,
  externalNavigationBlocked: true,
  contentSecurityPolicy: true,
}

export interface PostureSources {
  startup: Pick<StartUp, 'CORE_ROOT' | 'COMMAND_LOG' | 'CREDS_DIR'>
  allowlist: readonly AllowlistEntry[]
  updateStatus(): Pick<UpdateStatus, 'supported' | 'configured' | 'settings'>
  allowedRoots(): MappedRoot[]
}

export function readSecurityPosture(sources: PostureSources): SecuritySnapshot {
  const { CORE_ROOT, COMMAND_LOG, CREDS_DIR } = sources.startup
  const updates = sources.updateStatus()
  return {
    localFirst: true,
    telemetry: false,
    hiddenNetworkCalls: false,
    autoUpdater: updates.supported && updates.configured,
    updatePolicy: updatePolicy(updates),
    updateFeedConfigured: updates.configured,
    renderer: RENDERER_HARDENING,
    approvedRoots: sources.allowedRoots(),
    fileRoots: [...FILE_ROOTS],
    commandAllowlist: sources.allowlist.map((entry) => ({
      id: entry.id,
      label: entry.label,
      cwd: entry.cwd,
      command: commandText(entry),
      obstacle: obstacleTo(entry),
    })),
    commandLog: COMMAND_LOG,
    commandLogRows: commandLogTail(COMMAND_LOG, ROWS_SHOWN),
    sessionLogDir: transcriptFolder(CORE_ROOT),
    terminalPolicy: TERMINAL_POLICY,
    credentialsFolder: CREDS_DIR,
  }
}

function updatePolicy({
  configured,
  settings,
}: Pick<UpdateStatus, 'configured' | 'settings'>): UpdatePolicy {
  if (!configured) return 'disabled'
  if (!settings.autoCheck) return 'manual-check-download-install'
  return settings.autoDownload ? 'auto-check-auto-download' : 'auto-check-notify'
}
