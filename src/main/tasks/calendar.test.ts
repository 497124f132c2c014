import { join } from 'node:path'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { type GoogleStandIn, startGoogleStandIn } from '../../../stand-ins/google.ts'
import type { TaskPatch, TaskRecord } from '../../shared/tasks/types.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { createGoogleClient } from '../google/client.ts'
import { eventBody } from './calendar-event.ts'
import { createCalendarPush } from './calendar-push.ts'
import { readCalendarReport } from './calendar-report.ts'
import { createLocalTaskStore, type LocalTaskStore } from './local-tasks.ts'
import { createCalendarSync } from './tasks-calendar-sync.ts'

let google: GoogleStandIn
let store: LocalTaskStore
let follow: (tenant: string, task: TaskRecord) => void

const connect = async () =>
  createGoogleClient({ clientId: 'id', clientSecret: 'x' }, { refresh_token: 'x' }, () => {})

beforeEach(async () => {
  google = await startGoogleStandIn()
  onTestFinished(google.stop)
  vi.stubEnv('ORRELIN_GOOGLE_API', google.address)
  onTestFinished(() => void vi.unstubAllEnvs())
  store = createLocalTaskStore(join(temporaryFolder(), 'tasks.json'))
  follow = createCalendarPush(createCalendarSync(connect, store, 'primary'))
})

/** Changes the task as it is by now, as a page that read it again would. */
function change(id: string, patch: TaskPatch): TaskRecord {
  const { updated_at: ifUpdatedAt } = store.getTask('orrelin', id)!
  const changed = store.updateTask('orrelin', id, patch, { ifUpdatedAt })
  follow('orrelin', changed)
  return changed
}

const days = () => google.shown().map(({ start }) => start?.date)
const linkOf = (id: string) => store.getTask('orrelin', id)?.calendar_event_id

it('shows a task while it is due and unfinished, also after it was reopened', async () => {
  const { id } = store.addTask('orrelin', { title: 'Send the offer' })
  change(id, { due: '2026-12-31' })
  await expect.poll(() => linkOf(id)).toBe('event-1')
  expect(google.shown()).toMatchObject([
    { summary: '□ Send the offer', start: { date: '2026-12-31' }, end: { date: '2027-01-01' } },
  ])
  change(id, { status: 'done' })
  await expect.poll(days).toEqual([])
  change(id, { status: 'open' })
  await expect.poll(() => linkOf(id)).toBe('event-2')
  expect(days()).toEqual(['2026-12-31'])
  change(id, { due: null })
  await expect.poll(days).toEqual([])
})

it('ends with the newest date, however long an older one takes', async () => {
  const { id } = store.addTask('orrelin', { title: 'x' })
  change(id, { due: '2026-01-01' })
  await expect.poll(() => linkOf(id)).toBe('event-1')
  const release = google.holdWrites()
  change(id, { due: '2026-01-02' })
  change(id, { due: '2026-01-03' })
  change(id, { due: '2026-01-04' })
  release()
  await expect.poll(days).toEqual(['2026-01-04'])
  expect(google.requests.filter((request) => request.startsWith('PUT'))).toHaveLength(2)
})

it('takes back an event whose task changed while it was made', async () => {
  const release = google.holdWrites()
  const { id } = store.addTask('orrelin', { title: 'x' })
  const { updated_at: ifUpdatedAt } = change(id, { due: '2026-01-01' })
  await expect.poll(days).toEqual(['2026-01-01'])
  store.updateTask('orrelin', id, { title: 'y' }, { ifUpdatedAt })
  release()
  await expect.poll(days).toEqual([])
  expect(linkOf(id)).toBeNull()
})

it.each([
  ['2026-03-05', { date: '2026-03-05' }, { date: '2026-03-06' }],
  [
    '2026-03-05T15:00:00-08:00',
    { dateTime: '2026-03-05T23:00:00.000Z' },
    { dateTime: '2026-03-05T23:30:00.000Z' },
  ],
])('makes an event of a task due on %s', (due, start, end) => {
  const task = store.addTask('orrelin', { title: 'x', due, assigneeName: 'Penfra' })
  const description = `Owner: Penfra\norrelin task ${task.id}`
  expect(eventBody(task)).toMatchObject({ start, end, description })
})

it('reports the coming week without its tasks, or why it cannot', async () => {
  const { start, extendedProperties } = eventBody(
    store.addTask('orrelin', { title: 'x', due: '2026-03-05' }),
  )
  for (let task = 0; task < 260; task += 1) {
    const id = `task-${task}`
    google.events.set(id, { id, status: 'confirmed', start, extendedProperties })
  }
  google.events.set('a', { id: 'a', status: 'confirmed', start: { date: '2026-03-05' } })
  expect((await readCalendarReport(connect, () => ({ setupCommand: 'setup' }))).calendar).toEqual({
    available: true,
    status: 'ok',
    items: [{ id: 'a', title: '(no title)', start: '2026-03-05', end: null, location: '' }],
  })
})

it('shows the command that gives access where that is what is missing', async () => {
  const ask = async (connecting: typeof connect) =>
    (await readCalendarReport(connecting, () => ({ setupCommand: 'setup' }))).calendar
  const failure = { available: false, status: 'error', items: [] }
  const error = 'credentials.json missing'
  expect(await ask(() => Promise.reject(new Error(error)))).toEqual({
    ...failure,
    error,
    setupCommand: 'setup',
  })
  google.behavior.mishap = () => [403, { error: { message: 'Insufficient scopes' } }]
  expect(await ask(connect)).toMatchObject({ setupCommand: 'setup' })
  google.behavior.mishap = () => 'cut off'
  expect(await ask(connect)).not.toHaveProperty('setupCommand')
})
