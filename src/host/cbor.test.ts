import { expect, test } from 'vitest'
import { messageSize, readMessage, writeMessage } from './cbor.ts'

test.each([
  ['numbers', [0, 23, 24, 255, 65_536, 2 ** 31, 2 ** 53, -1, -24, -25, -(2 ** 31), 0.5, -1e300]],
  ['texts', ['', 'a'.repeat(23), 'a'.repeat(24), 'a'.repeat(70_000), 'Café – 日本 🙂', '\0"\\\n']],
  ['the rest', [null, true, false, [], {}, [[{ deep: [{}] }]]]],
])('%s come through', (_kind, values) => {
  const bytes = writeMessage({ values })
  expect(messageSize(bytes)).toBe(bytes.length)
  expect(readMessage(bytes)).toEqual({ values })
})

test('Chromium writes some values in other ways', () => {
  const text = Buffer.from('é€', 'utf16le')
  const bytes = Buffer.concat([
    Buffer.from('d8185a00000019', 'hex'),
    Buffer.from('bf', 'hex'),
    // A short number, a long one, and what JSON would hold as base64.
    Buffer.from('616118ff', 'hex'),
    Buffer.from('6162190100', 'hex'),
    Buffer.from('6163d643010203', 'hex'),
    Buffer.from('616444', 'hex'),
    text,
    Buffer.from('ff', 'hex'),
  ])
  expect(readMessage(bytes)).toEqual({ a: 255, b: 256, c: 'AQID', d: 'é€' })
})

test('what is undefined stays away, and bytes travel as they are', () => {
  const body = Uint8Array.of(1, 2, 3)
  expect(readMessage(writeMessage({ left: undefined, body }))).toEqual({ body: 'AQID' })
})

test('a message that ends too early is refused, wherever that is', () => {
  const bytes = writeMessage({ list: [1, { text: 'Café' }] })
  for (let size = 0; size < bytes.length; size += 1) {
    expect(() => readMessage(bytes.subarray(0, size))).toThrow()
  }
})
