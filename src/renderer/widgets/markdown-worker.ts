import { parseMarkdown } from './parse-markdown.ts'
import type { MarkdownText } from './parsed-text.ts'

addEventListener('message', ({ data }: MessageEvent<MarkdownText>) => {
  postMessage(parseMarkdown(data))
})
