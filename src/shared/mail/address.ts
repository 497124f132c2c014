/** One bare address. Each character has one way to match, so that long senders cost no more. */
export const EMAIL_RE = /^[^\s@<>,;"']+@[^\s@<>,;"'][^\s@<>,;"'.]*\.[^\s@<>,;"']+$/

/** A word that reads like an address, anywhere in a text. */
const ADDRESS_WORD = /(?<![\w.%+-])[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}/i

/** The address of `Name <address>`. */
function angledAddress(value: string): string {
  for (const [, inside = ''] of value.matchAll(/<([^<>\s]+)>/g)) {
    if (inside.includes('@')) return inside.toLowerCase()
  }
  return ''
}

/** The address that a header names for certain; empty when there is none. */
export function extractAddress(value: string): string {
  const bare = value.trim()
  return angledAddress(value) || (EMAIL_RE.test(bare) ? bare.toLowerCase() : '')
}

/** The best guess at an address, for what is shown. */
export function extractEmailAddress(value: string): string {
  return angledAddress(value) || (ADDRESS_WORD.exec(value)?.[0].toLowerCase() ?? '')
}

export function mailAddressDomain(value: string): string {
  const address = extractEmailAddress(value)
  return address.slice(address.lastIndexOf('@') + 1)
}

export function senderDisplayName(value: string): string {
  const name = value.replace(/<[^<>]*>|["']/g, '').trim()
  return name || extractEmailAddress(value).split('@')[0] || value.trim()
}

/** Each once, by name where one is known: an answer goes to the bare address of whoever wrote. */
export function distinctPeople(participants: readonly string[]): string[] {
  const people = new Map<string, string>()
  for (const person of participants) {
    const address = extractEmailAddress(person)
    const known = people.get(address || person)
    if (known === undefined || senderDisplayName(known).toLowerCase() === address) {
      people.set(address || person, person)
    }
  }
  return [...people.values()]
}

/** Whom a thread is with. The name of "Lee, Ann" counts as two people, of whom one has the address. */
export function firstOtherAddress(participants: unknown, owner: string): string {
  return otherThreadParticipants(participants, owner).map(extractEmailAddress).find(Boolean) ?? ''
}

/** Everyone but the owner of the mailbox; with nobody else in it, the owner. */
export function otherThreadParticipants(participants: unknown, owner: string): string[] {
  if (!Array.isArray(participants)) return []
  if (!owner) return participants
  const others = participants.filter((one) => extractEmailAddress(one) !== owner)
  return others.length > 0 ? others : participants
}
