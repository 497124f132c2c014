/*
 * Drives the handlers as a page would, over a Core, an app folder and a data folder on the real
 * disk, and then looks at the files left behind. `createSkillDesk` prepares all of this and runs
 * the tasks in the test's own process. The tests cover updates, packs, links and odd ids, dropped
 * files, the size limit and connected folders.
 */
import { existsSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeFiles } from '../application/test-folder.ts'
import { createTestDesk, PAGE } from '../files/test-desk.ts'
import { skillHandlers } from './index.ts'
import { skillPlaces } from './places.ts'
import { createSkillTasks } from './tasks.ts'

const WESCOT = 'agents/wescot/skills'
/**
 * Lies in the app's `skill-vault`, not in the Core, so each desk offers `reading` without its Core
 * naming it.
 */
const BROUGHT_ALONG = { 'reading/SKILL.md': '# Reading' }

function createSkillDesk(coreFiles: Record<string, string>) {
  const desk = createTestDesk(coreFiles)
  const base = join(desk.core, '..')
  // The app and the data lie beside the Core, so nothing installed ends up among the Core's own
  // files.
  const startup = {
    CORE_ROOT: desk.core,
    MAIN_FOLDER: join(base, 'app'),
    USER_DATA: join(base, 'data'),
  }
  writeFiles(join(startup.MAIN_FOLDER, 'skill-vault', WESCOT), BROUGHT_ALONG)
  const tasks = createSkillTasks(skillPlaces(startup))
  const handlers = skillHandlers({ startup } as Parameters<typeof skillHandlers>[0], {
    workspaces: desk.workspaces,
    logAction: desk.files.logAction,
    // Runs the tasks here instead of in a thread.
    ask: async (task, ...args) => (tasks[task] as (...given: unknown[]) => never)(...args),
  })
  const installed = join(startup.USER_DATA, 'skills', 'installed')
  const read = (file: string) => readFileSync(join(startup.USER_DATA, 'skills', file), 'utf8')
  return { ...desk, handlers, installed, read }
}

test('an update brings the new instructions and keeps what the operator wrote', async () => {
  // Both files claim the id `notes`. The manifest's `sourceRel` shows below that the single
  // document wins over the folder.
  const { core, handlers, read, log } = createSkillDesk({
    [`${WESCOT}/notes.md`]: '# Call notes',
    [`${WESCOT}/notes/SKILL.md`]: '# Not taken: the document comes later',
  })
  // The capital is meant: the files and the log below have `wescot`.
  const install = () => handlers['kelvo:installAgentSkill'](PAGE, 'Wescot', 'notes')
  const first = await install()
  expect(first).toMatchObject({
    ok: true,
    skill: { installed: true, updateAvailable: false },
    manifest: { copiedFiles: ['SKILL.md'], sourceRel: `${WESCOT}/notes.md` },
  })
  // Checks the template to its very end: each section closes with an empty bullet, and no second
  // blank line follows the last.
  expect(read('installed/wescot/notes/personalization.md')).toMatch(
    /^# Call notes personalization\n\nLocal overlay .*\n\n## Workflow preferences\n- \n\n## .*\n- \n$/s,
  )
  const saved = handlers['kelvo:saveSkillPersonalization'](PAGE, 'wescot', 'notes', 'Be brief.')
  expect(await saved).toMatchObject({ ok: true })

  // Only the source changes here. The list has to notice it before anything is installed again.
  writeFiles(core, { [`${WESCOT}/notes.md`]: '# Call notes 2' })
  const catalog = await handlers['kelvo:listAgentSkills'](PAGE, 'wescot')
  expect(catalog.skills[0]).toMatchObject({ id: 'notes', installed: true, updateAvailable: true })
  const second = await install()
  // The label follows the new heading, while the first date of installation is taken over from the
  // former manifest.
  expect(second).toMatchObject({
    manifest: { installedAt: first.ok && first.manifest.installedAt, label: 'Call notes 2' },
  })
  expect(await handlers['kelvo:openInstalledSkill'](PAGE, 'wescot', 'notes')).toMatchObject({
    skillMarkdown: '# Call notes 2',
    personalization: 'Be brief.\n',
    lessons: [],
  })
  // Two installs leave one row, as the second replaces that with the same agent and id, but they
  // leave two entries in the log.
  expect(JSON.parse(read('registry.json')).skills).toHaveLength(1)
  expect(log.map(({ command }) => command)).toEqual(Array(2).fill('install skill wescot/notes'))
})

test('a pack installs its members first, and keeps them when one is missing', async () => {
  const { core, handlers, installed, log } = createSkillDesk({
    [`${WESCOT}/kit/SKILL.md`]: '# Kit',
    [`${WESCOT}/kit/pack.json`]: '{"includes":["reading","missing"]}',
  })
  const install = () => handlers['kelvo:installAgentSkill'](PAGE, 'wescot', 'kit')
  // `reading` comes before `missing` and is installed by the time the error arises. The pack
  // itself would have come last, so nothing of it exists, and the log names the one member alone.
  expect(await install()).toEqual({ ok: false, error: 'Pack include not found: missing' })
  expect(existsSync(join(installed, 'wescot/reading/manifest.json'))).toBe(true)
  expect(existsSync(join(installed, 'wescot/kit'))).toBe(false)
  expect(log.map(({ command }) => command)).toEqual(['install skill wescot/reading'])

  writeFiles(core, { [`${WESCOT}/missing.md`]: '# Found' })
  // The same request succeeds once the member exists, and installs `reading` a second time without
  // harm.
  expect(await install()).toMatchObject({
    skill: { packInstalledCount: 2, packInstalled: true },
    children: [{ id: 'reading' }, { id: 'missing' }],
    pack: { includes: ['reading', 'missing'], installedCount: 2, totalCount: 2 },
  })
  // `kit` is a pack itself, so it can't be a member of another.
  writeFiles(core, {
    [`${WESCOT}/outer/SKILL.md`]: '# Outer',
    [`${WESCOT}/outer/pack.json`]: '{"includes":["kit"]}',
  })
  expect(await handlers['kelvo:installAgentSkill'](PAGE, 'wescot', 'outer')).toMatchObject({
    error: 'Nested skill packs are not supported: kit',
  })
})

test('no id and no link leads a page to a file that is not a skill', async () => {
  const { core, outside, handlers, workspaces } = createSkillDesk({
    [`${WESCOT}/linked/notes.md`]: 'Notes',
    'agents/away/config.json': '{}',
  })
  writeFiles(outside, { 'secret.md': '# Secret', 'skill/SKILL.md': '# Skill' })
  // One link stands for a single document, the next for an agent's whole folder of skills. They
  // fail with different errors.
  symlinkSync(join(outside, 'secret.md'), join(core, WESCOT, 'linked/SKILL.md'))
  symlinkSync(outside, join(core, 'agents/away/skills'))
  const open = (agent: string, skill: string) =>
    handlers['kelvo:openAgentSkillSource'](PAGE, agent, skill)

  expect(await open('wescot', 'linked')).toMatchObject({ error: /symlink/ })
  expect(await open('away', 'skill')).toMatchObject({ error: /outside the Core/ })
  // Opening works with the slug, so this finds Wescot's skill and fails for its link, not for its
  // id. Listing refuses the same id further down.
  expect(await open('../wescot', 'linked')).toMatchObject({ error: /symlink/ })
  // `constructor` is a name that plain objects inherit, so a lookup by key could seem to find it.
  // It must end like any unknown id.
  expect(await open('constructor', '..')).toEqual({ ok: false, error: 'Skill source not found' })
  const source = await open('wescot', 'reading')
  expect(source).toMatchObject({ ok: true, readOnly: true, rel: `${WESCOT}/reading` })
  // Opening a source grants reading only: the same path is still refused where full access is
  // needed.
  expect(workspaces.assertReadablePath(source.ok ? source.path : '')).toMatch(/reading.SKILL\.md$/)
  expect(() => workspaces.assertAllowedPath(source.ok ? source.path : '')).toThrow()

  expect(await handlers['kelvo:listAgentSkills'](PAGE, '../wescot')).toEqual({
    ok: false,
    error: 'Invalid agent id',
    agent: 'wescot',
    skills: [],
  })
  // Installing refuses the linked document too, so its text can't get in as a copy.
  const install = handlers['kelvo:installAgentSkill'](PAGE, 'wescot', 'linked')
  expect(await install).toMatchObject({ ok: false, error: /must be a text file/ })
})

test('what its source has dropped stays here, but not in a folder, whose agents read it', async () => {
  const { core, outside, handlers, installed, workspaces } = createSkillDesk({
    [`${WESCOT}/calls/SKILL.md`]: '# Calls',
    [`${WESCOT}/calls/old/script.md`]: 'Never call twice.',
    [`${WESCOT}/calls/lessons.md`]: 'Kept',
  })
  const { id } = workspaces.addWorkspace({ root: outside })
  const install = async () => {
    await handlers['kelvo:installAgentSkill'](PAGE, 'wescot', 'calls')
    await handlers['kelvo:installAgentSkillToWorkspace'](PAGE, 'wescot', 'calls', id)
  }
  await install()
  // The copy on this machine comes first, the one in the connected folder second. The two rows of
  // `left` keep that order.
  const copies = [join(installed, 'wescot/calls/base'), join(outside, '.orrelin', WESCOT, 'calls')]
  for (const copy of copies) writeFiles(copy, { 'mine.md': 'Mine' })
  rmSync(join(core, WESCOT, 'calls/old'), { recursive: true })
  await install()
  const left = copies.map((copy) =>
    ['SKILL.md', 'lessons.md', 'mine.md', 'old'].map((name) => existsSync(join(copy, name))),
  )
  // Only `old`, dropped by the source, differs: the local copy keeps it, the connected folder
  // loses it. `mine.md`, which no install brought, stays in both.
  expect(left).toEqual([
    [true, true, true, true],
    [true, true, true, false],
  ])

  const [base = ''] = copies
  // `old/script.md` is still a file in the local copy, and first has to give way to a folder of
  // that name. The second round turns the folder back into a file.
  for (const file of ['old/script.md/part.md', 'old/script.md']) {
    rmSync(join(core, WESCOT, 'calls/old'), { recursive: true, force: true })
    writeFiles(core, { [`${WESCOT}/calls/${file}`]: 'In its place' })
    await install()
    expect(readFileSync(join(base, file), 'utf8')).toBe('In its place')
  }
})

test('a personalization has a limit, and needs an installed skill', async () => {
  const { handlers } = createSkillDesk({})
  const save = (length: number) =>
    handlers['kelvo:saveSkillPersonalization'](PAGE, 'wescot', 'reading', 'x'.repeat(length))
  expect(await save(1)).toEqual({ ok: false, error: 'Skill is not installed' })
  await handlers['kelvo:installAgentSkill'](PAGE, 'wescot', 'reading')
  // Each `x` is one byte, so 256,000 of them are exactly 250 * 1024 and still fit. One more is
  // refused.
  expect(await save(256_000)).toMatchObject({ ok: true })
  expect(await save(256_001)).toEqual({ ok: false, error: 'Personalization is too large' })
})

test('a pack goes to the agents of a connected folder, and their notes stay', async () => {
  const { outside, handlers, workspaces } = createSkillDesk({
    [`${WESCOT}/kit/SKILL.md`]: '# Kit',
    [`${WESCOT}/kit/pack.json`]: '{"includes":["reading"]}',
    [`${WESCOT}/kit/personalization.md`]: 'Theirs',
  })
  const { id } = workspaces.addWorkspace({ root: outside })
  const install = (workspace: string) =>
    handlers['kelvo:installAgentSkillToWorkspace'](PAGE, 'wescot', 'kit', workspace)
  expect(await install(id)).toMatchObject({ ok: true, children: [{ ok: true }] })
  const layer = join(outside, '.orrelin')
  expect(readFileSync(join(layer, WESCOT, 'reading/SKILL.md'), 'utf8')).toBe('# Reading')
  const manifest = JSON.parse(readFileSync(join(layer, 'workspace.json'), 'utf8'))
  // The folder's own manifest records the pack under its agent.
  expect(manifest.agents.wescot.installedPacks).toEqual(['kit'])

  const own = join(layer, WESCOT, 'kit/personalization.md')
  // The source has a `personalization.md` as well, so a plain copy on the next install would put
  // `Theirs` in place of this.
  writeFileSync(own, 'Mine')
  await install(id)
  expect(readFileSync(own, 'utf8')).toBe('Mine')

  const notFound = { error: 'User workspace not found or built-in workspace selected' }
  // A built-in workspace is refused with the same words as an unknown one.
  expect(await install('__brackwell__')).toMatchObject(notFound)
  rmSync(outside, { recursive: true })
  // The folder is still connected but gone from the disk, which has an error of its own.
  expect(await install(id)).toMatchObject({ error: `The folder ${outside} isn't there now` })
})
