import type { KelvoOS } from '../../shared/channels/bridge.ts'
import { isReplyToKnown, pickReplyTarget } from '../../shared/mail/reply-target.ts'
import type { MailMessage } from '../../shared/mail/types.ts'
import type { PushToast } from './mailbox-state.ts'

/**
 * Looks up who gets the reply to a thread by the messages that the operator sees of it: a newer one in the
 * store may name somebody else. One that was stored without its Reply-To fields is fetched again first.
 */
export async function findRecipients(
  bridge: Pick<KelvoOS, 'mailThread' | 'mailSync'>,
  pushToast: PushToast,
  threadId: string,
  owner: string,
  seen: readonly MailMessage[] | null,
): Promise<string> {
  const read = async () => {
    const answer = await bridge.mailThread(threadId).catch(() => null)
    return answer?.ok ? answer.thread.messages : null
  }
  const known = seen ?? (await read())
  let messages = known
  if (!messages || !isReplyToKnown(messages)) {
    const fetched = await bridge.mailSync({ threadId }).catch(() => null)
    if (fetched?.ok) {
      const stored = (await read()) ?? []
      messages = stored.filter(({ id }) => !known || known.some((one) => one.id === id))
    } else {
      const reason = "Gmail can't be asked whether the sender wants answers at another address."
      pushToast('Check whom this answer goes to.', 'warn', reason)
    }
  }
  return pickReplyTarget(messages ?? [], owner)
    .map(({ address }) => address)
    .join(', ')
}
