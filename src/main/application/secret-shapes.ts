/**
 * Shapes of the secrets that carry their own mark. One table serves the environment of children,
 * logs, saved transcripts and scrollback, and commits, so that none of them misses a shape the
 * others know.
 *
 * Whatever a program prints is run through these on the main thread: each must stay linear on
 * hostile text.
 */
interface SecretShape {
  kind: string
  pattern: RegExp
  mask: string
  /** Made to be published: masked in text that is kept, but children may have it. */
  publishable?: true
}

const KEY = '[REDACTED-KEY]'
const TOKEN = '[REDACTED-TOKEN]'

export const SECRET_SHAPES: readonly SecretShape[] = [
  {
    kind: 'OpenAI-style key',
    // Not the end of a word, as in "risk-assessment-template". But one may follow "\\n" in JSON, and
    // a colour sequence in a terminal, which ends in a letter.
    // biome-ignore lint/suspicious/noControlCharactersInRegex: such a sequence begins with one.
    pattern: /(?<!(?<!\\|\x1b\[[0-?]{0,40})[a-z])sk-[\w-]{16,}/,
    mask: KEY,
  },
  { kind: 'Stripe key', pattern: /[sr]k_(?:live|test)_[A-Za-z0-9]{16,}/, mask: KEY },
  {
    kind: 'Stripe key',
    pattern: /pk_(?:live|test)_[A-Za-z0-9]{16,}/,
    mask: KEY,
    publishable: true,
  },
  { kind: 'GitHub token', pattern: /github_pat_\w{20,}/, mask: TOKEN },
  { kind: 'GitHub token', pattern: /gh[poszru]_[A-Za-z0-9]{20,}/, mask: TOKEN },
  { kind: 'Slack token', pattern: /xox[baprs]-[A-Za-z0-9-]{10,}/, mask: TOKEN },
  { kind: 'AWS access key', pattern: /AKIA[A-Z0-9]{16}/, mask: '[REDACTED-AWS]' },
  {
    kind: 'private key',
    // A block whose end was cut off is masked to the end of the text.
    pattern:
      /-----BEGIN [A-Z0-9 ]{0,40}PRIVATE KEY[A-Z ]{0,10}-----(?:[\s\S]*?-----END [A-Z0-9 ]{0,40}PRIVATE KEY[A-Z ]{0,10}-----|[\s\S]*)/,
    mask: '[REDACTED-PRIVATE-KEY]',
  },
  {
    kind: 'JWT',
    // Only the last possible start of a segment is tried.
    pattern: /eyJ(?:(?!eyJ)[\w-]){8,}\.[\w-]{8,}\.[\w-]{8,}/,
    mask: '[REDACTED-JWT]',
  },
]

/** The password of a URL, between its user and its host. */
export const URL_PASSWORD = /(?<=[a-z][a-z0-9+.-]{0,30}:\/\/[^/\s:@]{0,200}:)[^/\s@]+(?=@)/

export function maskSecretShapes(text: string): string {
  return MASKS.reduce((masked, { pattern, mask }) => masked.replace(pattern, mask), text)
}

const MASKS = SECRET_SHAPES.map(({ pattern, mask }) => ({
  pattern: new RegExp(pattern, 'g'),
  mask,
}))

/** The kind of the first secret found, or null. A text that merely names a token holds none. */
export function findSecret(text: string): string | null {
  return SECRET_SHAPES.find(({ pattern }) => pattern.test(text))?.kind ?? null
}
