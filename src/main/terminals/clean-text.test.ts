import { expect, test } from 'vitest'
import { scrubEnvSecrets } from '../application/programs/scrub-env.ts'
import { findSecret } from '../application/storage/secret-shapes.ts'
import { processorTime } from '../application/test-process.ts'
import { scrubLines, scrubSecrets } from './clean-text.ts'

// Put together here so that no scanner takes this file for a leak.
const body = 'Ab1'.repeat(8)
const pem = (part: string) => `-----${part} RSA PRIVATE KEY-----`
const keysAndTokens: [string, string, string][] = [
  ['an API key', `sk${'-'}${body}`, '[REDACTED-KEY]'],
  ['a coloured key', `\x1b[1;33msk${'-'}${body}`, '\x1b[1;33m[REDACTED-KEY]'],
  ['a payment key', `sk_${'live'}_${body}`, '[REDACTED-KEY]'],
  ['a fine-grained token', `github${'_pat_'}${body}`, '[REDACTED-TOKEN]'],
  ['a repository token', `gh${'p_'}${body}`, '[REDACTED-TOKEN]'],
  ['a key behind a word', `xs${'k-'}proj-${body.repeat(2)}`, 'x[REDACTED-KEY]'],
  ['a webhook secret', `wh${'sec_'}${body}`, '[REDACTED-KEY]'],
  ['a GitLab token', `gl${'pat-'}${body}.01.${body}`, '[REDACTED-TOKEN]'],
  ['a chat token', `xox${'b-'}${body}`, '[REDACTED-TOKEN]'],
  ['a chat app token', `xap${'p-1-'}A0-12-${body}`, '[REDACTED-TOKEN]'],
  [
    'a webhook',
    `https://hooks.${'slack'}.com/services/T0/B0/${body}`,
    'https://[REDACTED-WEBHOOK]',
  ],
  ['a cloud key id', `AK${'IA'}${'A1'.repeat(8)}`, '[REDACTED-AWS]'],
  ['a temporary cloud key id', `AS${'IA'}${'A1'.repeat(8)}`, '[REDACTED-AWS]'],
  ['a Google key', `AI${'za'}${'Ab_-1'.repeat(7)}`, '[REDACTED-KEY]'],
  ['a Google client secret', `GOC${'SPX-'}${body}`, '[REDACTED-KEY]'],
  ['a Google access token', `ya${'29.'}a0${body}`, '[REDACTED-TOKEN]'],
  ['an npm token', `np${'m_'}${'Ab1'.repeat(12)}`, '[REDACTED-TOKEN]'],
  ['a PyPI token', `py${'pi-'}AgEI${body}`, '[REDACTED-TOKEN]'],
  ['a SendGrid key', `S${'G.'}${body.slice(2)}.${'a'.repeat(43)}`, '[REDACTED-KEY]'],
  ['a DigitalOcean token', `do${'p_v1_'}${'0af1'.repeat(16)}`, '[REDACTED-TOKEN]'],
  ['a Hugging Face token', `h${'f_'}${'Ab'.repeat(17)}`, '[REDACTED-TOKEN]'],
  ['a Shopify token', `shp${'at_'}${'0af1'.repeat(8)}`, '[REDACTED-TOKEN]'],
  ['a Vault token', `hv${'s.'}${body}`, '[REDACTED-TOKEN]'],
  ['an age key', `AGE-SECRET-${'KEY-1'}${'Q2'.repeat(29)}`, '[REDACTED-KEY]'],
  ['a private key', `${pem('BEGIN')}\nabc\n${pem('END')}`, '[REDACTED-PRIVATE-KEY]'],
  ['a private key cut short', `${pem('BEGIN')}\nabc`, '[REDACTED-PRIVATE-KEY]'],
  ['a web token', `ey${'J'}${body}.ey${'J'}${body}.${body}`, '[REDACTED-JWT]'],
  [
    'an AWS secret',
    `aws_secret_access_key = ${'Ab1/'.repeat(10)}`,
    'aws_secret_access_key = [REDACTED]',
  ],
  [
    'a temporary AWS secret',
    `"SecretAccessKey": "${'Ab1+'.repeat(10)}"`,
    '"SecretAccessKey": "[REDACTED]"',
  ],
  ['an Azure key', `AccountKey=${'Ab'.repeat(43)}==;X=1`, 'AccountKey=[REDACTED];X=1'],
  ['a Twilio key', `S${'K'}${'0af1'.repeat(8)}`, '[REDACTED-KEY]'],
  ['a Telegram token', `${'1234567890'}:AA${'Ab1'.repeat(11)}`, '[REDACTED-TOKEN]'],
]
const signIns: [string, string, string][] = [
  ['a basic sign-in', `Authorization: Basic ${body}=`, 'Authorization: Basic [REDACTED]'],
  [
    'a bearer in JSON',
    `{"authorization":"Bearer ${body}"}`,
    '{"authorization":"Bearer [REDACTED]"}',
  ],
  ['a session cookie', `Cookie: a=1; session=${body}; b=2`, 'Cookie: a=1; session=[REDACTED]'],
  [
    'a client secret',
    `{\\"client_secret\\": \\"${body}\\"}`,
    '{\\"client_secret\\": \\"[REDACTED]\\"}',
  ],
  [
    'a netrc line',
    'machine a.test login me password hush1234',
    'machine a.test login me password [REDACTED]',
  ],
  ['a database command', 'mysqldump -u me -phush1234 shop', 'mysqldump -u me -p[REDACTED] shop'],
  ['a URL with a password', 'postgres://me:hush@db/x', 'postgres://me:[REDACTED]@db/x'],
]

test.each([...keysAndTokens, ...signIns])(
  'masks %s, and keeps it from children',
  (_, secret, masked) => {
    expect(scrubSecrets(`a ${secret}`)).toBe(`a ${masked}`)
    expect(scrubEnvSecrets({ HARMLESS: `a ${secret}`, MASKED: masked })).toEqual({ MASKED: masked })
  },
)

test('keys and tokens stop a commit; examples of addresses and sign-ins do not', () => {
  const stopping = (secrets: typeof signIns) => secrets.filter(([, secret]) => findSecret(secret))
  expect(stopping(keysAndTokens)).toEqual(keysAndTokens)
  expect(stopping(signIns)).toEqual([])
})

test.each([
  'risk-assessment-template-2026',
  'task-proj-review-of-the-second-quarter-for-all-customers.md',
  'http://localhost:5173/a@b',
  '["http://localhost:3000","me@example.com"]',
  'http://localhost:3000,me@example.com',
  `\`postgres://\${user}:\${password}@host\``,
  'postgres://me:$PASSWORD@host',
  'postgres://me:<password>@host',
  'aws_secret_access_key = <your secret>, aws_secret_access_key=$AWS_SECRET_ACCESS_KEY',
  `"integrity": "sha512-${'Ab'.repeat(43)}=="`,
  'Authorization: Basic dXNlcm5hbWU6cGFzc3dvcmQ=',
  'Authorization: Bearer eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9...',
  // biome-ignore lint/suspicious/noTemplateCurlyInString: code that holds no secret.
  'headers: { Authorization: `Bearer ${accessTokenOfShop2}` }, Authorization: Token YOUR_API_TOKEN_2',
  'client_secret: readClientSecretV2(file), clientSecret: "your-client-secret-2026"',
  'Cookie: session=abc123; theme=dark. The session cookie is set as session=<id>',
  'mysql -u root -p shop_2026, mysql -p$PASSWORD2026, mkdir -p src/2026/months',
  'password: hunter2hunter2',
  'TASK0af10af10af10af10af10af10af10af1, at 1234567890:AAPL',
])('%s holds no secret', (text) => {
  expect(findSecret(text)).toBeNull()
  expect(scrubEnvSecrets({ HARMLESS: text })).toEqual({ HARMLESS: text })
})

test('masks what stands behind a secret label when it is long enough', () => {
  expect(scrubSecrets('Password: abcdefghijkl')).toBe('Password: [REDACTED]')
  expect(scrubSecrets('Password: abcdefghijk')).toBe('Password: abcdefghijk')
  expect(scrubSecrets('DB_PASSWORD=a!b#c%dd')).toBe('DB_PASSWORD=[REDACTED]')
  expect(scrubSecrets('mysql -u me -phush shop')).toBe('mysql -u me -p[REDACTED] shop')
})

test('stays quick on hostile output', () => {
  const units = [
    'eyJ',
    'Cookie: ',
    'Cookie: sess=',
    'mysql ',
    'mysql -p',
    'machine a login ',
    'Authorization: Basic ',
    'password=',
    'client_secret=a1',
    '1234567890:AA',
    'SK0af1',
    'secret_access_key=',
    'aA1',
    'eyJaaaaaaaa.',
    'a:',
    'a://b:',
    '-----BEGIN ',
    'token ',
  ]
  const time = processorTime(() => {
    for (const unit of units) scrubSecrets(unit.repeat(400_000 / unit.length))
    scrubLines(Array(5000).fill('eyJaaaaa'.repeat(10)), 80)
  })
  expect(time).toBeLessThan(3000)
})

test('drops variables by name and by mark, and keeps the rest in order', () => {
  const dropped = {
    GH_TOKEN: '1',
    my_token: '1',
    MY_KEY: '1',
    DATABASE_URL: '1',
    CLAUDECODE: '1',
    CLAUDE_CODE_ENTRYPOINT: '1',
  }
  const kept = {
    PATH: '/bin',
    KEYBOARD_LAYOUT: 'de',
    MONKEY: '1',
    SSH_AUTH_SOCK: '/run/agent',
    CLAUDE_CONFIG_DIR: '/home/me',
    HOMEPAGE: 'http://me@host/',
    NUMBER: 7,
  }
  expect(Object.entries(scrubEnvSecrets({ ...dropped, ...kept }))).toEqual(Object.entries(kept))
})
