import { Tokenizer } from 'htmlparser2'

const UNSEEN = new Set(['script', 'style', 'title', 'template'])
const HIDDEN = /display\s*:\s*none/i
/** Elements that may have no end tag: hiding one would hide the rest of the mail. */
const MAYBE_UNCLOSED =
  /^(?:area|base|br|col|dd|dt|embed|hr|img|input|li|link|meta|p|param|source|track|wbr)$/
const PARAGRAPH = /^(?:p|h[1-6]|ul|ol|table|pre|blockquote|hr)$/
const INLINE =
  /^(?:a|abbr|b|bdi|bdo|big|cite|code|del|em|font|i|img|ins|kbd|label|link|mark|meta|q|s|small|span|strike|strong|sub|sup|time|tt|u|var|wbr)$/

const BULLET = '•'

/** What can stand between two words, the weakest first: of several the strongest counts. */
const GAPS = ['', ' ', ' · ', '\n', '\n\n'] as const
const [NONE, SPACE, CELL, LINE, BLANK_LINE] = [0, 1, 2, 3, 4]

/** In words. A longer text is the mail itself, not just a notice that HTML can't be shown. */
const LONGEST_NOTICE = 60

/**
 * The text to show of a mail that holds both text and HTML. The text may be missing, or say no more
 * than that HTML can't be shown: then the words of the HTML belong to it.
 */
export function textBesideHtml(text: string, html: string): string {
  if (text.trim().split(/\s+/, LONGEST_NOTICE + 1).length > LONGEST_NOTICE) return text
  const words = htmlText(html)
  if (text.trim() && isToldBy(text, words)) return text
  return isToldBy(words, text) ? words : `${text.trim()}\n\n${words}`
}

/** Whether `teller` has at least half of the words of `told`. */
function isToldBy(teller: string, told: string): boolean {
  const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const known = new Set(wordsOf(teller))
  const words = wordsOf(told)
  return words.filter((word) => known.has(word)).length * 2 >= words.length
}

/**
 * What a mail says, as one would read it: cells side by side, blocks below one another. Senders choose
 * the HTML, so it is read in one walk that remembers no open elements but those in a hidden one.
 */
export function htmlText(html: string): string {
  const words: string[] = []
  let gap = NONE
  let tag = ''
  let attribute = ''
  let isHidden = false
  /** Within an element that isn't shown: how many of each name are open there. */
  let hidden: Map<string, number> | null = null

  function write(text: string): void {
    if (hidden) return
    for (const [piece] of text.matchAll(/\s+|\S+/g)) {
      if (/\s/.test(piece)) gap = Math.max(gap, SPACE)
      else {
        if (words.length > 0) words.push(words.at(-1) === BULLET ? ' ' : GAPS[gap]!)
        words.push(piece)
        gap = NONE
      }
    }
  }

  function space(name: string): void {
    if (INLINE.test(name)) return
    if (name === 'br') gap = gap < LINE ? LINE : BLANK_LINE
    else if (name === 'td' || name === 'th') gap = Math.max(gap, CELL)
    else gap = Math.max(gap, PARAGRAPH.test(name) ? BLANK_LINE : LINE)
  }

  function open(): void {
    if (hidden) hidden.set(tag, (hidden.get(tag) ?? 0) + 1)
    else if (UNSEEN.has(tag) || (isHidden && !MAYBE_UNCLOSED.test(tag))) hidden = new Map()
    else {
      space(tag)
      if (tag === 'li') write(BULLET)
    }
  }

  function close(name: string): void {
    const open = hidden?.get(name)
    if (open) hidden?.set(name, open - 1)
    else {
      // The end tag of an element around the hidden one ends that as well.
      hidden = null
      space(name)
    }
  }

  const nothing = () => {}
  const tokens = new Tokenizer(
    {},
    {
      ontext: (start, end) => write(html.slice(start, end)),
      ontextentity: (code) => write(String.fromCodePoint(code)),
      onopentagname(start, end) {
        tag = html.slice(start, end).toLowerCase()
        isHidden = false
      },
      onattribname(start, end) {
        attribute = html.slice(start, end).toLowerCase()
      },
      onattribdata(start, end) {
        isHidden ||= attribute === 'style' && HIDDEN.test(html.slice(start, end))
      },
      onopentagend: open,
      onselfclosingtag: open,
      onclosetag: (start, end) => close(html.slice(start, end).toLowerCase()),
      onattribentity: nothing,
      onattribend: nothing,
      oncdata: nothing,
      oncomment: nothing,
      ondeclaration: nothing,
      onend: nothing,
      onprocessinginstruction: nothing,
    },
  )
  tokens.write(html)
  tokens.end()
  return words.join('')
}
