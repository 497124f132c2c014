import { firstOtherAddress } from '../../shared/mail/address.ts'
import type { MailThreadMeta } from '../../shared/mail/types.ts'
import { useStore } from '../workbench/store.ts'
import type { PushToast } from './mailbox-state.ts'
import { storedVips } from './splits.ts'

/** The senders whose mail comes first. */
export function useVips(pushToast: PushToast) {
  const vips = useStore(storedVips)

  function toggleVip(thread: Pick<MailThreadMeta, 'participants'> | null, owner: string) {
    if (!thread) return pushToast('Select a thread first.', 'warn')
    const address = firstOtherAddress(thread.participants, owner)
    if (!address) return pushToast('No sender address found.', 'warn')
    const isVip = vips.includes(address)
    storedVips.change((vips) => {
      const others = vips.filter((vip) => vip !== address)
      return isVip ? others : [...others, address].sort()
    })
    pushToast(isVip ? `${address} removed from VIP.` : `${address} added to VIP.`)
  }

  return { vips, toggleVip }
}
