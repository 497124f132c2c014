/**
 * Shapes of the secrets that carry their own mark. One table serves the environment of children,
 * saved transcripts and scrollback, so that none of them misses a shape the others know.
 */
export interface SecretShape {
  pattern: RegExp
  mask: string
}

const KEY = '[REDACTED-KEY]'
const TOKEN = '[REDACTED-TOKEN]'

export const SECRET_SHAPES: readonly SecretShape[] = [
  // OpenAI and Anthropic
  { pattern: /sk-[A-Za-z0-9_-]{16,}/, mask: KEY },
  // Stripe: secret, restricted and publishable
  { pattern: /[srp]k_(?:live|test)_[A-Za-z0-9]{16,}/, mask: KEY },
  // GitHub
  { pattern: /github_pat_[A-Za-z0-9_]{20,}/, mask: TOKEN },
  { pattern: /gh[poszru]_[A-Za-z0-9]{20,}/, mask: TOKEN },
  // Slack
  { pattern: /xox[baprs]-[A-Za-z0-9-]{10,}/, mask: TOKEN },
  // AWS
  { pattern: /AKIA[A-Z0-9]{16}/, mask: '[REDACTED-AWS]' },
  // A block whose end was cut off is masked to the end of the text.
  {
    pattern:
      /-----BEGIN [A-Z0-9 ]*PRIVATE KEY(?: BLOCK)?-----(?:[\s\S]*?-----END [A-Z0-9 ]*PRIVATE KEY(?: BLOCK)?-----|[\s\S]*)/,
    mask: '[REDACTED-PRIVATE-KEY]',
  },
  { pattern: /eyJ[\w-]{8,}\.[\w-]{8,}\.[\w-]{8,}/, mask: '[REDACTED-JWT]' },
]

/** A URL that names a password: scheme and user stay, the password goes. */
export const URL_PASSWORD = /([a-z][a-z0-9+.-]*:\/\/[^/\s:@]*:)[^/\s@]+(?=@)/
