import { join } from 'node:path'
import type { ConsentRecord, OnboardingState } from '../../../shared/application/state.ts'
import { DEFAULT_UPDATE_SETTINGS, type UpdateSettings } from '../../../shared/updates/types.ts'
import { boundedText, record } from '../../../shared/values.ts'
import { makePrivate, PRIVATE_MODE, readJson, readJsonRecord, writeJson } from '../storage/files.ts'
import { appendPrivateLine } from '../storage/json-lines.ts'

/** In characters of JSON. */
const MAX_RECORD = 20_000

const FRESH_ONBOARDING = { version: 2, completed: false, step: 0, answers: {} }

export type StateFiles = ReturnType<typeof createStateFiles>

/** The app's own state in the user-data folder. A missing or broken file reads as none. */
export function createStateFiles(userDataFolder: string) {
  const consentPath = join(userDataFolder, 'consent.json')
  const onboardingStatePath = join(userDataFolder, 'onboarding-state.json')
  const onboardingEventsPath = join(userDataFolder, 'onboarding-events.jsonl')
  const updateSettingsPath = join(userDataFolder, 'update-settings.json')
  for (const file of [onboardingStatePath, onboardingEventsPath]) makePrivate(file)

  function readUpdateSettings(): UpdateSettings {
    return normalizeUpdateSettings(readJson(updateSettingsPath))
  }

  return {
    readConsent: () => readJson(consentPath) as ConsentRecord | null,
    acceptConsent(termsVersion: string): ConsentRecord {
      const consent: ConsentRecord = {
        version: 1,
        acceptedAt: new Date().toISOString(),
        termsVersion: boundedText(termsVersion, 200, 'The version') || 'unversioned',
      }
      writeJson(consentPath, consent)
      return consent
    },

    readOnboardingState(): OnboardingState | null {
      const stored = readJsonRecord(onboardingStatePath)
      return stored && restoredOnboarding(stored)
    },
    /** Lays the patch over the stored state; answers are merged one by one. */
    patchOnboardingState(patch: unknown): void {
      requireShort(patch)
      const current = readJsonRecord(onboardingStatePath) ?? FRESH_ONBOARDING
      writeJson(
        onboardingStatePath,
        {
          ...current,
          ...record(patch),
          version: 2,
          answers: { ...record(current.answers), ...record(record(patch).answers) },
          updatedAt: new Date().toISOString(),
        },
        PRIVATE_MODE,
      )
    },
    /** A local journal of the first run. Nothing reads it and nothing sends it anywhere. */
    logOnboardingEvent(name: string, details: unknown): boolean {
      requireShort(details)
      const event = name.trim().slice(0, 80)
      if (!event) return false
      const ts = new Date().toISOString()
      appendPrivateLine(onboardingEventsPath, { ts, event, ...record(details) })
      return true
    },

    readUpdateSettings,
    writeUpdateSettings(patch: unknown): UpdateSettings {
      const settings = normalizeUpdateSettings({ ...readUpdateSettings(), ...record(patch) })
      writeJson(updateSettingsPath, settings)
      return settings
    },
  }
}

/** The first run starts from it, whatever a hand or an earlier release left there. */
function restoredOnboarding({
  workspaceRoot,
  ...stored
}: Record<string, unknown>): OnboardingState {
  return {
    ...stored,
    version: 2,
    completed: stored.completed === true,
    step: Number(stored.step) || 0,
    answers: record(stored.answers),
    ...(typeof workspaceRoot === 'string' && { workspaceRoot }),
  }
}

function requireShort(given: unknown): void {
  boundedText(JSON.stringify(given), MAX_RECORD, 'The record')
}

/** A value that is no boolean counts as never set. */
function normalizeUpdateSettings(input: unknown): UpdateSettings {
  const given = record(input)
  const setting = (key: keyof UpdateSettings) =>
    typeof given[key] === 'boolean' ? given[key] : DEFAULT_UPDATE_SETTINGS[key]
  return {
    autoCheck: setting('autoCheck'),
    autoDownload: setting('autoDownload'),
    installOnQuit: setting('installOnQuit'),
    notify: setting('notify'),
  }
}
