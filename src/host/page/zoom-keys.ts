/** Chromium's numbers of the keys that it zooms by, those of the number pad included. */
const ZOOM_KEYS: readonly number[] = [107, 109, 187, 189]

export type ZoomSign = '+' | '-'

/**
 * Chromium zooms by the keys that other keyboards have these signs on. French ones have "-" on the
 * 6, Swiss ones "+" on the 1, and it knows both as digits.
 */
export function listenToZoomSigns(zoom: (sign: ZoomSign) => void): void {
  addEventListener('keydown', (event) => {
    const { key, ctrlKey, altKey, metaKey, keyCode, defaultPrevented } = event
    if (!ctrlKey || altKey || metaKey || defaultPrevented || event.getModifierState('AltGraph'))
      return
    if ((key === '+' || key === '-') && keyCode && !ZOOM_KEYS.includes(keyCode)) zoom(key)
  })
}
