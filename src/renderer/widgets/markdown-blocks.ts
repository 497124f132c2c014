import { Lexer } from 'marked'

/** Defines an address for links anywhere in the text: such a text can't be split. */
const LINK_DEFINITION = /^ {0,3}\[[^\]\n]+\]:/

/**
 * Splits Markdown into blocks that can be drawn one by one. `before` holds the blocks of the text as it
 * was last drawn: only the last of them can change while more is written.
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
