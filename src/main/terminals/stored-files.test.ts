import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { saveTerminalAttachment } from './attachments.ts'
import { createSnapshots } from './snapshots.ts'

let folder: string
beforeEach(() => {
  folder = temporaryFolder()
})

test('the best snapshot of an ended session is painted once, and lasts until it is saved anew', () => {
  const snapshots = createSnapshots(folder)
  snapshots.save('front', 'active password=abcdefghijklm', true)
  snapshots.save('../back', 'newer', false)
  snapshots.save('live', 'still running', true)
  writeFileSync(join(folder, 'damaged.json'), '{')
  expect(statSync(join(folder, 'back.json')).mode & 0o777).toBe(0o600)

  const live = new Set(['live'])
  const best = { ok: true, data: 'active password=[REDACTED]' }
  expect(snapshots.restore(live)).toMatchObject(best)
  expect(snapshots.restore(live)).toEqual({ ok: false })
  snapshots.save('live', 'still running', false)
  expect(createSnapshots(folder).restore(live)).toMatchObject(best)

  snapshots.save('next', 'active and more', true)
  expect(readdirSync(folder).sort()).toEqual(['live.json', 'next.json'])
})

test('a clock that was set back hides nothing new', () => {
  const snapshots = createSnapshots(folder)
  const tomorrow = Date.now() + 86_400_000
  for (let session = 0; session < 6; session += 1) {
    const file = join(folder, `before${session}.json`)
    writeFileSync(file, JSON.stringify({ active: true, savedAt: tomorrow, data: 'before' }))
    utimesSync(file, tomorrow / 1000, tomorrow / 1000)
  }
  snapshots.save('after', 'after', true)
  expect(snapshots.restore(new Set())).toMatchObject({ data: 'after' })
})

test('six snapshots are kept', () => {
  const snapshots = createSnapshots(folder)
  for (let session = 0; session < 8; session += 1) snapshots.save(`s${session}`, 'x', false)
  expect(readdirSync(folder)).toHaveLength(6)
})

test.each([
  [{ name: 'shot.png', type: 'image/png' }, /-shot\.png$/],
  [{ name: '../../a b;c.JPG', type: 'x/y' }, /-a-b-c\.jpg$/],
  [{ type: 'IMAGE/JPEG' }, /-screenshot\.jpg$/],
])('saves %j under a safe name', (attachment, name) => {
  vi.setSystemTime('2026-05-04T23:59:00Z')
  onTestFinished(() => void vi.useRealTimers())
  const saved = saveTerminalAttachment(folder, { ...attachment, data: [1, 2, 3] })
  expect(saved.path).toBe(join(folder, '2026-05-04', basename(saved.path)))
  expect(saved.name).toMatch(name)
  expect([...readFileSync(saved.path)]).toEqual([1, 2, 3])
})

test.each([
  [{ name: 'a.txt', data: [1] }, 'terminal attachment must be an image'],
  [{ name: 'a.png', data: [] }, 'terminal attachment is empty'],
  [{ name: 'a.png', data: new Uint8Array(26_214_401) }, 'terminal attachment is too large'],
])('refuses what is no image of a fair size', (attachment, message) => {
  expect(() => saveTerminalAttachment(folder, attachment)).toThrow(message)
})
