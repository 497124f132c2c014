/**
 * Masks secret-shaped text before it is logged or shown. The name of an assignment stays, so that
 * a log still tells which setting a command was given.
 */
const RULES: readonly [pattern: RegExp, replacement: string][] = [
  [
    /(?<![A-Za-z0-9_])([A-Za-z0-9_]*(?:TOKEN|SECRET|KEY|PASSWORD|COOKIE|AUTH)[A-Za-z0-9_]*=)(?:"[^"]*"?|'[^']*'?|\S)\S*/gi,
    '$1[redacted]',
  ],
  [/\b(Bearer\s+)[A-Za-z0-9._~+/=-]+/gi, '$1[redacted]'],
  [/([a-z][a-z0-9+.-]*:\/\/[^\s:/@]*:)[^\s@/]+@/gi, '$1[redacted]@'],
  [/sk-[A-Za-z0-9_-]{12,}/g, '[redacted-openai-key]'],
]

export function redact(value: unknown): string {
  return RULES.reduce(
    (text, [pattern, replacement]) => text.replace(pattern, replacement),
    value ? String(value) : '',
  )
}
