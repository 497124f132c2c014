import { Lexer } from 'marked'

/** Links may name an address that stands anywhere in the text. */
const LINK_DEFINITION = /^ {0,3}\[[^\]\n]+\]:/

/**
 * Parts a text where Markdown can be drawn piece by piece. `before` is what an earlier state of the
 * text gave: only its last block can change while more is written.
 */
export function markdownBlocks(text: string, before: readonly string[] = []): string[] {
  const blocks: string[] = []
  let start = 0
  for (const block of before.slice(0, -1)) {
    if (!text.startsWith(block, start)) break
    blocks.push(block)
    start += block.length
  }
  for (const { type, raw } of new Lexer({ gfm: true }).blockTokens(text.slice(start))) {
    if (type === 'space' && blocks.length > 0) blocks.push(blocks.pop() + raw)
    else blocks.push(raw)
  }
  return blocks.some((block) => LINK_DEFINITION.test(block)) ? [text] : blocks
}
