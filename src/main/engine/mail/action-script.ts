import { text } from 'node:stream/consumers'
import { type MailAction, readMailAction } from '../../../shared/mail/actions.ts'
import { errorMessage, record } from '../../../shared/values.ts'
import { performMailAction } from './actions.ts'
import { mapLimit } from './retry.ts'
import { answerWithin } from './script-answer.ts'

const AT_ONCE = 4

/**
 * `mail-action NAME [THREAD [LABEL [--create]]] [--json]`. Arguments are told by their place, whatever
 * they begin with. Mail to send comes as JSON by standard input, since everybody on the machine can read
 * arguments. So does the list of `mail-action all`.
 */
const [action = '', threadId, label, create] = process.argv.slice(2)
const readInput = async (): Promise<unknown> => JSON.parse(await text(process.stdin))

async function performOne() {
  const letter = action.startsWith('send-') ? record(await readInput()) : {}
  const given = { threadId, label, create: create === '--create', ...letter }
  return performMailAction(readMailAction(action, given))
}

/** Performs a list of actions, several threads at once, but those for one thread in their order. */
async function performAll() {
  const threads = new Map<unknown, MailAction[]>()
  for (const given of [await readInput()].flat()) {
    const fields = record(given)
    const request = readMailAction(fields.action, fields)
    threads.set(fields.threadId, [...(threads.get(fields.threadId) ?? []), request])
  }
  await mapLimit([...threads.values()], AT_ONCE, async (requests) => {
    for (const request of requests) await performMailAction(request)
  })
  return { ok: true }
}

answerWithin(action === 'all' ? 120_000 : 30_000, async () => {
  try {
    return await (action === 'all' ? performAll() : performOne())
  } catch (error) {
    return { ok: false, error: errorMessage(error) }
  }
})
