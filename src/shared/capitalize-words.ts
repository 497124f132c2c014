/** One or two letters behind an apostrophe, as in "ada's": no word, unlike "brien" in "o'brien". */
const ENDING = /(?<=[\p{L}\p{M}\p{N}]['’])\p{L}{1,2}(?![\p{L}\p{M}\p{N}_])/u
const WORD_START = new RegExp(
  String.raw`(?<![\p{L}\p{M}\p{N}_])(?!\p{Script=Georgian}|${ENDING.source})\p{Ll}`,
  'gu',
)

/**
 * Begins each word with a capital, in every script and however its accents are stored. Georgian words
 * stay small: that script has capitals for whole texts only, and few fonts hold them.
 */
export function capitalizeWords(text: string): string {
  return text.replace(WORD_START, (letter) => letter.toUpperCase())
}
