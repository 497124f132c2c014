import { useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { parseMarkdownInWorker } from './markdown-worker-client.ts'
import type { ParsedText } from './parsed-text.ts'

/** How long a place may stay empty. Then the text is shown as written, until it is parsed. */
const MOMENT_MS = 300

interface MarkdownPlace {
  show: (parsed: ParsedText) => void
  /** The blocks that are shown, for a place that draws only what changed. */
  shownBlocks?: () => readonly string[]
}

/**
 * Shows a text as soon as it is parsed; until then stays what was shown before. Of several texts that
 * come meanwhile only the last is parsed. True while the text is to be shown as it was written.
 */
export function useMarkdown(text: string, place: MarkdownPlace): boolean {
  const [isPlain, setPlain] = useState(false)
  const latest = useRef({ text, place })
  latest.current = { text, place }
  const follow = useRef<() => void>(null)

  useLayoutEffect(() => {
    const follower = createFollower(() => latest.current, setPlain)
    follow.current = follower.follow
    return follower.end
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each text is followed.
  useLayoutEffect(() => follow.current!(), [text])
  return isPlain
}

function createFollower(
  latest: () => { text: string; place: MarkdownPlace },
  showPlain: (isPlain: boolean) => void,
) {
  let isBusy = false
  let isEnded = false
  let shown: string | null = null
  let refused: string | null = null

  async function showLatest(): Promise<void> {
    const { text, place } = latest()
    const moment = setTimeout(() => shown === null && !isEnded && showPlain(true), MOMENT_MS)
    // A text that took too long to parse takes no less time when it has grown.
    const isHopeless = refused !== null && text.startsWith(refused)
    const parsed = isHopeless
      ? null
      : await parseMarkdownInWorker({ text, shown: place.shownBlocks?.() })
    clearTimeout(moment)
    if (isEnded) return
    const begun = performance.now()
    if (parsed) latest().place.show(parsed)
    else refused = text
    // At once, so that nobody finds the text twice: as it was written, and drawn.
    flushSync(() => showPlain(!parsed))
    shown = text
    // Rests as long as the drawing took: a table that grows row by row would keep the page busy.
    await new Promise((resolve) => setTimeout(resolve, performance.now() - begun))
  }

  async function follow(): Promise<void> {
    if (isBusy) return
    isBusy = true
    while (!isEnded && latest().text !== shown) await showLatest()
    isBusy = false
  }

  return {
    follow: () => void follow(),
    end: () => {
      isEnded = true
    },
  }
}
