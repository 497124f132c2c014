/** Of one or two letters, as in "ada's". What follows the apostrophe in "o'brien" is a word. */
const ENDING = /(?<=[\p{L}\p{M}\p{N}]['’])\p{L}{1,2}(?![\p{L}\p{M}\p{N}_])/u
const WORD_START = new RegExp(
  String.raw`(?<![\p{L}\p{M}\p{N}_])(?!\p{Script=Georgian}|${ENDING.source})\p{Ll}`,
  'gu',
)

/**
 * Words of every script, however their accents are stored. Georgian has capitals for whole texts
 * only, and few fonts hold them.
 */
export function capitalizeWords(text: string): string {
  return text.replace(WORD_START, (letter) => letter.toUpperCase())
}
