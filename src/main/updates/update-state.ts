import type { UpdateSettings, UpdateStatus } from '../../shared/updates/types.ts'
import { errorMessage } from '../../shared/values.ts'
import type { ReleaseInformation } from './update-client.ts'

export const TRANSLOCATION_MSG =
  'Orrelin OS is running from a temporary location, so updates can’t install. Move Orrelin OS to your Applications folder in Finder, then reopen it.'

export type UpdateEvent =
  | { type: 'checkRequested'; at: string }
  | { type: 'checking' }
  | { type: 'available'; release: ReleaseInformation }
  | { type: 'notAvailable'; at: string }
  | { type: 'downloadRequested' }
  | { type: 'progress' }
  | { type: 'downloaded'; release: ReleaseInformation }
  | { type: 'installRequested' }
  | { type: 'failed'; error: unknown; ofInstall?: boolean }
  | { type: 'refused'; message: string }
  | { type: 'settingsChanged'; settings: UpdateSettings }
  | { type: 'noticeShown'; kind: UpdateNotice['kind']; version: string }

export function initialUpdateStatus(
  currentVersion: string,
  settings: UpdateSettings,
): UpdateStatus {
  return {
    supported: false,
    configured: false,
    checking: false,
    downloading: false,
    downloaded: false,
    updateAvailable: false,
    currentVersion,
    version: null,
    releaseDate: null,
    feedUrl: null,
    error: null,
    translocated: false,
    lastCheckedAt: null,
    policy: settings.autoCheck ? 'automatic' : 'manual',
    settings,
    notifiedAvailableVersion: null,
    notifiedDownloadedVersion: null,
    installing: false,
  }
}

export function nextUpdateStatus(status: UpdateStatus, event: UpdateEvent): UpdateStatus {
  // A translocated app can't install updates: its status says so whenever there is no other error.
  const error = status.translocated ? TRANSLOCATION_MSG : null
  switch (event.type) {
    case 'checkRequested':
      return { ...status, error, checking: true, lastCheckedAt: event.at }
    case 'checking':
      return { ...status, error, checking: true }
    case 'available': {
      const release = releaseText(event.release)
      return {
        ...status,
        ...release,
        error,
        checking: false,
        updateAvailable: true,
        // What is staged is offered for installing only while it is what the feed offers.
        downloaded: status.downloaded && release.version === status.version,
      }
    }
    case 'notAvailable':
      return {
        ...status,
        error,
        checking: false,
        downloading: false,
        downloaded: false,
        updateAvailable: false,
        version: null,
        releaseDate: null,
        lastCheckedAt: event.at,
      }
    case 'downloadRequested':
      return { ...status, error, downloading: true }
    case 'progress':
      return { ...status, downloading: true }
    case 'downloaded': {
      const { version, releaseDate } = releaseText(event.release)
      return {
        ...status,
        error,
        downloading: false,
        downloaded: true,
        version: version ?? status.version,
        releaseDate: releaseDate ?? status.releaseDate,
      }
    }
    case 'installRequested':
      return { ...status, installing: true }
    case 'failed':
      return {
        ...status,
        checking: false,
        downloading: false,
        installing: status.installing && !event.ofInstall,
        error: errorMessage(event.error),
      }
    case 'refused':
      return { ...status, error: event.message }
    case 'settingsChanged':
      return {
        ...status,
        settings: event.settings,
        policy: event.settings.autoCheck ? 'automatic' : 'manual',
      }
    case 'noticeShown':
      return event.kind === 'available'
        ? { ...status, notifiedAvailableVersion: event.version }
        : { ...status, notifiedDownloadedVersion: event.version }
  }
}

function releaseText({ version, releaseDate }: ReleaseInformation) {
  const text = (value: unknown) => (value === undefined || value === null ? null : String(value))
  return { version: text(version), releaseDate: text(releaseDate) }
}

export interface UpdateNotice {
  kind: 'available' | 'downloaded'
  title: string
  body: string
  version: string
}

/** What to tell the operator after an event; each version is announced once per run. */
export function noticeFor(event: UpdateEvent, status: UpdateStatus): UpdateNotice | null {
  if (!status.settings.notify) return null
  const version = status.version || 'unknown'
  if (event.type === 'available' && status.notifiedAvailableVersion !== version) {
    const outlook = status.settings.autoDownload
      ? 'is downloading in the background.'
      : 'is ready to download.'
    return {
      kind: 'available',
      title: 'Orrelin OS update available',
      body: `Version ${status.version ?? ''} ${outlook}`,
      version,
    }
  }
  if (event.type === 'downloaded' && status.notifiedDownloadedVersion !== version) {
    return {
      kind: 'downloaded',
      title: 'Orrelin OS update ready',
      body: 'Open Settings > App Updates, then click Restart to install.',
      version,
    }
  }
  return null
}
