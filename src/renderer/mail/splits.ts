import {
  extractAddress,
  mailAddressDomain,
  otherThreadParticipants,
} from '../../shared/mail/address.ts'
import type { MailThreadMeta } from '../../shared/mail/types.ts'
import { textList } from '../../shared/values.ts'
import { pageState } from '../page-state.ts'
import { createStoredRecord } from '../workbench/stored-record.ts'

/** In the order of their tabs and keys. */
export const MAIL_SPLITS = [
  { id: 'vip', label: 'VIP' },
  { id: 'team', label: 'Team' },
  { id: 'calendar', label: 'Calendar' },
  { id: 'feed', label: 'The Feed' },
  { id: 'important', label: 'Important' },
] as const
export type MailSplitId = (typeof MAIL_SPLITS)[number]['id']

const MAIL_VIP_KEY = 'orrelin-os.mail.vip.v1'
const CALENDAR_INVITE_SUBJECT_PATTERN =
  /^(?:(?:updated )?invitation|accepted|declined|tentatively accepted|cancell?ed event)\b/i
const GMAIL_FEED_CATEGORIES = [
  'CATEGORY_PROMOTIONS',
  'CATEGORY_UPDATES',
  'CATEGORY_FORUMS',
  'CATEGORY_SOCIAL',
]
const INTERNAL_MAIL_DOMAINS: ReadonlySet<string> = new Set(
  (pageState.read('orrelin.internalDomains') ?? '')
    .split(',')
    .map((domain) => domain.trim().toLowerCase())
    .filter(Boolean),
)

interface SplitRules {
  /** In small letters. */
  owner: string
  /** Addresses and whole domains. */
  vips: ReadonlySet<string>
  internalDomains?: ReadonlySet<string>
}

export function isVipThread(
  { participants }: Pick<MailThreadMeta, 'participants'>,
  { owner, vips }: SplitRules,
): boolean {
  if (vips.size === 0) return false
  return otherThreadParticipants(participants, owner).some(
    (one) => vips.has(extractAddress(one)) || vips.has(mailAddressDomain(one)),
  )
}

/** The first rule that holds decides. */
export function classifyMailSplit(
  thread: Pick<MailThreadMeta, 'participants' | 'subject' | 'labels'>,
  rules: SplitRules,
): MailSplitId {
  const { owner, internalDomains = INTERNAL_MAIL_DOMAINS } = rules
  const others = otherThreadParticipants(thread.participants, owner)
  if (isVipThread(thread, rules)) return 'vip'
  if (others.some((one) => internalDomains.has(mailAddressDomain(one)))) return 'team'
  if (CALENDAR_INVITE_SUBJECT_PATTERN.test(thread.subject)) return 'calendar'
  return thread.labels.some((label) => GMAIL_FEED_CATEGORIES.includes(label)) ? 'feed' : 'important'
}

type SplitThreads = Record<MailSplitId, MailThreadMeta[]>

export function groupThreadsBySplit(
  threads: readonly MailThreadMeta[],
  rules: SplitRules,
): SplitThreads {
  const groups: SplitThreads = { vip: [], team: [], calendar: [], feed: [], important: [] }
  for (const thread of threads) groups[classifyMailSplit(thread, rules)].push(thread)
  return groups
}

export const storedVips = createStoredRecord(MAIL_VIP_KEY, (stored) =>
  textList(stored).map((entry) => entry.toLowerCase()),
)
