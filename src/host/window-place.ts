import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

type Places = Record<string, unknown>

/**
 * Whether Chromium knows where a window stood that begins with this address. It takes the dots of
 * the address for a path when it notes the place, but not when it looks for it: so the note is
 * brought to where it looks. Only while Chromium doesn't run.
 */
export function recallPlace(profile: string, address: string): boolean {
  const file = join(profile, 'Default', 'Preferences')
  const { host, pathname } = new URL(address)
  const name = `${host}_${pathname}`
  try {
    const preferences = JSON.parse(readFileSync(file, 'utf8'))
    const places: Places = preferences.browser.app_window_placement
    const noted = name.split('.').reduce((part, key) => part[key] as Places, places)
    if (!noted) return false
    places[name] = noted
    writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 })
    renameSync(`${file}.new`, file)
    return true
  } catch {
    // A new profile, or one whose windows began elsewhere.
    return false
  }
}
