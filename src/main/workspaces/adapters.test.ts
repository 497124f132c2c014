import {
  linkSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, it } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { withAdapterBlock } from './adapter-block.ts'
import { syncRuntimeAdapters } from './adapters.ts'
import { initWorkspace } from './layer.ts'
import { installSkillFiles } from './skills.ts'

let root: string
const files = [{ rel: 'SKILL.md', buf: Buffer.from('# Skill') }]
const link = (name: string) => join(root, '.claude', 'skills', name)

beforeEach(async () => {
  root = temporaryFolder()
  await initWorkspace(root)
})

describe('skills in a workspace', () => {
  it('are linked where coding agents look, the first of an id by its plain name', () => {
    installSkillFiles(root, 'wescot', 'Research', files, { label: 'Research' })
    const second = installSkillFiles(root, 'hadrel', 'research', files, { includes: ['a'] })
    expect(readlinkSync(link('research'))).toBe('../../.orrelin/agents/hadrel/skills/research')
    expect(readlinkSync(link('wescot-research'))).toBe(
      '../../.orrelin/agents/wescot/skills/research',
    )
    expect(second.adapters).toMatchObject({
      skills: 2,
      linkChanges: ['unlinked research', 'linked research', 'linked wescot-research'],
    })
    expect(syncRuntimeAdapters(root)).toEqual({
      ok: true,
      skills: 2,
      linkChanges: [],
      docChanges: [],
    })
    const manifest = JSON.parse(readFileSync(join(root, '.orrelin/workspace.json'), 'utf8'))
    expect(manifest.agents.hadrel.installedPacks).toEqual(['research'])
  })

  it('never replace what the operator keeps there', () => {
    const elsewhere = temporaryFolder()
    mkdirSync(link('research'), { recursive: true })
    symlinkSync(elsewhere, link('tool'))
    symlinkSync('/nowhere/at/all', link('notes'))
    for (const id of ['research', 'tool', 'notes']) installSkillFiles(root, 'wescot', id, files)
    expect(lstatSync(link('research')).isDirectory()).toBe(true)
    expect(readlinkSync(link('tool'))).toBe(elsewhere)
    expect(readlinkSync(link('notes'))).toContain('wescot/skills/notes')
    rmSync(join(root, '.orrelin/agents/wescot/skills/notes/SKILL.md'))
    expect(syncRuntimeAdapters(root)).toMatchObject({ linkChanges: ['unlinked notes'] })
  })

  it('lose only files of their own, whatever a manifest from elsewhere lists', () => {
    const { installDir } = installSkillFiles(root, 'wescot', 'one', files)
    const named = [
      '../../../../../plan.md',
      'personalization.md',
      'lessons.jsonl',
      'linked/plan.md',
    ]
    const own = [join(root, 'plan.md'), join(installDir, 'personalization.md')]
    for (const file of own) writeFileSync(file, 'Mine')
    symlinkSync(root, join(installDir, 'linked'))
    writeFileSync(join(installDir, 'manifest.json'), JSON.stringify({ copiedFiles: named }))
    installSkillFiles(root, 'wescot', 'one', files)
    expect(own.map((file) => readFileSync(file, 'utf8'))).toEqual(['Mine', 'Mine'])
  })

  it('are not written through a link to what the operator wrote', () => {
    const { installDir } = installSkillFiles(root, 'wescot', 'one', files)
    writeFileSync(join(installDir, 'personalization.md'), 'Mine')
    rmSync(join(installDir, 'SKILL.md'))
    symlinkSync('personalization.md', join(installDir, 'SKILL.md'))
    expect(() => installSkillFiles(root, 'wescot', 'one', files)).toThrow('Invalid skill file path')
    expect(readFileSync(join(installDir, 'personalization.md'), 'utf8')).toBe('Mine')
  })

  it.each([
    ['../x', 'Invalid skill file path'],
    ['a//b', 'Invalid skill file path'],
    ['a\\..\\..\\b', 'Invalid skill file path'],
    ['/docs/a.md', null],
  ])('take the file path %s: %s', (rel, refusal) => {
    const install = () => installSkillFiles(root, 'wescot', 'one', [{ rel, buf: Buffer.from('') }])
    if (refusal) expect(install).toThrow(refusal)
    else expect(install().manifest.copiedFiles).toEqual(['docs/a.md'])
  })
})

describe('the block in agent documents', () => {
  const block = withAdapterBlock('').trimEnd()

  it.each([
    ['an empty document', ' \n', `${block}\n`],
    ['a document without it', 'Mine\n\n\n\n', `Mine\n\n${block}\n`],
    [
      'an older block',
      'Before\n<!-- orrelin:begin -->\nold\n<!-- orrelin:end -->\nAfter',
      `Before\n${block}\nAfter`,
    ],
    [
      'a document whose earlier block lost its end',
      `<!-- orrelin:begin -->\nMine\n${block}\nAfter`,
      `<!-- orrelin:begin -->\nMine\n${block}\nAfter`,
    ],
    [
      'markers in the wrong order',
      '<!-- orrelin:end --> <!-- orrelin:begin -->',
      '<!-- orrelin:end --> <!-- orrelin:begin -->',
    ],
  ])('goes into %s', (_case, document, expected) => {
    expect(withAdapterBlock(document)).toBe(expected)
  })

  it('goes into no file outside the workspace that a document is another name of', () => {
    const outside = join(temporaryFolder({ 'notes.md': 'Mine' }), 'notes.md')
    rmSync(join(root, 'CLAUDE.md'))
    linkSync(outside, join(root, 'CLAUDE.md'))
    expect(syncRuntimeAdapters(root)).toMatchObject({ docChanges: ['CLAUDE.md'] })
    expect(readFileSync(outside, 'utf8')).toBe('Mine')
    expect(readFileSync(join(root, 'CLAUDE.md'), 'utf8')).toBe(`Mine\n\n${block}\n`)
  })

  it('stays out of a document that is a link or no readable text', () => {
    const latin1 = Buffer.from('Gr\xf6\xdfe', 'latin1')
    writeFileSync(join(root, 'CLAUDE.md'), latin1)
    rmSync(join(root, 'AGENTS.md'))
    symlinkSync('CLAUDE.md', join(root, 'AGENTS.md'))
    expect(syncRuntimeAdapters(root)).toMatchObject({ docChanges: [] })
    expect(readFileSync(join(root, 'CLAUDE.md'))).toEqual(latin1)
  })
})
