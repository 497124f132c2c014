import type { IncomingMessage } from 'node:http'
import { startTimeLimit, systemClock } from '../application/clock.ts'

export interface Outgoing {
  method: string
  headers?: Record<string, string>
  body?: string
  signal?: AbortSignal
}

const LIMIT_MS = 30_000

/**
 * One request and its whole answer, whatever its status. Built on the plain client: loading `fetch`
 * takes longer than most of the scripts that come through here run. Redirects aren't followed, as
 * nobody else is to get what was meant for the provider.
 */
export async function sendRequest(
  address: URL,
  { body, signal, ...options }: Outgoing,
): Promise<{ status: number; contents: string }> {
  const { request } = await (address.protocol === 'http:'
    ? import('node:http')
    : import('node:https'))
  return new Promise((resolve, reject) => {
    const sending = request(address, { ...options, signal }, (answer) => {
      readAll(answer).then(
        (contents) => resolve({ status: answer.statusCode ?? 0, contents }),
        fail,
      )
    })
    const tooLong = `${address.hostname} didn't answer within ${LIMIT_MS / 1000} s`
    const cancelLimit = startTimeLimit(systemClock, LIMIT_MS, () =>
      sending.destroy(new Error(tooLong)),
    )
    const fail = (error: NodeJS.ErrnoException) => {
      // When all addresses of a host fail, Node's error has no message.
      error.message ||= `${address.hostname} can't be reached (${error.code})`
      if (error.message === 'aborted') error.message = `${address.hostname} cut its answer off`
      reject(error)
    }
    sending.once('error', fail)
    sending.once('close', cancelLimit)
    sending.end(body)
  })
}

/** Fails when the answer is cut off. */
async function readAll(answer: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of answer) chunks.push(chunk)
  return Buffer.concat(chunks).toString('utf8')
}
