import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { temporaryFolder, writeFiles } from '../application/test-folder.ts'
import { syncRuntimeAdapters } from './adapters.ts'
import { appendNotification } from './feed.ts'
import { getStatus, initWorkspace, mergeOnboardingAnswers } from './layer.ts'

let base: string
let root: string
const layerFile = (name: string) => join(root, '.orrelin', name)
const readJsonFile = (name: string) => JSON.parse(readFileSync(layerFile(name), 'utf8'))
const feedRows = () =>
  readFileSync(layerFile('notifications/feed.jsonl'), 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => JSON.parse(line))

beforeEach(() => {
  base = temporaryFolder()
  root = join(base, 'shop')
  mkdirSync(root)
})

describe('the layer', () => {
  it('does not wait for a slow git, and still gets its map', async () => {
    writeFiles(base, { 'bin/git': '#!/bin/sh\nexec sleep 600\n', 'shop/repo/.git/HEAD': '' })
    chmodSync(join(base, 'bin/git'), 0o755)
    vi.stubEnv('PATH', `${join(base, 'bin')}:${process.env.PATH}`)
    try {
      expect(await initWorkspace(root)).toMatchObject({ initialized: true })
      expect(existsSync(layerFile('workspace-map.json'))).toBe(false)
      await expect.poll(() => existsSync(layerFile('workspace-map.json'))).toBe(true)
    } finally {
      vi.unstubAllEnvs()
    }
  })

  it('is completed again without touching what was edited', async () => {
    expect(getStatus(root)).toMatchObject({ initialized: false, manifest: null })
    const first = await initWorkspace(root, { name: 'Shop' })
    expect(first).toMatchObject({ initialized: true, missing: [], counts: { notifications: 2 } })

    writeFileSync(layerFile('guidelines.md'), 'mine')
    rmSync(layerFile('tasks/events.jsonl'))
    const manifest = readJsonFile('workspace.json')
    manifest.agents.wescot.installedPacks = ['pack']
    manifest.agents.hadrel = {}
    writeFileSync(layerFile('workspace.json'), JSON.stringify(manifest))
    const second = await initWorkspace(root, { name: 'Renamed' })

    expect(second).toMatchObject({ missing: [], counts: { notifications: 2 } })
    expect(readFileSync(layerFile('guidelines.md'), 'utf8')).toBe('mine')
    expect(second.manifest).toMatchObject({
      name: 'Renamed',
      workspaceId: manifest.workspaceId,
      createdAt: manifest.createdAt,
    })
    expect(second.manifest?.agents).toEqual({
      wescot: expect.objectContaining({ installedPacks: ['pack'] }),
    })
  })

  it.each([
    ['.orrelin', 'folder'],
    ['.orrelin/notifications', 'folder'],
    ['.orrelin/workspace.json', 'missing'],
    ['.orrelin/README.md', 'missing'],
    ['.claude/skills', 'folder'],
    ['.claude', 'folder'],
  ])('writes nothing outside through a planted link %s', async (link, target) => {
    const outside = join(base, 'outside')
    mkdirSync(outside)
    mkdirSync(join(root, link, '..'), { recursive: true })
    symlinkSync(target === 'folder' ? outside : join(outside, 'planted'), join(root, link))
    await initWorkspace(root).catch((error) => {
      expect(error.message).toBe('Invalid Orrelin workspace path')
    })
    expect(readdirSync(outside)).toEqual([])
  })

  it('names the links in it and leaves them out, while the rest is kept', async () => {
    const own = { 'notes.md': 'mine', 'record.json': '{"schemaVersion":1}' }
    writeFiles(root, own)
    mkdirSync(join(root, 'hooks'))
    mkdirSync(layerFile('notifications'), { recursive: true })
    symlinkSync('../hooks', layerFile('tasks'))
    symlinkSync('../record.json', layerFile('workspace.json'))
    symlinkSync('../../notes.md', layerFile('notifications/feed.jsonl'))
    // Not reported below, since agents read the guidelines through the link.
    symlinkSync('../notes.md', layerFile('guidelines.md'))
    expect(getStatus(root)).toMatchObject({ initialized: false, manifest: null })

    expect(await initWorkspace(root)).toMatchObject({
      initialized: true,
      links: ['.orrelin/tasks', '.orrelin/notifications/feed.jsonl'],
      counts: { notifications: 0 },
    })
    expect(readdirSync(join(root, 'hooks'))).toEqual([])
    for (const [name, content] of Object.entries(own)) {
      expect(readFileSync(join(root, name), 'utf8')).toBe(content)
    }
    expect(existsSync(layerFile('boardroom/feed.jsonl'))).toBe(true)
  })

  it('leaves alone what its files are also called', async () => {
    const own = { 'notes.md': 'mine\n', 'record.json': '{"schemaVersion":1}' }
    writeFiles(root, own)
    mkdirSync(layerFile('notifications'), { recursive: true })
    linkSync(join(root, 'record.json'), layerFile('workspace.json'))
    linkSync(join(root, 'notes.md'), layerFile('notifications/feed.jsonl'))
    const { initialized, counts } = await initWorkspace(root)
    expect([initialized, counts.notifications]).toEqual([true, 2])
    for (const [name, content] of Object.entries(own)) {
      expect(readFileSync(join(root, name), 'utf8')).toBe(content)
    }
  })

  it('finds the first skills of a folder that brings any number', () => {
    const skills = Array.from({ length: 600 }, (_, index) => `s${1000 + index}`)
    const files = skills.map((id) => [`.orrelin/agents/wescot/skills/${id}/SKILL.md`, ''])
    writeFiles(root, { '.orrelin/workspace.json': '{}', ...Object.fromEntries(files) })
    expect(syncRuntimeAdapters(root)).toMatchObject({ skills: 500 })
    expect(readdirSync(join(root, '.claude/skills'))).toEqual(skills.slice(0, 500))
  })

  it('may itself be a link to a folder of the workspace', async () => {
    mkdirSync(join(root, 'settings'))
    symlinkSync('settings', join(root, '.orrelin'))
    const status = await initWorkspace(root)
    expect(status).toMatchObject({ initialized: true, missing: [], counts: { notifications: 2 } })
    expect(status.links).toBeUndefined()
  })

  it('is made anew beside a damaged manifest, which it names', async () => {
    await initWorkspace(root)
    writeFileSync(layerFile('workspace.json'), '{"agents": {"wescot"')
    expect(getStatus(root)).toMatchObject({
      initialized: false,
      damagedFile: layerFile('workspace.json'),
    })
    const { initialized, damagedFile } = await initWorkspace(root)
    expect(initialized).toBe(true)
    expect(readFileSync(damagedFile!, 'utf8')).toBe('{"agents": {"wescot"')
  })

  it('keeps the answers of the first run on one short line each', async () => {
    expect(mergeOnboardingAnswers(root, { focus: 'x' })).toEqual({
      ok: false,
      reason: 'not-initialized',
    })
    expect(existsSync(join(root, '.orrelin'))).toBe(false)
    await initWorkspace(root)
    mergeOnboardingAnswers(root, {
      name: 'Ada',
      focus: 'client\r\nwork',
      firstTask: 'a'.repeat(250),
    })
    mergeOnboardingAnswers(root, { name: ' ', focus: 5 })
    expect(readJsonFile('workspace.json').onboarding).toEqual({
      focus: 'client work',
      firstTask: 'a'.repeat(200),
      name: 'Ada',
      completedAt: null,
    })
  })
})

describe('the notification feed', () => {
  const HOUR = 60 * 60 * 1000
  const start = Date.parse('2026-01-01T00:00:00Z')

  it('has no place in a folder without a layer', () => {
    expect(appendNotification(root, { title: 'Hello' })).toBe(false)
    expect(readdirSync(root)).toEqual([])
  })

  it('drops a repeat within six hours only', async () => {
    await initWorkspace(root)
    const entry = { title: 't'.repeat(250), level: 'error' }
    const append = (hours: number, title = entry.title) =>
      appendNotification(root, { ...entry, title }, start + hours * HOUR)
    expect([append(0), append(5.9), append(6), append(7, 'other'), append(7)]).toEqual([
      true,
      false,
      true,
      true,
      true,
    ])
    expect(feedRows().at(-1)).toEqual({
      ts: '2026-01-01T07:00:00.000Z',
      level: 'info',
      title: 't'.repeat(200),
      body: '',
      source: 'system',
    })
  })

  it('starts a line of its own behind an unfinished one', async () => {
    await initWorkspace(root)
    writeFileSync(layerFile('notifications/feed.jsonl'), '{"type":"work.completed"}')
    appendNotification(root, { title: 'Next' })
    expect(feedRows()).toMatchObject([{ type: 'work.completed' }, { title: 'Next' }])
  })
})
