import { addressParser, type Mailbox } from 'postal-mime'

/** Characters that can't be seen or that turn text around: they make an address read like another. */
const UNSEEN = /[\p{C}\p{Default_Ignorable_Code_Point}]/gu

export function withoutUnseen(addresses: string): string {
  return addresses.replace(UNSEEN, '')
}

const LINE_OR_CELL = /[\t\n\v\f\r\u0085\u2028\u2029]/

/** Typed or pasted recipients. Lines and the cells of a table become a list with commas. */
export function typedAddresses(typed: string): string {
  if (!LINE_OR_CELL.test(typed)) return withoutUnseen(typed)
  const entries = typed.split(LINE_OR_CELL).map((entry) => entry.trim().replace(/[,;]$/, ''))
  return entries.map(withoutUnseen).filter(Boolean).join(', ')
}

/** Everybody in a header, also without an address: programs that write may give only a name. */
export function parseSenders(header: string): Mailbox[] {
  return addressParser(header, { flatten: true })
    .filter(({ name, address }) => name || address)
    .map(({ name, address = '' }) => ({ name, address: withoutUnseen(address) }))
}

/** Whom a header names: From, To, Reply-To and their like. Names without an address are left out. */
export function parseAddresses(header: string): Mailbox[] {
  return parseSenders(header).filter(({ address }) => address.includes('@'))
}

/**
 * Takes the names out of a list of recipients. The list stays as written where somebody could be left
 * out or taken for another.
 */
export function bareAddresses(written: string): string {
  const people = parseSenders(written)
  // Without quotes or semicolons, what stands before a comma may be somebody without an address.
  const isOneName = (name: string) =>
    !name.includes(',') || written.includes(';') || written.includes(`"${name}"`)
  const isSure = people.every(
    ({ name, address }) =>
      address && written.includes(address) && !name.includes('@') && isOneName(name),
  )
  return isSure ? people.map(({ address }) => address).join(', ') : written.trim()
}

/** A person as mail headers write them, with quotes around a name that needs them. */
export function writtenAddress({ name, address }: Mailbox): string {
  if (!name) return address
  const isPlain = !/["(),.:;<>@[\]\\]/.test(name)
  return `${isPlain ? name : `"${name.replace(/["\\]/g, '\\$&')}"`} <${address}>`
}

/** The usual form of a sender, read fast: the mail list asks for every address at each key press. */
const PLAIN_SENDER = /^(?:[^"<>(),:;@\\]*<)?([\w.!#$%&'*+/=?^`{|}~-]+@[\w.-]+)>?$/

/** The address of one person, in small letters; empty when there is none. */
export function extractAddress(value: string): string {
  const [, plain] = PLAIN_SENDER.exec(value) ?? []
  if (plain) return plain.toLowerCase()
  // An earlier version cut participants at commas within quotes too, and left the end of a name.
  const [person] = parseAddresses(value.replace(/^[^"<@]*"(?=\s*<[^"]*$)/, ''))
  return person?.address.toLowerCase() ?? ''
}

export function mailAddressDomain(value: string): string {
  const address = extractAddress(value)
  return address.slice(address.lastIndexOf('@') + 1)
}

export function senderDisplayName(value: string): string {
  const name = value
    .replace(/<[^<>]*>|"/g, '')
    .trim()
    .replace(/^'(.*)'$/, '$1')
  return name || extractAddress(value).split('@')[0] || value.replace(/[<>]/g, '').trim()
}

/** Each participant once, with the name where one is known: replies go to bare addresses. */
export function distinctPeople(participants: readonly string[]): string[] {
  const people = new Map<string, string>()
  for (const person of participants) {
    const address = extractAddress(person)
    const known = people.get(address || person)
    if (known === undefined || senderDisplayName(known).toLowerCase() === address) {
      people.set(address || person, person)
    }
  }
  return [...people.values()]
}

/** The address of the person a thread is with; empty when nobody in it has one. */
export function firstOtherAddress(participants: unknown, owner: string): string {
  return otherThreadParticipants(participants, owner).map(extractAddress).find(Boolean) ?? ''
}

/** Everyone in a thread but the owner of the mailbox; with nobody else in it, the owner. */
export function otherThreadParticipants(participants: unknown, owner: string): string[] {
  if (!Array.isArray(participants)) return []
  if (!owner) return participants
  const others = participants.filter((one) => extractAddress(one) !== owner)
  return others.length > 0 ? others : participants
}
