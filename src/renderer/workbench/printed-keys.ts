import { createStore, useStore } from './store.ts'

/** The character that each key gives without Shift, by its place. */
type Layout = ReadonlyMap<string, string>

declare global {
  interface Navigator {
    readonly keyboard?: { getLayoutMap(): Promise<Layout> }
  }
}

const PLACES: Readonly<Record<string, string>> = {
  '[': 'BracketLeft',
  ']': 'BracketRight',
  '`': 'Backquote',
}
/** Characters that mean themselves on any key. A key with another one counts by its place. */
const OWN_MEANING = /^[-+=/?#\\[\]a-z\d]$/

/** What the key for a shortcut's sign is called here. Undefined when the keyboard has no such key. */
function keyFor(sign: string, hasShift: boolean, layout: Layout): string | undefined {
  const placed = layout.get(PLACES[sign] ?? `Digit${sign}`)
  if (!placed || placed === sign) return sign
  // On French keyboards, the 6 needs Shift: without it, its key is a minus, which zooms out.
  if (/\d/.test(sign)) return OWN_MEANING.test(placed) ? `⇧${sign}` : sign
  // A plus zooms only without Shift. With it, its key counts by its place.
  if (!OWN_MEANING.test(placed) || (hasShift && placed === '+')) return placed
  if ([...layout.values()].includes(sign)) return sign
  return sign === '`' ? 'D' : undefined
}

/** A hint such as "⌘[ / ⌘]" for the operator's keyboard: "⌘ü" where only the first has a key. */
export function printKeys(text: string, layout: Layout): string {
  const printed = text.replace(
    /( \/ | |`\/`)?(⌘⇧?)([[\]`\d])/g,
    (_all, gap: string | undefined, modifiers: string, sign: string) => {
      const key = keyFor(sign, modifiers.includes('⇧'), layout)
      return key ? `${gap ?? ''}${modifiers}${key}` : ''
    },
  )
  const hasSlash = (layout.get('Slash') ?? '/') === '/'
  return hasSlash ? printed : printed.replace(/(?:⇧|Shift\+)\//, '?')
}

const keyboard = createStore<{ layout: Layout }>({ layout: new Map() })

/** Reads the keyboard's layout, again at each focus: no event tells when another one was chosen. */
export function followKeyboard(target: Window): () => void {
  const read = async () => {
    const layout = await target.navigator.keyboard?.getLayoutMap().catch(() => undefined)
    if (layout) keyboard.set({ layout: new Map(layout) })
  }
  void read()
  const onFocus = () => void read()
  target.addEventListener('focus', onFocus)
  return () => target.removeEventListener('focus', onFocus)
}

export function usePrintedKeys(): (text: string) => string {
  const layout = useStore(keyboard, (state) => state.layout)
  return (text) => printKeys(text, layout)
}
