import { useRef, useState } from 'react'
import { useFinishOnLeave } from '../parts/finish-on-leave.ts'

interface DraftOptions {
  /** What was typed before and not saved. */
  kept?: string | null
  /** Called with every text that waits to be saved. */
  onKeep?: (text: string, base: string) => void
  /** Called as a save begins. The function that it returns is called once the text is saved. */
  onSave?: () => () => void
}

/**
 * The text of a field, saved when the field is left or removed. While nothing is typed, it follows the
 * stored text, so that leaving the field never brings an old text back. `base` is the stored text that
 * the typed one was made from.
 */
export function useDraft(
  stored: string,
  save: (text: string, base: string) => Promise<boolean>,
  { kept = null, onKeep, onSave }: DraftOptions = {},
) {
  const [typed, setTyped] = useState(kept)
  const sent = useRef<string | null>(null)
  const base = useRef(stored)
  if (typed === null) base.current = stored
  /** What is typed during a save goes on from the text that is being saved. */
  const baseNow = () => sent.current ?? base.current

  async function commit(): Promise<void> {
    if (typed === null || typed === sent.current) return
    const from = baseNow()
    const forget = onSave?.()
    sent.current = typed
    const isSaved = typed === from || typed === stored || (await save(typed, from))
    if (sent.current === typed) sent.current = null
    // A text that wasn't saved stays in the field, and so does what was typed meanwhile.
    if (!isSaved) return
    base.current = typed
    if (latest.current !== typed) return
    setTyped(null)
    forget?.()
  }
  const latest = useRef(typed)
  latest.current = typed
  useFinishOnLeave(() => void commit())

  return {
    value: typed ?? stored,
    onChange: ({ target: { value } }: { target: { value: string } }) => {
      setTyped(value)
      onKeep?.(value, baseNow())
    },
    onBlur: () => void commit(),
  }
}
