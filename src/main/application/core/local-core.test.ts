import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { ensureLocalCore } from './local-core.ts'

const STARTER_TREE = join(import.meta.dirname, '..', '..', 'starter-core')

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .sort()
}

test('a starter Core has its agents, its skills and nothing half-written', () => {
  const core = ensureLocalCore(join(temporaryFolder(), 'core'), STARTER_TREE)
  const files = filesBelow(core)
  expect(files.filter((file) => file.includes('/skills/'))).toEqual(filesBelow(STARTER_TREE))
  expect(files).toHaveLength(1 + 8 * 2 + 2 + 14)

  const registry = JSON.parse(readFileSync(join(core, 'agents/registry.json'), 'utf8'))
  for (const agent of registry.agents) {
    const config = JSON.parse(readFileSync(join(core, `agents/${agent.id}/config.json`), 'utf8'))
    const prompt = readFileSync(join(core, config.promptSource), 'utf8')
    expect(prompt.startsWith(`# ${agent.name} — ${agent.role}\n\nYou are ${agent.name}, `)).toBe(
      true,
    )
  }
})

test('the next start fills in what is missing and keeps what the operator wrote', () => {
  const core = ensureLocalCore(temporaryFolder(), STARTER_TREE)
  const skill = join(core, 'agents/wescot/skills/research-web/SKILL.md')
  const registry = join(core, 'agents/registry.json')
  const prompt = join(core, 'agents/hadrel/prompt.md')
  writeFileSync(skill, 'mine')
  writeFileSync(registry, '')
  rmSync(prompt)
  ensureLocalCore(core, join(core, 'no-such-tree'))
  ensureLocalCore(core, STARTER_TREE)
  expect([skill, registry].map((file) => readFileSync(file, 'utf8'))).toEqual(['mine', ''])
  expect(existsSync(prompt)).toBe(true)
})

test('every shipped skill says what it is, and the pack names the others', () => {
  const skills = filesBelow(STARTER_TREE).filter((file) => file.endsWith('SKILL.md'))
  const names = skills.map((file) => {
    const [, name] = /^---\nname: (\S+)\ndescription: .{40,}\n---\n/.exec(
      readFileSync(join(STARTER_TREE, file), 'utf8'),
    )!
    expect(file).toContain(`/skills/${name}/`)
    return name
  })
  const pack = JSON.parse(
    readFileSync(join(STARTER_TREE, 'agents/wescot/skills/research-pack/pack.json'), 'utf8'),
  )
  const others = names.filter((name) => name?.startsWith('research-') && name !== pack.id)
  expect(pack.includes.toSorted()).toEqual(others.sort())
})
