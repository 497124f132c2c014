import { expect, test } from 'vitest'
import { processorTime } from '../test-process.ts'
import { redact } from './redact.ts'

const KEY = `sk-${'a1_-'.repeat(3)}`

test.each([
  ['run MY_TOKEN=abc now', 'run MY_TOKEN=[redacted] now'],
  ['--api-key=abc monkey=1', '--api-key=[redacted] monkey=[redacted]'],
  [`A_SECRET="two \\" words" B_KEY='two words' rest`, 'A_SECRET=[redacted] B_KEY=[redacted] rest'],
  ['{"run":"A_KEY=\\"two words\\" rest"}', '{"run":"A_KEY=[redacted] rest"}'],
  ['TOKEN = abc', 'TOKEN = abc'],
  ['FOO=TOKEN=abc', 'FOO=TOKEN=[redacted]'],
  ['Authorization: bearer a.b/c= rest', 'Authorization: bearer [redacted] rest'],
  ['AUTH_HEADER=Bearer abc', 'AUTH_HEADER=[redacted] [redacted]'],
  ['postgres://me:p@ss:w@host:5432/db', 'postgres://me:[REDACTED]@host:5432/db'],
  ['http://localhost:5173/a@b', 'http://localhost:5173/a@b'],
  [`x ${KEY} y`, 'x [redacted-openai-key] y'],
  [KEY.slice(0, -1), KEY.slice(0, -1)],
  [`pushed with gh${'p_'}${'Ab1'.repeat(8)}`, 'pushed with [REDACTED-TOKEN]'],
  [null, ''],
])('%s', (text, masked) => {
  expect(redact(text)).toBe(masked)
})

test('long runs without a secret cost no time', () => {
  const runs = ['a'.repeat(1e6), 'KEY'.repeat(3e5), '://'.repeat(3e5)]
  expect(processorTime(() => runs.forEach(redact))).toBeLessThan(2000)
})
