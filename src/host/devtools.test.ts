import { PassThrough } from 'node:stream'
import { expect, test } from 'vitest'
import { writeMessage } from './cbor.ts'
import { connectDevTools } from './devtools.ts'

test('a flood of messages keeps its order and lets other work in between', async () => {
  const [input, output] = [new PassThrough(), new PassThrough()]
  const heard: number[] = []
  let turns = 0
  const turn = setInterval(() => {
    turns += 1
  }, 0)
  const wanted = Array.from({ length: 60 }, (_, index) => index)
  await new Promise<void>((done) => {
    connectDevTools(input, output).browser.on('Runtime.bindingCalled', ({ executionContextId }) => {
      const end = performance.now() + 2
      while (performance.now() < end) {
        // As a handler does that writes a file.
      }
      heard.push(executionContextId)
      if (heard.length === wanted.length) done()
    })
    const messages = wanted.map((executionContextId) =>
      writeMessage({ method: 'Runtime.bindingCalled', params: { executionContextId } }),
    )
    const flood = Buffer.concat(messages)
    // The second piece begins in the middle of a message.
    output.write(flood.subarray(0, 1000))
    output.write(flood.subarray(1000))
  })
  clearInterval(turn)
  expect(heard).toEqual(wanted)
  expect(turns).toBeGreaterThan(5)
})

test('what is too long to be heard costs nothing behind it', async () => {
  const [input, output] = [new PassThrough(), new PassThrough()]
  const heard: string[] = []
  const done = new Promise<void>((resolve) => {
    connectDevTools(input, output).browser.on('Runtime.bindingCalled', ({ payload }) => {
      heard.push(payload.slice(0, 9))
      if (payload === 'last') resolve()
    })
  })
  for (const payload of ['first', 'x'.repeat(101_000_000), 'last']) {
    output.write(writeMessage({ method: 'Runtime.bindingCalled', params: { payload } }))
  }
  await done
  expect(heard).toEqual(['first', 'last'])
})
