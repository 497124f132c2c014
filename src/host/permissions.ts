import type { Protocol } from 'devtools-protocol'
import { GoneError, type Session } from './devtools.ts'

/**
 * Chromium's names for what can be refused in all pages at once. The rest (HID, serial, USB,
 * Bluetooth) is withheld by the policy that shell documents carry.
 */
const CHROMIUM_NAMES: Record<string, Protocol.Browser.PermissionDescriptor[]> = {
  media: [{ name: 'camera' }, { name: 'microphone' }],
  geolocation: [{ name: 'geolocation' }],
  midi: [{ name: 'midi' }],
  midiSysex: [{ name: 'midi', sysex: true }],
  'display-capture': [{ name: 'display-capture' }],
  'idle-detection': [{ name: 'idle-detection' }],
  'speaker-selection': [{ name: 'speaker-selection' }],
}

/** Permissions that the page's ordinary work needs, which no question should interrupt. */
const GRANTED: Protocol.Browser.PermissionDescriptor[] = [
  { name: 'clipboard-read' },
  { name: 'clipboard-write' },
  { name: 'clipboard-write', allowWithoutSanitization: true },
  // Without this one, a window opens on the screen of its opener only.
  { name: 'window-management' },
  { name: 'loopback-network' },
  { name: 'local-fonts' },
  { name: 'notifications' },
  { name: 'persistent-storage' },
  { name: 'keyboard-lock' },
  { name: 'pointer-lock' },
]

export async function denyPermissions(browser: Session, names: readonly string[]): Promise<void> {
  const set =
    (setting: 'denied' | 'granted') => (permission: Protocol.Browser.PermissionDescriptor) =>
      browser.send('Browser.setPermission', { permission, setting }).catch((error: Error) => {
        // A permission that this Chromium doesn't know is none that it could ask the operator for.
        if (error instanceof GoneError || /^Invalid PermissionDescriptor/.test(error.message))
          return
        console.warn(
          `[orrelin-os] Permission "${permission.name}" stays as it was: ${error.message}`,
        )
      })
  await Promise.all([
    ...names.flatMap((name) => CHROMIUM_NAMES[name] ?? []).map(set('denied')),
    ...GRANTED.map(set('granted')),
  ])
}
