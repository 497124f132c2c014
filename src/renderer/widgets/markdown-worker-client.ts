import type { MarkdownText, ParsedText } from './parsed-text.ts'

/** How long a text may be parsed. A long document takes a tenth of this time. */
const LONGEST_MS = 3000

let worker: Worker | null = null
let previous: Promise<unknown> = Promise.resolve()

/**
 * Parses Markdown in a thread that can be ended, since some texts take the parser minutes, and nobody
 * can list them all. Null when there was no answer in time, or the text is too much to be drawn.
 */
export function parseMarkdownInWorker(text: MarkdownText): Promise<ParsedText | null> {
  const parsed = previous.then(() => askWorker(text))
  previous = parsed
  return parsed
}

function askWorker(text: MarkdownText): Promise<ParsedText | null> {
  worker ??= new Worker(new URL('./markdown-worker.ts', import.meta.url), { type: 'module' })
  const asked = worker
  return new Promise((resolve) => {
    const limit = setTimeout(() => {
      asked.terminate()
      worker = null
      resolve(null)
    }, LONGEST_MS)
    asked.onmessage = ({ data }: MessageEvent<ParsedText>) => {
      clearTimeout(limit)
      resolve(data)
    }
    asked.postMessage(text)
  })
}
