import type { IndexSkill } from '../../../shared/operations/model.ts'
import { slugOf } from '../core/slugs.ts'

interface SkillMatch {
  skill: IndexSkill
  /** The text names the skill. */
  explicit: boolean
}

const SKILLS_KEPT = 8
const IMAGE_WORDS =
  /image|creative|vexel|carousel|static|paid-single|paid-carousel|generate-image|inspiration/
const VIDEO_WORDS = /video|reel|long-form|edit-batch|video-studio|clip|caption|motion/

/** Which words of an automation suggest a skill with the topic in its slug. */
const TOPICS: readonly [topic: string, words: RegExp][] = [
  ['video', /video|reel|long-form|edit/],
  ['image', IMAGE_WORDS],
  ['task', /task|priorit/],
  ['compliance', /compliance|legal/],
]

/** Skills that lead the list whenever an automation is about their medium. */
const PINNED: readonly [words: RegExp, names: string[]][] = [
  [
    IMAGE_WORDS,
    ['canonical image command', 'image system routing', 'codex image lab architecture'],
  ],
  [VIDEO_WORDS, ['vexel video master', 'video design philosophy']],
]

/** `text` is lower-case. */
export function matchSkills(skills: IndexSkill[], text: string): SkillMatch[] {
  let matches = skills.flatMap((skill) => matchSkill(skill, text) ?? [])
  const pinnedNames = PINNED.flatMap(([words, names]) => (words.test(text) ? names : []))
  for (const name of pinnedNames) {
    const skill = skills.find((candidate) =>
      [candidate.name, candidate.canonicalRouteName].some((known) => known?.toLowerCase() === name),
    )
    if (skill && !matches.some((match) => match.skill.path === skill.path)) {
      matches = [{ skill, explicit: false }, ...matches]
    }
  }
  return matches.slice(0, SKILLS_KEPT)
}

function matchSkill(skill: IndexSkill, text: string): SkillMatch | null {
  const slug = skill.slug || slugOf(skill.name)
  const contains = (part: string | undefined) => !!part && text.includes(part.toLowerCase())
  const explicit = contains(slug) || contains(skill.rel)
  const suggested =
    (skill.routingKeywords ?? []).some(contains) ||
    TOPICS.some(([topic, words]) => slug.includes(topic) && words.test(text))
  return explicit || suggested ? { skill, explicit } : null
}
