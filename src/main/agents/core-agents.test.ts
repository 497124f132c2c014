import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { agentChatLaunch, agentMemory } from './core-agents.ts'

test('a chat starts with the prompt that the Core holds, and never with another file', () => {
  const outside = temporaryFolder({ 'secret.md': 'key' })
  const settings = (prompt: object) => JSON.stringify({ name: 'Seat', ...prompt })
  const core = temporaryFolder({
    'prompts/a.md': 'You are A.',
    'prompts/b\x03\n.md': 'You are B.',
    'agents/a/config.json': settings({ promptSource: 'prompts/a.md' }),
    'agents/backed/config.json': JSON.stringify({ backing: { prompt: 'prompts/a.md' } }),
    'agents/typing/config.json': settings({ promptSource: 'prompts/b\x03\n.md' }),
    'agents/linked/config.json': settings({ promptSource: 'prompts/linked.md' }),
    'agents/leaving/config.json': settings({ promptSource: `../../${outside}/secret.md` }),
    'agents/unnamed/config.json': '{}',
    'agents/broken/config.json': '{',
    'agents/registry.json': '{}',
  })
  symlinkSync(join(outside, 'secret.md'), join(core, 'prompts/linked.md'))

  const withPrompt = `claude --append-system-prompt "$(cat '${core}/prompts/a.md')"`
  const launch = (id: string) => agentChatLaunch(core, id)
  expect(launch('../a')).toEqual({
    ok: true,
    cwd: join(core, 'agents/a'),
    command: withPrompt,
    name: 'Seat',
    shell: expect.any(String),
  })
  expect(launch('backed')).toMatchObject({ command: withPrompt, name: 'backed' })
  for (const id of ['typing', 'linked', 'leaving', 'unnamed']) {
    expect(launch(id)).toMatchObject({ ok: true, command: 'claude' })
  }
  expect(launch('nobody')).toEqual({
    ok: false,
    error: expect.stringMatching(/^ENOENT: no such file/),
    code: 'not-provisioned',
  })
  expect(launch('broken')).toEqual({ ok: false, error: expect.stringContaining('JSON') })
  expect(launch('..')).toEqual({ ok: false, error: 'no agent id' })
})

test('forty memory files are told, each to its limit', () => {
  const core = temporaryFolder({
    ...Object.fromEntries(
      Array.from({ length: 45 }, (_, index) => [`agents/a/memory/${100 + index}.md`, 'x']),
    ),
    'agents/a/memory/100.md': 'x'.repeat(300_000),
    'agents/a/memory/100b.md/folder': '',
  })
  const files = agentMemory(core, 'a')
  expect(files).toHaveLength(39)
  expect(files.at(-1)?.name).toBe('138.md')
  expect(files[0]?.content).toHaveLength(200_000)
  expect(agentMemory(core, 'b')).toEqual([])
})
