import { describe, expect, it } from 'vitest'
import type { NotificationItem } from '../../shared/notifications/types.ts'
import {
  decisionKey,
  describeApproval,
  describeDecision,
  groupInbox,
  isNew,
  seenUpTo,
} from './inbox.ts'

function item(fields: Partial<NotificationItem>): NotificationItem {
  const own = {
    id: 'n',
    workspaceId: 'w',
    workspaceName: 'W',
    questionDigest: '',
    resolution: null,
  }
  return { ...own, ts: '2026-03-01T10:00:00.000Z', ...fields }
}

const told = (entries: { item: NotificationItem; count: number }[]) =>
  entries.map((entry) => `${entry.item.id} ×${entry.count}`)

describe('the groups', () => {
  it('hold what waits for the operator, and identical events of one day as one', () => {
    const { needsYou, activity } = groupInbox(
      [
        item({ id: 'held', approvalId: 'a', approval: { status: 'pending' } }),
        item({ id: 'new', title: 'Sync' }),
        item({ id: 'twin', requiresApproval: true, title: 'Send' }),
        item({ id: 'twin 2', requiresApproval: true, title: 'Send' }),
        item({ id: 'twin 2', workspaceId: 'other', requiresApproval: true, title: 'Pay' }),
        item({ id: 'twin 2', questionDigest: 'more', requiresApproval: true, title: 'Send all' }),
        item({ id: 'same day', title: 'Sync' }),
        item({ id: 'done', requiresApproval: true, approval: { status: 'approved' } }),
        item({ id: 'day before', title: 'Sync', ts: '2026-02-28T10:00:00.000Z' }),
      ],
      new Map([[decisionKey(item({ id: 'twin 2' })), 'approve']]),
    )
    expect(told(needsYou)).toEqual(['held ×1', 'twin ×1', 'twin 2 ×1', 'twin 2 ×1'])
    expect(told(activity)).toEqual(['new ×2', 'twin 2 ×1', 'done ×1', 'day before ×1'])
  })

  it('give each row a key, whatever ids the rows share', () => {
    const { activity } = groupInbox([item({ title: 'a' }), item({ title: 'b' })], new Map())
    expect(new Set(activity.map(({ key }) => key)).size).toBe(2)
  })
})

describe('what is new', () => {
  const seen = '2026-03-01T10:00:00.000Z'
  const now = '2026-03-02T00:00:00.000Z'

  it.each([
    ['2026-03-01T10:00:00.001Z', true],
    ['2026-03-01T09:59:59.999Z', false],
    ['2026-03-01T03:00:00-08:00', true],
    ['2026-03-01T11:00:00+02:00', false],
    [undefined, false],
    ['soon', false],
    ['9999-01-01', false],
  ])('goes by the time: %s is %s', (ts, expected) => {
    expect(isNew({ ts }, seen, now)).toBe(expected)
  })

  it('can still be told after rows whose time is none were marked as read', () => {
    const later = '2026-03-02T08:00:00.000Z'
    for (const ts of ['soon', '9999-01-01', undefined]) {
      expect(isNew({ ts: later }, seenUpTo([{ ts }], now), later)).toBe(true)
    }
    expect(seenUpTo([{ ts: seen }], now)).toBe(seen)
  })
})

it('tells decisions and approvals in words', () => {
  const decided = new Map([[decisionKey(item({})), 'reject']] as const)
  const resolution = { ts: '', notificationId: 'n', decidedBy: 'human', snoozeUntil: null } as const
  expect([
    describeDecision(item({ id: 'constructor' }), decided),
    describeDecision(item({}), decided),
    describeDecision(item({ resolution: { ...resolution, action: 'snooze' } }), decided),
    describeApproval({ status: 'approved', decidedBy: 'ops' }),
    describeApproval({ status: 'queued' }),
  ]).toEqual(['', 'Rejected by you', 'Resolved by you', 'Approved · ops', 'Awaiting approval'])
})
