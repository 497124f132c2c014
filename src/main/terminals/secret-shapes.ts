/**
 * Shapes of the secrets that carry their own mark. One table serves the environment of children,
 * saved transcripts and scrollback, so that none of them misses a shape the others know.
 *
 * Whatever a program prints is run through these on the main thread: each must stay linear on
 * hostile text.
 */
interface SecretShape {
  pattern: RegExp
  mask: string
  /** Made to be published: masked in text that is kept, but children may have it. */
  publishable?: true
}

const KEY = '[REDACTED-KEY]'
const TOKEN = '[REDACTED-TOKEN]'

export const SECRET_SHAPES: readonly SecretShape[] = [
  // OpenAI and Anthropic
  { pattern: /sk-[\w-]{16,}/, mask: KEY },
  // Stripe
  { pattern: /[sr]k_(?:live|test)_[A-Za-z0-9]{16,}/, mask: KEY },
  { pattern: /pk_(?:live|test)_[A-Za-z0-9]{16,}/, mask: KEY, publishable: true },
  // GitHub
  { pattern: /github_pat_\w{20,}/, mask: TOKEN },
  { pattern: /gh[poszru]_[A-Za-z0-9]{20,}/, mask: TOKEN },
  // Slack
  { pattern: /xox[baprs]-[A-Za-z0-9-]{10,}/, mask: TOKEN },
  // AWS
  { pattern: /AKIA[A-Z0-9]{16}/, mask: '[REDACTED-AWS]' },
  // A block whose end was cut off is masked to the end of the text.
  {
    pattern:
      /-----BEGIN [A-Z0-9 ]{0,40}PRIVATE KEY[A-Z ]{0,10}-----(?:[\s\S]*?-----END [A-Z0-9 ]{0,40}PRIVATE KEY[A-Z ]{0,10}-----|[\s\S]*)/,
    mask: '[REDACTED-PRIVATE-KEY]',
  },
  // JSON Web Tokens. Only the last possible start of a segment is tried.
  { pattern: /eyJ(?:(?!eyJ)[\w-]){8,}\.[\w-]{8,}\.[\w-]{8,}/, mask: '[REDACTED-JWT]' },
]

/** The password of a URL, between its user and its host. */
export const URL_PASSWORD = /(?<=[a-z][a-z0-9+.-]{0,30}:\/\/[^/\s:@]{0,200}:)[^/\s@]+(?=@)/
