import { maskSecretShapes } from './secret-shapes.ts'

/**
 * Masks secret-shaped text before it is logged or shown. The name of an assignment stays, so that
 * a log still tells which setting a command was given. Whole program outputs pass through here:
 * every pattern starts at a fixed mark, so that none of them slows down on long runs of letters.
 */
const RULES: readonly [pattern: RegExp, replacement: string][] = [
  // Before assignments, which would hide the word that marks the token.
  [/\b(Bearer\s+)[A-Za-z0-9._~+/=-]+/gi, '$1[redacted]'],
  [
    /(?<!\w)(?=\w*(?:TOKEN|SECRET|KEY|PASSWORD|COOKIE|AUTH))(\w+=)(?:\\"[^"\n]*"?|"(?:\\.|[^"\\\n])*"?|'[^'\n]*'?|\S)\S*/gi,
    '$1[redacted]',
  ],
  [/sk-[A-Za-z0-9_-]{12,}/g, '[redacted-openai-key]'],
]

export function redact(value: unknown): string {
  return maskSecretShapes(
    RULES.reduce(
      (text, [pattern, replacement]) => text.replace(pattern, replacement),
      value ? String(value) : '',
    ),
  )
}
