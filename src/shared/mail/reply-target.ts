import type { Mailbox } from 'postal-mime'
import { parseAddresses } from './address.ts'
import type { MailMessage } from './types.ts'

/** False until a thread that was synced before Reply-To was kept has been fetched again. */
export function isReplyToKnown(messages: readonly MailMessage[]): boolean {
  return messages.every(({ replyTo, optimistic }) => replyTo !== undefined || optimistic)
}

type Letter = Pick<MailMessage, 'labels' | 'from' | 'to' | 'replyTo'>

/**
 * Who gets the answer to a thread: whoever its newest letter from somebody else names for it, else
 * those the owner wrote to. Nobody where a program without an address wrote, and nobody else.
 */
export function pickReplyTarget(messages: readonly Letter[], owner: string): Mailbox[] {
  for (const letter of messages.toReversed()) {
    const correspondents = correspondentsOf(letter, owner)
    if (correspondents.length > 0) return correspondents
  }
  const own = messages.findLast(
    ({ labels, from }) =>
      labels.includes('SENT') || parseAddresses(from).some((one) => isOwn(one, owner)),
  )
  const recipients = parseAddresses(own?.to ?? '')
  const others = recipients.filter((one) => !isOwn(one, owner))
  return others.length > 0 ? others : recipients
}

/** Whom to answer for one letter: nobody for the owner's own, sent under whichever address. */
function correspondentsOf({ labels, from, to, replyTo = '' }: Letter, owner: string): Mailbox[] {
  const [named, senders] = [replyTo, from].map((header) =>
    parseAddresses(header).filter((one) => !isOwn(one, owner)),
  ) as [Mailbox[], Mailbox[]]
  if (labels.includes('SENT')) {
    // A form that sends by the owner's account writes to the owner, in somebody else's name.
    return parseAddresses(to).some((one) => isOwn(one, owner)) ? named : []
  }
  return named.length > 0 ? named : senders
}

function isOwn({ address }: Mailbox, owner: string): boolean {
  return address.toLowerCase() === owner.toLowerCase()
}
