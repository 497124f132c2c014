export interface PrintedKey {
  key: string
  code: string
  shiftKey: boolean
  getModifierState?: (modifier: 'AltGraph') => boolean
}

/** Signs that rules name. They mean themselves, also where an American keyboard has another key. */
const SIGNS = /^[-+=/?#\\[\]`]$/

/** Signs that other characters stand for: those with Shift on a key, and the Arabic question mark. */
const SAME_SIGNS: Readonly<Record<string, string>> = { '{': '[', '}': ']', '~': '`', '؟': '?' }

const PLACES: Readonly<Record<string, string>> = {
  BracketLeft: '[',
  BracketRight: ']',
  Backquote: '`',
}

/** Neither ASCII nor Latin. Keyboards with accented letters have the plain ones on other keys. */
const OTHER_SCRIPT = /[^\p{ASCII}\p{Script=Latin}]/u

/**
 * Arabic keyboards have brackets on the keys of letters, with Shift, and Hebrew ones an apostrophe on
 * W. Any other sign there, such as the comma on Dvorak's W, leaves the letter to another key.
 */
const isBesideLetter = (key: string, code: string) =>
  OTHER_SCRIPT.test(key) || /^[[\]{}`~]$/.test(key) || (key === "'" && code === 'KeyW')

/** Whether AltGr is held: the press then writes text, even together with Control. */
export const isTextKey = (press: Pick<PrintedKey, 'getModifierState'>): boolean =>
  press.getModifierState?.('AltGraph') ?? false

/**
 * What a press means to every rule of the app: the character printed on the key, letters in lower
 * case. The key's place counts only where that is nothing that a rule could name.
 */
export function meantKey(press: PrintedKey): string {
  const { key, code, shiftKey } = press
  if (/^[a-z\d]$/i.test(key)) return key.toLowerCase()
  if (isTextKey(press)) return key
  const letter = /^Key([A-Z])$/.exec(code)?.[1]
  if (letter) return isBesideLetter(key, code) ? letter.toLowerCase() : key
  // Programs that press keys may report "/" with Shift instead of "?".
  if (key === '/' && code === 'Slash' && shiftKey) return '?'
  const sign = SAME_SIGNS[key] ?? key
  if (SIGNS.test(sign)) return sign
  // With Shift, a digit's key writes a sign, or on French keyboards the digit itself.
  const digit = shiftKey ? undefined : /^Digit(\d)$/.exec(code)?.[1]
  return digit ?? PLACES[code] ?? key
}
