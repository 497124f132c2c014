/**
 * Letters of scripts that put a blank between words, for a character class. In other scripts a sentence
 * may run right into a path that it names: only the change of script tells where that begins.
 */
export const SPACED_LETTERS = String.raw`\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{M}`
