/**
 * For a set of characters in a pattern: the letters of scripts that part every word by a blank. In
 * others a sentence runs into the path that it names, which only the change of letters ends.
 */
export const SPACED_LETTERS = String.raw`\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{M}`
