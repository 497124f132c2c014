import {
  chmodSync,
  cpSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { colorForName } from '../../shared/workspaces/colors.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import { folderMark, placeOf } from './folder-memory.ts'
import type { FolderMove } from './known-folders.ts'
import { createRegistry } from './registry.ts'
import { assertSafeWorkspaceRoot } from './root-safety.ts'

let base: string
let file: string
let registry: ReturnType<typeof createRegistry>

let moves: FolderMove[]

const openRegistry = () =>
  createRegistry(
    {
      USER_DATA: join(base, 'data'),
      CREDS_DIR: join(base, 'keys/mail'),
      CORE_ROOT: join(base, 'core'),
    },
    join(base, 'home'),
    (move) => moves.push(move),
  )

beforeEach(() => {
  base = temporaryFolder()
  file = join(base, 'data', 'workspaces.json')
  mkdirSync(join(base, 'data'))
  moves = []
  registry = openRegistry()
})

/** Some disks don't tell when a folder was made. */
function keepsMarks(): boolean {
  const folder = temporaryFolder()
  const mark = folderMark(folder)
  renameSync(folder, `${folder}-moved`)
  const isKept = mark !== undefined && folderMark(`${folder}-moved`) === mark
  renameSync(`${folder}-moved`, folder)
  return isKept
}

function project(name: string): string {
  const folder = join(base, 'home', name)
  mkdirSync(folder, { recursive: true })
  return folder
}

describe('connecting folders', () => {
  it('knows a folder again, whatever path and name it comes by', () => {
    const folder = project('my-project')
    symlinkSync(folder, join(base, 'link'))
    const first = registry.addWorkspace({ root: join(base, 'link'), name: '  Shop ' })
    registry.setActiveWorkspace(BUILTIN_ID)
    const again = registry.addWorkspace({ root: folder, name: 'Other' })

    expect(first).toMatchObject({ name: 'Shop', path: folder, color: '#34a98a', builtin: false })
    expect(again).toMatchObject({ id: first.id, name: 'Shop' })
    expect(registry.listWorkspaces()).toMatchObject({
      activeId: first.id,
      workspaces: [{ id: BUILTIN_ID, path: null }, { id: first.id }],
    })
  })

  it('knows a disconnected folder again, though nothing says which one it was', ({ skip }) => {
    skip(!keepsMarks())
    const folder = project('acme-lawsuit')
    // Written by an earlier version.
    const stored = { id: 'old', name: 'Acme', path: folder }
    writeFileSync(file, JSON.stringify({ workspaces: [stored] }))
    registry.addWorkspace({ root: project('other') })
    registry.removeWorkspace('old')
    expect(readFileSync(file, 'utf8')).not.toMatch(/acme/i)

    symlinkSync(folder, join(base, 'link'))
    expect(registry.addWorkspace({ root: join(base, 'link') }).id).toBe('old')
    registry.removeWorkspace('old')
    rmSync(folder, { recursive: true })
    const restored = registry.addWorkspace({ root: project('acme-lawsuit') })
    expect(restored).toMatchObject({ id: 'old', state: 'unsure' })
    expect(registry.addWorkspace({ root: project('new') }).id).not.toBe('old')
  })

  it('follows a folder that was moved, but not into a copy of it', ({ skip }) => {
    skip(!keepsMarks())
    const [folder, away] = [project('shop'), join(base, 'home', 'away')]
    const { id } = registry.addWorkspace({ root: folder })
    cpSync(folder, join(base, 'home', 'copy'), { recursive: true })
    expect(registry.addWorkspace({ root: join(base, 'home', 'copy') }).id).not.toBe(id)

    renameSync(folder, away)
    expect(registry.addWorkspace({ root: away })).toMatchObject({ id, path: away })
    expect(registry.connectedWorkspaces()).toHaveLength(2)
    registry.removeWorkspace(id)
    renameSync(away, folder)
    expect(registry.addWorkspace({ root: folder }).id).toBe(id)
  })

  it('takes no connected folder for its twin on a copied disk that is away', ({ skip }) => {
    skip(!keepsMarks())
    const path = project('twin')
    const mark = folderMark(path)
    const twins = [
      { id: 'away', path: join(base, 'home/disk/twin'), mark },
      { id: 'here', path, mark },
    ]
    writeFileSync(file, JSON.stringify({ workspaces: twins }))
    expect(registry.addWorkspace({ root: path }).id).toBe('here')
    expect(registry.connectedWorkspaces()).toHaveLength(2)
  })

  /** Its path is taken by another folder, which an earlier one still holds the number of. */
  function replace(folder: string): string {
    renameSync(folder, `${folder}-moved`)
    mkdirSync(folder)
    return `${folder}-moved`
  }

  it('gives nothing of a folder to another in its place before the operator has said', ({
    skip,
  }) => {
    skip(!keepsMarks())
    const folder = project('client')
    const { id } = registry.addWorkspace({ root: folder })
    const away = replace(folder)
    registry.renameWorkspace(id, 'Client')

    expect(registry.addWorkspace({ root: folder })).toMatchObject({ id, state: 'unsure' })
    expect(registry.activeWorkspace().id).toBe(BUILTIN_ID)
    expect([registry.findWorkspace(id), registry.userWorkspaceRoots()]).toEqual([null, []])

    const other = registry.settleWorkspace(id, false)
    expect(other.id).not.toBe(id)
    expect(registry.activeWorkspace()).toMatchObject({ id: other.id, name: 'client' })
    expect(registry.addWorkspace({ root: folder }).id).toBe(other.id)
    expect(registry.addWorkspace({ root: away })).toMatchObject({ id, path: away })
    const [from, waiting] = [folder, moves[0]!.to]
    expect(moves).toEqual([
      { from: { path: from }, to: waiting },
      { from: { digest: placeOf(waiting) }, to: away },
    ])
  })

  it('misses a drive whose place stays, and asks when the place itself is connected', ({
    skip,
  }) => {
    skip(!keepsMarks())
    const place = project('stick')
    const stored = { id: 'stick', path: place, mark: '2-1', isDrive: true }
    writeFileSync(file, JSON.stringify({ activeId: 'stick', workspaces: [stored] }))
    expect(registry.activeWorkspace()).toMatchObject({ id: 'stick', state: 'missing' })
    expect(registry.userWorkspaceRoots()).toEqual([])
    registry.renameWorkspace('stick', 'Stick')
    expect(registry.activeWorkspace()).toMatchObject({ state: 'missing' })
    expect(registry.addWorkspace({ root: place })).toMatchObject({ id: 'stick', state: 'unsure' })

    writeFileSync(file, JSON.stringify({ workspaces: [stored] }))
    registry.locateWorkspace('stick', project('copy'))
    expect(registry.activeWorkspace().state).toBeUndefined()
    expect(registry.userWorkspaceRoots()).toHaveLength(1)

    // A sandbox may show any folder as a drive, and a drive's files may be copied to its place.
    writeFileSync(join(place, 'a'), '')
    const states = [folderMark(place), stored.mark].map((mark) => {
      writeFileSync(file, JSON.stringify({ workspaces: [{ ...stored, mark }] }))
      return registry.listWorkspaces().workspaces[1]?.state
    })
    expect(states).toEqual([undefined, 'unsure'])
  })

  it('keeps all of a folder that was restored', ({ skip }) => {
    skip(!keepsMarks())
    const folder = project('client')
    const { id } = registry.addWorkspace({ root: folder, name: 'Client' })
    replace(folder)
    expect(registry.settleWorkspace(id, true)).toMatchObject({ id, name: 'Client', path: folder })
    expect(openRegistry().activeWorkspace()).toMatchObject({ id })
    expect(moves).toEqual([])
  })

  it('follows a folder into the place of another, whose things stay apart', ({ skip }) => {
    skip(!keepsMarks())
    const [one, other] = ['one', 'other'].map((name) =>
      registry.addWorkspace({ root: project(name) }),
    )
    const away = replace(one!.path)
    rmSync(one!.path, { recursive: true })
    renameSync(other!.path, one!.path)
    expect(registry.addWorkspace({ root: one!.path })).toMatchObject({ id: other!.id })
    expect(registry.connectedWorkspaces()).toHaveLength(1)
    expect(registry.addWorkspace({ root: away }).id).toBe(one!.id)
  })

  it('follows folders that changed places without a question, and asks where only one moved', ({
    skip,
  }) => {
    skip(!keepsMarks())
    const [one, other] = ['one', 'other'].map((name) =>
      registry.addWorkspace({ root: project(name) }),
    )
    const away = join(base, 'home/away')
    renameSync(one!.path, away)
    renameSync(other!.path, one!.path)
    expect(registry.followSwaps()).toBe(false)
    expect(registry.findWorkspace(one!.id)).toBeNull()

    renameSync(away, other!.path)
    expect(registry.followSwaps()).toBe(true)
    const places = registry.connectedWorkspaces().map(({ id, name, path }) => [id, name, path])
    expect(places.sort()).toEqual(
      [
        [one!.id, 'one', other!.path],
        [other!.id, 'other', one!.path],
      ].sort(),
    )
    const waiting = moves[0]!.to
    expect(moves).toEqual([
      { from: { path: one!.path }, to: waiting },
      { from: { path: other!.path }, to: one!.path },
      { from: { path: waiting }, to: other!.path },
    ])

    rmSync(one!.path, { recursive: true })
    renameSync(other!.path, one!.path)
    expect(registry.settleWorkspace(other!.id, false)).toMatchObject({ id: one!.id })
  })

  it('finds folders of a home that was copied elsewhere, and asks before it takes them', () => {
    const [shop, site] = ['old/shop', 'old/site'].map((name) =>
      registry.addWorkspace({ root: project(name) }),
    )
    const home = join(base, 'home')
    cpSync(join(home, 'old'), join(home, 'new'), { recursive: true })
    rmSync(join(home, 'old'), { recursive: true })
    expect(registry.listWorkspaces().workspaces.map(({ state }) => state)).toEqual([
      undefined,
      'missing',
      'missing',
    ])
    const path = join(home, 'new/shop')
    expect(registry.locateWorkspace(shop!.id, path)).toMatchObject({ id: shop!.id, path })
    expect(registry.connectedWorkspaces()).toMatchObject([{ id: shop!.id }])
    const found = registry.listWorkspaces().workspaces.at(-1)
    expect(found).toMatchObject({ id: site!.id, state: 'unsure', path: join(home, 'new/site') })
    expect(() => registry.locateWorkspace(site!.id, path)).toThrow('connected already, as shop')

    registry.settleWorkspace(site!.id, false)
    expect(registry.listWorkspaces().workspaces.at(-1)).toMatchObject({
      id: site!.id,
      state: 'missing',
      path: site!.path,
    })
    expect(registry.addWorkspace({ root: join(home, 'new/site') })).toMatchObject({
      id: site!.id,
      state: 'unsure',
    })
    const other = registry.settleWorkspace(site!.id, false)
    expect(other).toMatchObject({ path: join(home, 'new/site') })
    expect(other.state).toBeUndefined()
    expect(registry.connectedWorkspaces()).toHaveLength(3)
  })

  it('are known to the operator alone', () => {
    registry.addWorkspace({ root: project('a') })
    expect(statSync(file).mode & 0o777).toBe(0o600)
    chmodSync(file, 0o644)
    openRegistry()
    expect(statSync(file).mode & 0o777).toBe(0o600)
  })

  it('hands the active place to the first folder left, then to the Core', () => {
    const [a, b] = [project('a'), project('b')].map((root) => registry.addWorkspace({ root }))
    expect(registry.removeWorkspace(b!.id)).toBe(true)
    expect(registry.activeWorkspace().id).toBe(a!.id)
    registry.removeWorkspace(a!.id)
    expect(registry.activeWorkspace().id).toBe(BUILTIN_ID)
    expect(registry.removeWorkspace(a!.id)).toBe(false)
    expect(() => registry.removeWorkspace(BUILTIN_ID)).toThrow('Built-in workspace')
  })

  it('keeps what it does not know, and drops only what is no record', () => {
    const folder = project('kept')
    const stored = { id: 'x', name: 'Kept', path: folder, future: 1 }
    const later = { id: 'y', address: 'https://shop.example' }
    writeFileSync(file, JSON.stringify({ theme: 'dark', workspaces: [later, stored, null, 5] }))
    expect(registry.connectedWorkspaces().map(({ id }) => id)).toEqual(['x'])
    registry.renameWorkspace('x', '   ')
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
      theme: 'dark',
      version: 1,
      workspaces: [stored, later],
    })
  })

  it('refuses a credentials folder that is linked into the home folder', () => {
    symlinkSync(project('dotfiles/aws'), join(base, 'home', '.aws'))
    expect(() => registry.addWorkspace({ root: project('dotfiles/aws') })).toThrow('sensitive')
  })

  it('keeps the credentials in use out of reach, wherever they lie', () => {
    mkdirSync(join(base, 'vault/google'), { recursive: true })
    mkdirSync(join(base, 'keys'))
    symlinkSync(join(base, 'vault'), join(base, 'keys/mail'))
    symlinkSync(join(base, 'vault'), join(base, 'innocent'))
    for (const name of ['keys/mail', 'keys/mail/google', 'vault', 'innocent']) {
      expect(() => registry.addWorkspace({ root: join(base, name) }), name).toThrow('sensitive')
    }
  })

  it('takes no name without end', () => {
    const { id } = registry.addWorkspace({ root: project('a') })
    const endless = 'x'.repeat(201)
    expect(() => registry.renameWorkspace(id, endless)).toThrow('The name is too long')
    expect(() => registry.addWorkspace({ root: project('b'), name: endless })).toThrow('too long')
  })

  it('says which chats have waited too long for their folder, whose decisions still count', () => {
    const { id } = registry.addWorkspace({ root: project('a') })
    registry.removeWorkspace(id)
    expect(registry.listWorkspaces().forgotten).toEqual([])
    const stored = JSON.parse(readFileSync(file, 'utf8'))
    stored.disconnected[0].since = '2020-01-01T00:00:00.000Z'
    writeFileSync(file, JSON.stringify(stored))
    expect(registry.listWorkspaces().forgotten).toEqual([id])
    expect(registry.addWorkspace({ root: project('a') }).id).toBe(id)
    expect(registry.listWorkspaces().forgotten).toEqual([])
  })

  it('takes no folder when none is named', () => {
    expect(() => registry.addWorkspace({ root: '' })).toThrow('Folder does not exist')
  })

  it.each(['{"workspaces": [{"id"', '{"workspaces": {"id": "shop"}}', ''])(
    'says where a damaged list is, and moves it aside only for a change: %s',
    (content) => {
      writeFileSync(file, content)
      const { workspaces, damagedFile } = registry.listWorkspaces()
      expect(workspaces).toHaveLength(1)
      expect(damagedFile).toBe(file)
      registry.addWorkspace({ root: project('new') })
      const changed = registry.listWorkspaces()
      expect(changed.workspaces).toHaveLength(2)
      expect(changed.damagedFile).not.toBe(file)
      expect(readFileSync(changed.damagedFile!, 'utf8')).toBe(content)
    },
  )
})

it.each([
  ['/', 'filesystem root'],
  ['/nobody', 'home folder or a parent'],
  ['/nobody/ada', 'home folder or a parent'],
  ['/usr/local/share', 'or a folder inside one'],
  ['/etc/ssh', 'or a folder inside one'],
  ['/proc/1', 'or a folder inside one'],
  ['/etc', 'a system directory as'],
  ['/tmp', 'a system directory as'],
  ['/nobody/ada/.ssh/keys', 'sensitive'],
  ['/nobody/ada/Library', 'sensitive'],
  ['/nobody/core/keys/mail', 'sensitive'],
  ['/nobody/core/keys', 'holds your credentials'],
  ['/nobody/core', null],
  ['/usrfoo', null],
  ['/tmp/project', null],
  ['/nobody/other', null],
  ['/nobody/ada/Projects/app', null],
])('judges %s as a workspace root', (folder, refusal) => {
  const startup = { CREDS_DIR: '/nobody/core/keys/mail', CORE_ROOT: '/nobody/core' }
  const connect = () => assertSafeWorkspaceRoot(folder, '/nobody/ada', startup)
  if (refusal) expect(connect).toThrow(refusal)
  else expect(connect).not.toThrow()
})

it.each([
  ['abc', '#f78c6b'],
  ['orders-service', '#9ecbff'],
  ['', '#9ecbff'],
])('gives the folder name "%s" its colour', (name, color) => {
  expect(colorForName(name)).toBe(color)
})
