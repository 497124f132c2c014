import type { PersonaChatMessage } from './messages.ts'
import { isStoredAlike } from './transcript.ts'

interface Versions {
  /** The messages that both windows began from. */
  base: readonly PersonaChatMessage[]
  own: readonly PersonaChatMessage[]
  theirs: readonly PersonaChatMessage[]
  /** Whether a message stays here, even if another window removed it. */
  isHeld: (id: string) => boolean
}

/** Merges two windows' messages: the changes of both hold. Where both changed one, `own` counts. */
export function mergeMessages({ base, own, theirs, isHeld }: Versions): PersonaChatMessage[] {
  const before = byId(base)
  const mine = byId(own)
  const merged = theirs.flatMap((message) => {
    const ownOne = mine.get(message.id)
    if (!ownOne) return before.has(message.id) ? [] : message
    const isNewer = ownOne !== before.get(message.id)
    return isNewer || isStoredAlike(ownOne, message) ? ownOne : message
  })
  const placeOf = (message?: PersonaChatMessage) => merged.findIndex(({ id }) => id === message?.id)
  own.forEach((message, at) => {
    const isGone = before.has(message.id) && !isHeld(message.id)
    if (isGone || placeOf(message) >= 0) return
    if (message.kind === 'reply' && at > 0) {
      // A reply stands behind its question, and goes with it.
      const question = placeOf(own[at - 1])
      if (question >= 0) merged.splice(question + 1, 0, message)
      return
    }
    const next = own
      .slice(at + 1)
      .map(placeOf)
      .find((place) => place >= 0)
    merged.splice(next ?? merged.length, 0, message)
  })
  return merged
}

const byId = (messages: readonly PersonaChatMessage[]) =>
  new Map(messages.map((message) => [message.id, message]))
