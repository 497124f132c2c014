/*
 * Builds Cores, vaults and install folders on disk and checks what the catalog makes of them. Most
 * tests go through `readCatalog`; the helpers for choosing files, hashing them and reading titles
 * are also called directly. The last test reads the vault that comes with the app, so it guards
 * the skill documents themselves and not only the code.
 */
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { readCatalog } from './catalog.ts'
import { safeSkillFiles, skillFiles, skillSourceDigest } from './safe-files.ts'
import { skillDescriptionFromMarkdown, skillTitleFromMarkdown } from './skill-document.ts'

/**
 * The three roots are only paths: each exists on disk only if `files` puts something below it.
 */
function createPlaces(files: Record<string, string>) {
  const folder = temporaryFolder(files)
  return {
    folder,
    coreRoot: join(folder, 'core'),
    vault: join(folder, 'vault'),
    installRoot: join(folder, 'data'),
  }
}

const SKILLS = 'core/agents/wescot/skills'

test('lists folders, single documents and the vault, each skill once', () => {
  const places = createPlaces({
    [`${SKILLS}/price-check/SKILL.md`]: '---\nname: "Price check"\n---\nCompares\nprices.\n\nMore.',
    [`${SKILLS}/call_notes.md`]: 'Writes notes.',
    [`${SKILLS}/.hidden/SKILL.md`]: '# Hidden',
    [`${SKILLS}/drafts/notes.md`]: '# No skill',
    'vault/agents/wescot/skills/price-check/SKILL.md': '# Former price check',
    'vault/agents/wescot/skills/reading/SKILL.md': '# Reading',
    'elsewhere/SKILL.md': '# Elsewhere',
  })
  // The link leads to a folder with a valid `SKILL.md`, yet it is not listed, because a folder
  // entry for a link doesn't count as a directory.
  symlinkSync(join(places.folder, 'elsewhere'), join(places.folder, SKILLS, 'linked'))
  const seen = readCatalog(places, 'wescot').map(({ id, label, description, sourceRel }) => [
    ...[id, label, description, sourceRel],
  ])
  // The Core's `price-check` wins over the one in the vault. `call_notes.md` has neither a name
  // nor a heading, so its file name becomes the label, with a space for the underscore and the
  // extension kept.
  expect(seen).toEqual([
    ['call_notes', 'call notes.md', 'Writes notes.', 'agents/wescot/skills/call_notes.md'],
    ['price-check', 'Price check', 'Compares prices.', 'agents/wescot/skills/price-check'],
    ['reading', 'Reading', '', 'agents/wescot/skills/reading'],
  ])
  // This name is a member of every plain object, so a lookup in one would find something where no
  // agent exists.
  expect(readCatalog(places, 'constructor')).toEqual([])
})

test('copies and hashes short texts alone, whoever made the skill', () => {
  // The limits are tried from both sides: a file of exactly 1 MiB is taken and one byte more is
  // not, and `a/b/c` is still read while `a/b/c/d` is too deep. `.codex` is let in though other
  // names with a leading dot are not, and a zero byte marks a text as binary.
  const { folder } = createPlaces({
    'skill/SKILL.md': 'Do it',
    'skill/B.yml': '',
    'skill/a/b/c/deep.txt': '',
    'skill/a/b/c/d/deeper.txt': '',
    'skill/.codex/agent.JSON': '{}',
    'skill/.env.txt': 'secret',
    'skill/node_modules/index.json': '{}',
    'skill/run.sh': 'rm',
    'skill/binary.md': 'a\0b',
    'skill/full.md': 'x'.repeat(1024 * 1024),
    'skill/too-large.md': 'x'.repeat(1024 * 1024 + 1),
    'secret.md': 'secret',
  })
  const skill = join(folder, 'skill')
  symlinkSync(join(folder, 'secret.md'), join(skill, 'linked.md'))
  const names = [...safeSkillFiles(skill)].map(({ rel }) => rel)
  expect(names).toEqual(['.codex/agent.JSON', 'a/b/c/deep.txt', 'B.yml', 'full.md', 'SKILL.md'])

  const digest = skillSourceDigest(skill)
  // A script is not among the files that are copied, so changing it must not look like an update.
  writeFileSync(join(skill, 'run.sh'), 'changed')
  expect(skillSourceDigest(skill)).toBe(digest)
  writeFileSync(join(skill, 'B.yml'), 'changed')
  expect(skillSourceDigest(skill)).not.toBe(digest)
})

test.each([
  ['{', "The pack.json of wescot/kit can't be read: "],
  ['[]', 'Invalid skill pack manifest'],
  ['{"id":"other"}', 'Pack manifest id mismatch for wescot/kit'],
  ['{"agent":"truvo"}', 'Pack manifest agent mismatch for wescot/kit'],
  ['{"includes":["one","../Two"]}', 'Invalid skill pack include: ../Two'],
  ['{"includes":["kit"]}', 'Skill pack cannot include itself: kit'],
])('a pack that says %s is refused, and other agents keep their skills', (pack, message) => {
  const places = createPlaces({
    [`${SKILLS}/kit/SKILL.md`]: '# Kit',
    [`${SKILLS}/kit/pack.json`]: pack,
    'core/agents/truvo/skills/emails.md': '# Emails',
  })
  // The error takes the agent's whole catalog with it, not just the pack, but goes no further than
  // that agent.
  expect(() => readCatalog(places, 'wescot')).toThrow(message)
  expect(readCatalog(places, 'truvo')).toHaveLength(1)
})

test('a pack knows how much of it is installed, and a changed source offers an update', () => {
  // The includes are trimmed and the empty one is dropped, which leaves two. Only `one` is
  // installed, so the pack counts 1. The damaged manifest makes `kit` itself count as not
  // installed, and `two` offers no update because its manifest holds no digest to compare.
  const places = createPlaces({
    [`${SKILLS}/kit/SKILL.md`]: '# Kit',
    [`${SKILLS}/kit/pack.json`]: '{"includes":[" one ","missing",""]}',
    [`${SKILLS}/one/SKILL.md`]: '# One',
    [`${SKILLS}/two/SKILL.md`]: '# Two',
    'data/installed/wescot/one/manifest.json': '{"sourceDigest":"old","installedAt":"then"}',
    'data/installed/wescot/two/manifest.json': '{}',
    'data/installed/wescot/kit/manifest.json': 'damaged',
  })
  expect(readCatalog(places, 'wescot')).toMatchObject([
    { id: 'kit', installed: false, packIncludes: ['one', 'missing'], packInstalledCount: 1 },
    { id: 'one', installed: true, installedAt: 'then', updateAvailable: true },
    { id: 'two', installed: true, installedAt: null, updateAvailable: false },
  ])
})

// A heading goes before the `name` in the front matter, as the second row shows, and of two names
// the last one counts. A `#` without a space after it starts no heading, so `#tag` is read as the
// description.
test.each([
  ['---\nname: One\nname: "Two\' \n---', "Two'", ''],
  ['---\r\nname: One\r\n---\r\n# Heading', 'Heading', ''],
  [
    '---\ndescription: >-\n  Over two\n  lines.\nowner: ada\n---\n#  Spaced  ',
    'Spaced',
    'Over two lines.',
  ],
  ['#tag\n\nText', 'fallback', '#tag'],
])('reads %j', (markdown, title, description) => {
  expect(skillTitleFromMarkdown(markdown, 'fallback')).toBe(title)
  expect(skillDescriptionFromMarkdown(markdown)).toBe(description)
})

test('every skill that comes with the app says what it is for and can be installed', () => {
  const vault = join(import.meta.dirname, '..', 'skill-vault')
  // The Core and the install folder don't exist, so only skills of the vault can be listed.
  const places = { ...createPlaces({}), vault }
  const skills = ['oskin', 'truvo', 'lumo'].map((agent) => readCatalog(places, agent))
  // These numbers, and the 13 documents below, have to change whenever a skill or one of its files
  // is added to the vault or removed.
  expect(skills.map(({ length }) => length)).toEqual([6, 3, 3])
  const documents = skills.flat().flatMap((skill) => {
    // Coding agents take no other name.
    expect(skill.label).toBe(skill.id)
    // One line that starts with a capital, ends with a full stop and has at least 62 characters.
    expect(skill.description).toMatch(/^[A-Z].{60,}\.$/)
    // They read the head as YAML, in which a text over several lines has to be indented.
    const head = readFileSync(skill.sourceSkillMd, 'utf8')
    expect(head).toMatch(/^---\nname: .+\ndescription: (?:\w|>-\n {2}\w)/)
    return skillFiles(skill)
  })
  expect(documents).toHaveLength(13)
})
