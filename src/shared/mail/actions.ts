import { record, text } from '../values.ts'
import { withoutUnseen } from './address.ts'

/** Also guards the name of a thread's file: no other character can reach a path. Never widen it. */
export const THREAD_ID_RE = /^[A-Za-z0-9_-]{8,64}$/
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what a label may not hold.
const MAIL_LABEL_RE = /^[^\x00-\x1f\x7f]{1,100}$/
/**
 * One bare address. Each character has one way to match, so that long senders cost no more. Some servers
 * decode what begins with "=?", and then deliver to somebody else.
 */
const EMAIL_RE =
  /^(?!.*=\?)(?:[^\s@<>,;"]+|"(?:[^"\\\r\n,]|\\[^\r\n,])+")@[^\s@<>,;"'][^\s@<>,;"'.]*\.[^\s@<>,;"']+$/
const MAIL_SUBJECT_MAX = 500
const BODY_CAP = 262_144

const THREAD_CHANGES = ['archive', 'mark-read', 'mark-unread', 'star', 'unstar', 'trash'] as const
export type ThreadChange = (typeof THREAD_CHANGES)[number]

/** Who else gets a message, as lists with commas. */
interface Copies {
  cc?: string
  bcc?: string
}

/** What the operator can do to the mailbox, checked. */
export type MailAction =
  | { action: ThreadChange; threadId: string }
  | { action: 'label-add' | 'label-remove'; threadId: string; label: string; create?: boolean }
  | ({ action: 'send-reply'; threadId: string; body: string; to?: string } & Copies)
  | ({ action: 'send-new'; to: string; subject: string; body: string } & Copies)

type Asked<Action> = Action extends MailAction
  ? [action: Action['action'], fields: Omit<Action, 'action'>]
  : never
/** A mail action as a page sends it: its name, then its fields. */
export type MailRequest = Asked<MailAction>

/** Checks a mail action from a page or a script. Throws the code of the first fault. */
export function readMailAction(name: unknown, given: unknown): MailAction {
  const fields = record(given)
  const action = text(name)
  if (isThreadChange(action)) return { action, threadId: threadId(fields) }
  if (action === 'label-add' || action === 'label-remove') {
    const target = threadId(fields)
    const label = text(fields.label)
    if (!MAIL_LABEL_RE.test(label)) throw new Error('bad-label')
    const create = action === 'label-add' && fields.create === true
    return { action, threadId: target, label, create }
  }
  if (action === 'send-reply') {
    const target = threadId(fields)
    return { action, threadId: target, ...addressLists(fields), body: body(fields) }
  }
  if (action === 'send-new') {
    const to = validateAddressList(fields, 'to')
    if (!to) throw new Error('bad-address-list:--to')
    const subject = typeof fields.subject === 'string' ? fields.subject : ''
    if (!subject.trim()) throw new Error('missing-subject')
    if (subject.length > MAIL_SUBJECT_MAX) throw new Error('subject-too-long')
    return { action, subject, ...addressLists(fields), to, body: body(fields) }
  }
  throw new Error('unknown-action')
}

function isThreadChange(action: string): action is ThreadChange {
  return (THREAD_CHANGES as readonly string[]).includes(action)
}

function threadId(fields: Record<string, unknown>): string {
  const id = text(fields.threadId)
  if (!THREAD_ID_RE.test(id)) throw new Error('bad-thread-id')
  return id
}

function addressLists(fields: Record<string, unknown>) {
  const lists = (['to', 'cc', 'bcc'] as const).map((name) => [
    name,
    validateAddressList(fields, name),
  ])
  return Object.fromEntries(lists.filter(([, list]) => list)) as Copies & { to?: string }
}

function validateAddressList(fields: Record<string, unknown>, name: 'to' | 'cc' | 'bcc'): string {
  const list = fields[name] ?? ''
  const isValid = typeof list === 'string' && list.split(',').every(isAddress)
  if (list !== '' && !isValid) throw new Error(`bad-address-list:--${name}`)
  return list as string
}

function isAddress(written: string): boolean {
  const address = written.trim()
  return EMAIL_RE.test(address) && address === withoutUnseen(address)
}

function body(fields: Record<string, unknown>): string {
  const written = fields.body
  if (typeof written !== 'string' || !written.trim()) throw new Error('missing-body')
  if (written.length > BODY_CAP) throw new Error('body-too-large')
  return written
}
