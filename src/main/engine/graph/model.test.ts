import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import type { ScheduleItem } from '../../../shared/operations/types.ts'
import { createCollector } from '../collection/collect.ts'
import { createTestCore } from '../core/test-core.ts'
import { buildOrrelinGraphModel } from './model.ts'
import { discoverGraphSkills } from './skills.ts'
import { loadSubbuckets, subbucketForAutomation, subbucketForSkill } from './subbuckets.ts'

const CONFIG = 'orrelin-mind/runtime/kelvo/constellation-config.json'

async function graphOf(files: Record<string, string>, items: Partial<ScheduleItem>[] = []) {
  const frame = createTestCore(files)
  const model = await createCollector(frame)()
  const schedule = items.map((item) => ({
    agent: '',
    schedule: '',
    purpose: '',
    lastRun: null,
    ...item,
  }))
  model.schedule.items = schedule as ScheduleItem[]
  const graph = buildOrrelinGraphModel(frame, loadSubbuckets(frame.coreRoot), model)
  const node = (id: string) => graph.nodes.find((candidate) => candidate.id === id)
  const linkTo = (id: string) => graph.links.find(({ target }) => target === id)
  return { frame, ...graph, node, linkTo, now: model.generatedAtMs }
}

test('an idle Core shows its areas at rest', async () => {
  const { nodes, links, node, linkTo, meta } = await graphOf({})
  expect([nodes.length, links.length]).toEqual([31, 30])
  expect(node('root')).toMatchObject({ phase: 2.426, x: 0, y: 0 })
  expect(node('bucket:clients')).toMatchObject({
    val: 9.05,
    pulsing: false,
    status: 'healthy',
    notifications: ['0 workflows', '0 active skills'],
  })
  expect(linkTo('bucket:clients')).toMatchObject({ source: 'root', active: false, standby: false })
  expect(node('sub:mind-agents')).toMatchObject({ x: 150, y: -150, notifications: ['0 workflows'] })
  expect(nodes.filter(({ id }) => id.startsWith('sub:internal')).map(({ x, y }) => [x, y])).toEqual(
    [
      [-255, -363],
      [-147, -255],
      [-255, -147],
      [-363, -255],
    ],
  )
  expect(meta?.activity).toEqual([])
})

test('work that is due shows in its area, and failures on the way to it', async () => {
  const nextFireMs = Date.now() + 1_800_000
  const soon = await graphOf({ 'AUTOMATIONS.md': '' }, [
    { name: 'Weekly research scan', nextFireMs },
  ])
  expect(soon.node('bucket:research')).toMatchObject({
    soon: 1,
    notifications: expect.arrayContaining(['1 jobs firing within 1h', '1 workflows']),
  })
  expect(soon.node('sub:research-market')).toMatchObject({
    automations: [{ name: 'Weekly research scan', schedule: '' }],
    files: ['AUTOMATIONS.md'],
  })

  const lastRun = { ts: new Date().toISOString(), tMs: Date.now(), label: 'x', rc: 1 }
  const failed = await graphOf({}, [{ name: 'Weekly research scan', lastRun }])
  for (const id of ['bucket:research', 'sub:research-market']) {
    expect(failed.node(id)?.status).toBe('failed')
    expect(failed.linkTo(id)?.active).toBe(true)
  }
})

test('commits are ordered by moment, whatever their offsets', async () => {
  const frame = createTestCore({})
  const at = (minutesAgo: number, offset: string, hours: number) => {
    const local = new Date(Date.now() - minutesAgo * 60_000 + hours * 3_600_000)
    return `${local.toISOString().slice(0, 19)}${offset}`
  }
  const commits = [
    ['early', at(90, '+09:00', 9)],
    ['late', at(30, '-08:00', -8)],
  ] as const
  for (const [repo, date] of commits) {
    const cwd = join(frame.workspaceRoot, repo)
    mkdirSync(cwd)
    const env = { ...process.env, GIT_AUTHOR_DATE: date, GIT_COMMITTER_DATE: date }
    const identity = ['-c', 'user.name=Test', '-c', 'user.email=test@example.com']
    execFileSync('git', ['init', '--quiet'], { cwd })
    execFileSync(
      'git',
      [...identity, 'commit', '--quiet', '--allow-empty', '-m', '</script> | b'],
      {
        cwd,
        env,
      },
    )
  }
  const { meta } = buildOrrelinGraphModel(frame, loadSubbuckets(''), await createCollector(frame)())
  expect(meta?.activity).toMatchObject([
    { repo: 'late', host: 'mac', subject: '</script> | b' },
    { repo: 'early' },
  ])
})

test.each([
  ['Meta ads lead sync', 'outreach-campaigns'],
  ['Weekly research brief', 'research-market'],
  ['Daily priorities sweep', 'internal-ops'],
  ['Zzz', 'internal-ops'],
])('the automation "%s" belongs to %s', (name, id) =>
  expect(subbucketForAutomation(loadSubbuckets(''), { name }).id).toBe(id),
)

test('lists of groups that do not work', async () => {
  const own = { id: 'own', bucket: 'mind', label: 'Own' }
  const config = (subbuckets: unknown) => JSON.stringify({ subbuckets })
  const ids = (files: Record<string, string>) =>
    loadSubbuckets(createTestCore(files).coreRoot).map(({ id }) => id)
  const broken = config([{ ...own, match: '(' }])
  expect(ids({ [CONFIG]: broken })).toHaveLength(22)
  expect(
    ids({ [CONFIG]: config([null]), 'kelvo/constellation-config.json': config([own]) }),
  ).toEqual(['own'])
  await expect(graphOf({ [CONFIG]: config([{ ...own, bucket: 'nowhere' }]) })).rejects.toThrow(
    'puts the group "own" into "nowhere"',
  )
  await expect(graphOf({ [CONFIG]: config([own]) }, [{ name: 'Zzz' }])).rejects.toThrow(
    'lacks the group "internal-ops"',
  )
})

test('skills are found where each kind of agent keeps them', () => {
  const frame = createTestCore({
    'agents/prompts/skills/glaze-notes.md': '---\n\n## Mixes glazes\n',
    'skills/pdf-to-md/SKILL.md': '',
    'skills/pdf-to-md/notes.md': '',
    'skills/archive/old/SKILL.md': '',
    'skills/1/2/3/4/SKILL.md': '',
    'skills/1/2/3/4/5/SKILL.md': '',
  })
  const routing = join(frame.workspaceRoot, 'tessellar/.agents/skills/video-master/SKILL.md')
  mkdirSync(dirname(routing), { recursive: true })
  writeFileSync(routing, '')
  const skills = discoverGraphSkills(frame)
  expect(skills.map(({ name, summary }) => [name, summary])).toEqual([
    ['4', ''],
    ['Glaze Notes', 'Mixes glazes'],
    ['Pdf To Md', ''],
    ['Video Master', 'Takes video work from cut to export.'],
  ])
  const groups = skills.map((skill) => subbucketForSkill(loadSubbuckets(''), skill).id)
  expect(groups).toEqual(['mind-skills', 'mind-agents', 'mind-skills', 'creative-content'])
})
