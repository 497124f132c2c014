/**
 * Shapes of the secrets that are told by their beginning, by their form or by the name beside them.
 * Names alone tell nothing: a text may speak of them.
 *
 * One table serves the environment of children, logs, saved transcripts and scrollback, so that none
 * of them misses a shape the others know. Commits are refused for a part of it.
 *
 * Whatever a program prints is run through these on the main thread: each must stay linear on
 * hostile text.
 */
interface SecretShape {
  kind: string
  pattern: RegExp
  /** What takes the secret's place. It may repeat what the pattern captured, as `$1`. */
  mask: string
  /** Made to be published: masked in text that is kept, but children may have it. */
  publishable?: true
  /** Too much like ordinary text to refuse a child its setting: only masked. */
  vague?: true
}

const KEY = '[REDACTED-KEY]'
const TOKEN = '[REDACTED-TOKEN]'
const VALUE = '$1[REDACTED]'

/** Between a name and its value, also in JSON and in JSON within a text. */
const ASSIGNMENT = String.raw`["'\\]{0,4}\s{0,4}[:=]\s{0,4}["'\\]{0,4}`
/** Long, and of digits and letters of both cases: no word, placeholder or expression looks like it. */
const MIXED = ['\\d', '[a-z]', '[A-Z]'].map((sign) => `(?=[\\w+/~-]{0,60}${sign})`).join('')
const GENERATED_SECRET = String.raw`(?:[0-9a-f]{32,}|${MIXED}[\w+/~-]{16,}={0,2})(?![\w+/~(-]|\.\.|…)`
/** A MySQL or MariaDB command up to its password. */
const MYSQL = String.raw`((?:mysql(?:dump|admin)?|mariadb(?:-dump|-admin)?) (?:(?!mysql|mariadb)[^\n|;&]){0,400}?\s-p["']?)`
/** Rules out the sign-ins of manuals in Base64, such as those of the users "username" and "Aladdin". */
const NO_EXAMPLE = '(?!dXNlcm5hbWU6|dXNlcjpw|QWxhZGRpbjp|czZCaGRSa3F0Mz)'

const KEYS_AND_TOKENS: readonly SecretShape[] = [
  {
    kind: 'OpenAI-style key',
    // Not the end of a word, as in "risk-assessment-template". But one may follow "\\n" in JSON, and
    // a colour sequence in a terminal, which ends in a letter.
    // biome-ignore lint/suspicious/noControlCharactersInRegex: such a sequence begins with one.
    pattern: /(?<!(?<!\\|\x1b\[[0-?]{0,40})[a-z])sk-[\w-]{16,}/,
    mask: KEY,
  },
  // Also behind a letter: names made of words, as in "task-proj-…", hold no capitals.
  {
    kind: 'OpenAI-style key',
    pattern: /sk-(?:ant-[a-z]+\d\d|proj|svcacct)-(?=[\w-]{0,40}[A-Z])[\w-]{40,}/,
    mask: KEY,
  },
  { kind: 'Stripe key', pattern: /[sr]k_(?:live|test)_[A-Za-z0-9]{16,}/, mask: KEY },
  { kind: 'Stripe webhook secret', pattern: /whsec_[A-Za-z0-9+/]{24,}/, mask: KEY },
  {
    kind: 'Stripe key',
    pattern: /pk_(?:live|test)_[A-Za-z0-9]{16,}/,
    mask: KEY,
    publishable: true,
  },
  { kind: 'GitHub token', pattern: /github_pat_\w{20,}/, mask: TOKEN },
  { kind: 'GitHub token', pattern: /gh[poszru]_[A-Za-z0-9]{20,}/, mask: TOKEN },
  {
    kind: 'GitLab token',
    pattern: /gl(?:agent|cbt|dt|ffct|ft|imt|oas|pat|ptt|rt|rtr|soat|wt)-[\w-]{20,}(?:\.[\w-]+)*/,
    mask: TOKEN,
  },
  { kind: 'Slack token', pattern: /xox[baprs]-[A-Za-z0-9-]{10,}/, mask: TOKEN },
  { kind: 'Slack token', pattern: /xapp-\d-[A-Za-z0-9-]{10,}/, mask: TOKEN },
  {
    kind: 'Slack webhook',
    pattern: /hooks\.slack\.com\/(?:services|triggers|workflows)\/[\w/]{20,}/,
    mask: '[REDACTED-WEBHOOK]',
  },
  { kind: 'AWS access key', pattern: /A[KS]IA[A-Z0-9]{16}/, mask: '[REDACTED-AWS]' },
  {
    kind: 'AWS secret key',
    pattern: /(secret_?access_?key["'\\\s:=]{1,8})[A-Za-z0-9/+]{40}(?![A-Za-z0-9/+=])/i,
    mask: VALUE,
  },
  {
    kind: 'Azure key',
    // Without its name it looks like any checksum.
    pattern:
      /((?:account|storage|shared_?access)_?key["'\\\s:=]{1,8})(?:[A-Za-z0-9/+]{86}==|[A-Za-z0-9/+]{43}=)/i,
    mask: VALUE,
  },
  { kind: 'Twilio key', pattern: /(?<![A-Z])SK[0-9a-f]{32}(?![0-9a-z])/, mask: KEY },
  {
    kind: 'Twilio token',
    pattern: /(twilio_?auth_?token["'\\\s:=]{1,8})[0-9a-f]{32}/i,
    mask: VALUE,
  },
  { kind: 'Telegram token', pattern: /(?<!\d)\d{8,10}:AA[\w-]{33}(?![\w-])/, mask: TOKEN },
  { kind: 'Google API key', pattern: /AIza[\w-]{35}/, mask: KEY },
  { kind: 'Google client secret', pattern: /GOCSPX-[\w-]{20,}/, mask: KEY },
  { kind: 'Google access token', pattern: /ya29\.[\w-]{20,}/, mask: TOKEN },
  { kind: 'npm token', pattern: /npm_[A-Za-z0-9]{36}/, mask: TOKEN },
  { kind: 'PyPI token', pattern: /pypi-AgE[\w-]{20,}/, mask: TOKEN },
  { kind: 'SendGrid key', pattern: /SG\.[\w-]{22}\.[\w-]{43}/, mask: KEY },
  { kind: 'DigitalOcean token', pattern: /do[opr]_v1_[a-f0-9]{64}/, mask: TOKEN },
  { kind: 'Hugging Face token', pattern: /hf_[A-Za-z0-9]{34}/, mask: TOKEN },
  { kind: 'Shopify token', pattern: /shp(?:at|ca|pa|ss)_[A-Fa-f0-9]{32}/, mask: TOKEN },
  { kind: 'Vault token', pattern: /hv[brs]\.[\w-]{24,}/, mask: TOKEN },
  { kind: 'age key', pattern: /AGE-SECRET-KEY-1[A-Z0-9]{58}/, mask: KEY },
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

/** Commits aren't refused for these: documents are full of made-up passwords and sign-ins. */
const PASSWORDS_AND_SIGN_INS: readonly SecretShape[] = [
  {
    kind: 'authorization header',
    pattern: new RegExp(
      `([Aa]uthorization${ASSIGNMENT}(?:[Bb]asic|[Bb]earer|[Tt]oken)\\s{1,4})${NO_EXAMPLE}${GENERATED_SECRET}`,
    ),
    mask: VALUE,
  },
  {
    kind: 'password',
    pattern: new RegExp(
      `((?:[Pp]assw(?:or)?d|PASSW(?:OR)?D)${ASSIGNMENT})(?=[^\\s"'\\\\]{0,60}(?:[\\d!#%*@^~]|[a-z][A-Z]))[^\\s"'\\\\,;&<>{}()[\\]$]{8,}`,
    ),
    mask: VALUE,
    vague: true,
  },
  {
    kind: 'session cookie',
    // The rest of the header is masked too: other cookies in it may sign one in as well.
    pattern: new RegExp(
      `([Cc]ookie${ASSIGNMENT}(?:(?![Cc]ookie)[^\\n]){0,1000}?(?:[Ss]ess|SESS|sid|SID|[Aa]uth|[Tt]oken)[\\w.-]{0,40}=)${GENERATED_SECRET}[^\\n"']*`,
    ),
    mask: VALUE,
  },
  {
    kind: 'client secret',
    pattern: new RegExp(`((?:[Cc]lient_?[Ss]ecret|CLIENT_SECRET)${ASSIGNMENT})${GENERATED_SECRET}`),
    mask: VALUE,
  },
  {
    kind: 'password of a machine',
    pattern:
      /(machine\s{1,8}\S{1,200}\s{1,8}login\s{1,8}\S{1,200}\s{1,8}password\s{1,8})(?=\S{0,40}\d)[^\s<>${}]{8,}/,
    mask: VALUE,
  },
  {
    kind: 'password of a command',
    pattern: new RegExp(`${MYSQL}(?=[^\\s"']{0,40}\\d)[^\\s"'<>\${}]{8,}`),
    mask: VALUE,
  },
  // All other passwords of these commands are only masked: manuals show such ones.
  {
    kind: 'password of a command',
    pattern: new RegExp(`${MYSQL}[^\\s"'<>\${}[]+`),
    mask: VALUE,
    vague: true,
  },
  {
    kind: 'address with a password',
    // Leaves out placeholders, and a port in a list that goes on with an email address.
    pattern:
      /(:\/\/[^\s:/@"'<>,]{0,200}:)(?!\d{1,5}["'<>,;|?#)\]}`])(?!(?:\$?\{[^\s{}]*\}|\$[A-Z_]+|<[^\s<>]*>|\*+|\[(?:redacted|REDACTED)[\w-]*\])@)[^\s/]+@/,
    mask: '$1[REDACTED]@',
  },
]

export const SECRET_SHAPES = [...KEYS_AND_TOKENS, ...PASSWORDS_AND_SIGN_INS]

export function maskSecretShapes(text: string): string {
  return MASKS.reduce((masked, { pattern, mask }) => masked.replace(pattern, mask), text)
}

const MASKS = SECRET_SHAPES.map(({ pattern, mask }) => ({
  pattern: new RegExp(pattern, `${pattern.flags}g`),
  mask,
}))

/** The kind of the first key or token found, or null. A text that merely names one holds none. */
export function findSecret(text: string): string | null {
  return KEYS_AND_TOKENS.find(({ pattern }) => pattern.test(text))?.kind ?? null
}
