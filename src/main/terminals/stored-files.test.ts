import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { temporaryFolder } from '../application/temporary-folder.ts'
import { saveTerminalAttachment } from './attachments.ts'
import { createSnapshots } from './snapshots.ts'

let folder: string
beforeEach(() => {
  folder = temporaryFolder()
})

test('the best snapshot of an ended session is handed out once', () => {
  const snapshots = createSnapshots(folder)
  snapshots.save('front', 'active password=abcdefghijklm', true)
  snapshots.save('../back', 'newer', false)
  snapshots.save('live', 'still running', true)
  writeFileSync(join(folder, 'damaged.json'), '{')
  expect(statSync(join(folder, 'back.json')).mode & 0o777).toBe(0o600)

  const isLive = (id: string) => id === 'live'
  expect(snapshots.restore(isLive)).toMatchObject({ ok: true, data: 'active password=[REDACTED]' })
  expect(readdirSync(folder)).toEqual(['live.json'])
  expect(snapshots.restore(isLive)).toEqual({ ok: false })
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
  const saved = saveTerminalAttachment(folder, { ...attachment, data: [1, 2, 3] })
  expect(saved.path).toBe(join(folder, new Date().toISOString().slice(0, 10), basename(saved.path)))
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
