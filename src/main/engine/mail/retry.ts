import { setTimeout as wait } from 'node:timers/promises'
import { isRecord } from '../../../shared/values.ts'

const TRIES = 3
const BASE_WAIT_MS = 500
const JITTER_MS = 250
const LOST_CONNECTIONS = ['ECONNRESET', 'ETIMEDOUT', 'EAI_AGAIN', 'ENOTFOUND']

/** The HTTP status behind a failure, if there is one. */
export function statusOf(error: unknown): number | undefined {
  if (!isRecord(error)) return undefined
  const response = isRecord(error.response) ? error.response.status : undefined
  return [error.status, response, error.code].find((value) => typeof value === 'number')
}

/** Asks again after server errors and lost connections. Not for sending mail: it could go out twice. */
export async function withRetry<Result>(ask: () => Promise<Result>): Promise<Result> {
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await ask()
    } catch (error) {
      const status = statusOf(error) ?? 0
      const { code } = error as NodeJS.ErrnoException
      const mayPass =
        status === 429 || (status >= 500 && status <= 599) || LOST_CONNECTIONS.includes(code ?? '')
      if (!mayPass || attempt === TRIES - 1) throw error
      await wait(BASE_WAIT_MS * 2 ** attempt + Math.floor(Math.random() * JITTER_MS))
    }
  }
}

/** Works on up to `limit` items at once, in their order. */
export async function mapLimit<Item>(
  items: readonly Item[],
  limit: number,
  work: (item: Item) => Promise<void>,
): Promise<void> {
  const waiting = items.values()
  await Promise.all(
    Array.from({ length: limit }, async () => {
      for (const item of waiting) await work(item)
    }),
  )
}
