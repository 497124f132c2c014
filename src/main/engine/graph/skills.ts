import { lstatSync } from 'node:fs'
import { basename, dirname, join, relative, sep } from 'node:path'
import { capitalizeWords } from '../../../shared/capitalize-words.ts'
import { cutText } from '../../../shared/cut-text.ts'
import { readText } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { listFiles } from '../core/reading.ts'

export interface GraphSkill {
  name: string
  path: string
  /** From the folder that holds the Core. */
  rel: string
  summary: string
  runtimeOwner?: string
  status?: string
}

interface SkillRoot {
  folder: string
  runtimeOwner: string
  status: 'prompt-skill' | 'runtime-skill' | 'agent-plugin'
}

const CORE_ROOTS: SkillRoot[] = [
  {
    folder: 'agents/prompts/skills',
    runtimeOwner: 'Brackwell agent prompt',
    status: 'prompt-skill',
  },
  { folder: 'skills', runtimeOwner: 'Brackwell repo runtime', status: 'runtime-skill' },
  { folder: '.claude/skills', runtimeOwner: 'Claude runtime plugin', status: 'agent-plugin' },
  { folder: '.codex/skills', runtimeOwner: 'Codex runtime plugin', status: 'agent-plugin' },
]
const TESSELLAR_ROOTS: SkillRoot[] = [
  {
    folder: 'agents/prompts/skills',
    runtimeOwner: 'Tessellar agent prompt',
    status: 'prompt-skill',
  },
  { folder: '.agents/skills', runtimeOwner: 'Tessellar runtime', status: 'runtime-skill' },
]
const SKILL_DEPTH = 4
const SUMMARY_LENGTH = 140

/** Files beside the Core that route work as skills do, without lying where skills do. */
const ROUTING_SKILLS = [
  {
    name: 'Canonical Image Command',
    rel: 'tessellar/agents/commands/image.md',
    summary: 'Starts every image job.',
  },
  {
    name: 'Image System Routing',
    rel: 'tessellar/config/image-routing.json',
    summary: 'Chooses the image system for a job.',
  },
  {
    name: 'Codex Image Lab Architecture',
    rel: 'tessellar/docs/image-prompt-architecture.md',
    summary: 'How image prompts are put together.',
  },
  {
    name: 'Vexel Video Master',
    rel: 'tessellar/.agents/skills/video-master/SKILL.md',
    summary: 'Takes video work from cut to export.',
  },
  {
    name: 'Video Design Philosophy',
    rel: 'tessellar/docs/video-design.md',
    summary: 'What a good video looks like here.',
  },
]

/** Every skill that the Core and its sibling content folder hold, by name. */
export function discoverGraphSkills({ coreRoot, workspaceRoot }: EngineFrame): GraphSkill[] {
  const tessellar = join(workspaceRoot, 'tessellar')
  const found = [
    ...CORE_ROOTS.flatMap((root) => readSkillRoot(coreRoot, root, workspaceRoot)),
    ...TESSELLAR_ROOTS.flatMap((root) => readSkillRoot(tessellar, root, workspaceRoot)),
  ]
  return injectGraphRoutingSkills(found, workspaceRoot).sort((a, b) => compare(a.name, b.name))
}

const { compare } = new Intl.Collator()

function readSkillRoot(
  base: string,
  { folder, runtimeOwner, status }: SkillRoot,
  workspaceRoot: string,
): GraphSkill[] {
  const isSkill = (path: string) =>
    (status === 'prompt-skill' ? path.endsWith('.md') : basename(path) === 'SKILL.md') &&
    !dirname(path).split(sep).includes('archive')
  return listFiles(join(base, folder), SKILL_DEPTH, ['node_modules', '.git'])
    .filter((path) => isSkill(path) && isOwnFile(path))
    .map((path) => ({
      name: skillName(path),
      path,
      rel: relative(workspaceRoot, path),
      summary: firstGraphLine(path),
      runtimeOwner,
      status,
    }))
}

function isOwnFile(path: string): boolean {
  return lstatSync(path, { throwIfNoEntry: false })?.isFile() ?? false
}

function injectGraphRoutingSkills(skills: GraphSkill[], workspaceRoot: string): GraphSkill[] {
  const routing = ROUTING_SKILLS.map((skill) => ({
    ...skill,
    path: join(workspaceRoot, skill.rel),
  })).filter(({ path }) => isOwnFile(path))
  const summaries = new Map(routing.map(({ path, summary }) => [path, summary]))
  const known = new Set(skills.map(({ path }) => path))
  return [
    ...skills.map((skill) => ({
      ...skill,
      summary: skill.summary || summaries.get(skill.path) || '',
    })),
    ...routing.filter(({ path }) => !known.has(path)),
  ]
}

function skillName(path: string): string {
  const raw = basename(path) === 'SKILL.md' ? basename(dirname(path)) : basename(path, '.md')
  return capitalizeWords(raw.replace(/[-_]+/g, ' '))
}

function firstGraphLine(path: string): string {
  const lines = (readText(path) ?? '').split('\n').map((line) => line.replace(/^#+\s*/, '').trim())
  return cutText(lines.find((line) => line !== '' && !line.startsWith('---')) ?? '', SUMMARY_LENGTH)
}
