import { expect, it } from 'vitest'
import { readMailAction } from './actions.ts'
import {
  bareAddresses,
  distinctPeople,
  extractAddress,
  mailAddressDomain,
  otherThreadParticipants,
  senderDisplayName,
  typedAddresses,
} from './address.ts'
import { pickReplyTarget } from './reply-target.ts'

const threadId = 'thread-1'
const letter = { to: 'a@b.example', subject: 'Hi', body: ' x ' }

it.each([
  ['delete', {}, 'unknown-action'],
  ['archive', { threadId: '../../x' }, 'bad-thread-id'],
  ['label-add', { threadId, label: 'a\nb' }, 'bad-label'],
  ['send-reply', { threadId, body: ' \n' }, 'missing-body'],
  ['send-reply', { threadId, body: 'x'.repeat(262_145) }, 'body-too-large'],
  ['send-reply', { threadId, body: 'x', cc: 'a@b.example,' }, 'bad-address-list:--cc'],
  ['send-reply', { threadId, body: 'x', cc: ['a@b.example'] }, 'bad-address-list:--cc'],
  ['send-new', { ...letter, to: 'Ann <a@b.example>' }, 'bad-address-list:--to'],
  ['send-new', { ...letter, to: '' }, 'bad-address-list:--to'],
  // It reads like "pay@bank.example".
  ['send-new', { ...letter, to: 'pay@\u202eelpmaxe.knab' }, 'bad-address-list:--to'],
  ['send-new', { ...letter, to: '=?utf-8?q?eve=40c.example=2C?=@b.example' }, 'bad-address-list'],
  ['send-new', { ...letter, subject: '  ' }, 'missing-subject'],
  ['send-new', { ...letter, subject: 'x'.repeat(501) }, 'subject-too-long'],
])('refuses %s with %j', (action, fields, error) => {
  expect(() => readMailAction(action, fields)).toThrow(error)
})

it.each(["pat.o'brien@b.example", 'r&d@b.example', 'a+b/c=d@b.example', '"pat lee"@b.example'])(
  'writes to %s',
  (to) => expect(readMailAction('send-new', { ...letter, to })).toMatchObject({ to }),
)

const me = 'dana@b.example'
const ann = { from: 'Ann <ann@c.example>', to: me }
const form = { from: 'noreply@forms.example', to: me, replyTo: '"Diaz, Carla" <Carla@c.example>' }
const daemon = { from: 'Mail Delivery System <MAILER-DAEMON>', to: me }
const own = { from: me, to: 'ben@c.example, Kim <kim@c.example>', labels: ['SENT'] }
it.each([
  ['the newest sender', [ann, { ...ann, from: "o'brien@c.example" }], "o'brien@c.example"],
  ['whom a form names', [ann, form], 'Carla@c.example'],
  ["a form in the owner's name", [{ ...form, from: me }], 'Carla@c.example'],
  [
    "a form that sends by the owner's account",
    [{ ...form, from: me, labels: ['SENT', 'INBOX'] }],
    'Carla@c.example',
  ],
  [
    'everybody a letter names',
    [{ ...form, replyTo: `a@c.example, ${me}, b@c.example` }],
    'a@c.example, b@c.example',
  ],
  ['as an address reads', [{ ...form, replyTo: '\u202acarla@c.example\u200b' }], 'carla@c.example'],
  ['the sender who names the owner', [{ ...ann, replyTo: me }], 'ann@c.example'],
  [
    'past an answer from an alias',
    [ann, { ...own, from: 'sales@b.example', replyTo: 'office@b.example' }],
    'ann@c.example',
  ],
  ['whom the owner wrote to', [own, { ...own, to: `${me}, ben@c.example` }], 'ben@c.example'],
  ['a note to oneself', [{ ...own, to: me }], me],
  ['nobody for a program without an address', [daemon], ''],
  ['nobody for one that writes to an alias', [{ ...daemon, to: 'sales@b.example' }], ''],
  [
    'whom a letter that came back went to',
    [{ ...own, to: 'ben@c.example' }, daemon],
    'ben@c.example',
  ],
  ['past a program without an address', [ann, daemon], 'ann@c.example'],
])('answers %s', (_name, letters, recipients) => {
  const messages = letters.map((one) => ({ labels: ['INBOX'], ...one }))
  const found = pickReplyTarget(messages, 'Dana@b.example')
  expect(found.map(({ address }) => address).join(', ')).toBe(recipients)
})

it('takes a thousand addresses, creates a label only for a plain yes, and leaves a body as it is', () => {
  const to = Array.from({ length: 1000 }, (_, number) => `p${number}@b.example`).join(', ')
  expect(readMailAction('send-new', { ...letter, to, cc: '' })).toEqual({
    ...letter,
    action: 'send-new',
    to,
  })
  expect(readMailAction('label-add', { threadId, label: '--create', create: 'yes' })).toEqual({
    action: 'label-add',
    threadId,
    label: '--create',
    create: false,
  })
})

it.each([
  ['Ann Lee <Ann@B.example>', 'ann@b.example', 'Ann Lee', 'b.example'],
  ['"Lee, Ann" <ann@b.example>', 'ann@b.example', 'Lee, Ann', 'b.example'],
  ['ann@b.example', 'ann@b.example', 'ann@b.example', 'b.example'],
  ['<ann@b.example>', 'ann@b.example', 'ann', 'b.example'],
  ['write to ann@b.example!', 'ann@b.example', 'write to ann@b.example!', 'b.example'],
  ["Pat O'Brien <pat.o'brien@b.example>", "pat.o'brien@b.example", "Pat O'Brien", 'b.example'],
  ["o'brien@b.example", "o'brien@b.example", "o'brien@b.example", 'b.example'],
  ['r&d@b.example (R&D)', 'r&d@b.example', 'r&d@b.example (R&D)', 'b.example'],
  [
    '"ann@b.example <ann@b.example>" <eve@c.example>',
    'eve@c.example',
    'ann@b.example',
    'c.example',
  ],
  ['"ann@b.example, \\"" <eve@c.example>', 'eve@c.example', 'ann@b.example, \\', 'c.example'],
  // Cut off "Lee, Ann".
  ['Ann" <ann@b.example>', 'ann@b.example', 'Ann', 'b.example'],
  ['Ann', '', 'Ann', ''],
  ['Mail System <MAILER-DAEMON>', '', 'Mail System', ''],
  ['<MAILER-DAEMON>', '', 'MAILER-DAEMON', ''],
  ['', '', '', ''],
])('reads %j', (value, address, name, domain) => {
  expect([extractAddress(value), senderDisplayName(value), mailAddressDomain(value)]).toEqual([
    address,
    name,
    domain,
  ])
})

it.each([
  ['ann@b.example\nben@b.example\n', 'ann@b.example, ben@b.example'],
  [
    'ann@b.example,\r\n ben@b.example;\r\n\r\nkim@b.example',
    'ann@b.example, ben@b.example, kim@b.example',
  ],
  ['ann@b.example\nHarbor', 'ann@b.example, Harbor'],
  ['ann@b.example\tben@b.example', 'ann@b.example, ben@b.example'],
  // Somebody is about to type the next one.
  ['ann@b.example, ', 'ann@b.example, '],
  ['ann@b.exam\u200bple', 'ann@b.example'],
])('takes %j as a list', (typed, addresses) => {
  expect(typedAddresses(typed)).toBe(addresses)
})

const two = 'ann@b.example, kim@b.example'
it.each([
  ['ann@b.example; kim@b.example,', two],
  ['Ann Lee <ann@b.example>, "Lee, Kim" <kim@b.example>', two],
  ['Lee, Ann <ann@b.example>; Lee, Kim <kim@b.example>;', two],
  ['ann@b.example, Harbor', null],
  ['ann@b.example, Harbor, Kim <kim@b.example>', null],
  ['ann@b.example kim@b.example', null],
  ['ann@b.example <kim@b.example>', null],
  ['=?utf-8?q?kim=40b.example=2C?=@b.example', null],
])('sends what is for %j to nobody but those it names', (written, addresses) => {
  expect(bareAddresses(written)).toBe(addresses ?? written)
})

it('leaves the owner out of a thread, unless there is nobody else', () => {
  const [me, other] = ['Me <ME@b.example>', 'a@b.example']
  expect(otherThreadParticipants([me, other], 'me@b.example')).toEqual([other])
  expect(otherThreadParticipants([me], 'me@b.example')).toEqual([me])
  expect(otherThreadParticipants([me, other], '')).toEqual([me, other])
  expect(otherThreadParticipants(undefined, '')).toEqual([])
})

it('names everybody once', () => {
  const [ann, me] = ['Ann <ann@b.example>', '<me@b.example>']
  const people = ['ann@b.example', me, ann, 'ANN@b.example', 'Me <me@b.example>', '"Lee', 'Lee']
  expect(distinctPeople(people)).toEqual([ann, me, '"Lee', 'Lee'])
})

it.each(['<', '@', 'a', 'a.', '<a@'])('reads a sender of a million %j in one walk', (piece) => {
  const value = `a@${piece.repeat(1_000_000)}`
  for (const read of [extractAddress, senderDisplayName]) {
    expect(read(value).length).toBeLessThanOrEqual(value.length)
  }
})
