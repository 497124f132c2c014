import { hostname } from 'node:os'
import type { Candidate, SourceFile } from './candidate.ts'
import { redactCommand } from './names.ts'
import { guessAgent } from './owners.ts'

interface Tag {
  name: string
  closes: boolean
  /** What follows, up to the next tag. */
  text: string
}

const CRON_KEYS = ['Minute', 'Hour', 'Day', 'Month', 'Weekday']

/** Beginnings of labels that say whose a job is, not what it does. Its name leaves them out. */
const NAMESPACES = [
  'brackwell',
  'workspace',
  'wrenna-pa',
  'vexel-pa',
  'ilvo-pa',
  'messages-bridge',
  hostname().split('.')[0]!.toLowerCase(),
]

/** A launchd job; null for a file that holds none, such as a binary one. */
export function plistCandidate({ name: fileName, text }: SourceFile): Candidate | null {
  const tags = readTags(text)
  if (!tags.some((tag) => tag.name === 'key')) return null
  const label = textOf(valueAfter(tags, 'Label')) || fileName.replace(/\.plist$/, '')
  const args = valueAfter(tags, 'ProgramArguments')
    .filter((tag) => tag.name === 'string' && !tag.closes)
    .map((tag) => tag.text.trim())
  const program = redactCommand(args)
  return {
    source: 'plist',
    idBase: label.replace(/^ai\./i, ''),
    name: labelToName(label),
    schedule: readSchedule(tags),
    agent: guessAgent(`${label} ${args.join(' ')}`),
    purpose: program ? `launchd: ${program}` : `launchd job ${label}`,
    prompt: program ? `Run the launchd job: ${program}` : `Run the launchd job "${label}".`,
  }
}

/** In one pass, so that a cut-off or hostile file costs no more than another. */
function readTags(xml: string): Tag[] {
  return [...xml.matchAll(/<(\/?)([a-z]+)(?![a-z])[^<>]*>([^<]*)/gi)].map(
    ([, slash, name = '', text = '']) => ({
      name: name.toLowerCase(),
      closes: slash === '/',
      text,
    }),
  )
}

/** The value's tag with all that is in it; nothing without the key. */
function valueAfter(tags: Tag[], key: string): Tag[] {
  const index = tags.findIndex(
    ({ name, closes, text }) =>
      name === 'key' && !closes && text.trim().toLowerCase() === key.toLowerCase(),
  )
  // The next tag closes the key, and the one behind that opens its value.
  return index < 0 ? [] : blockAt(tags, index + 2)
}

function blockAt(tags: Tag[], start: number): Tag[] {
  const kind = tags[start]?.name
  let depth = 0
  const length = tags.slice(start).findIndex(({ name, closes }) => {
    if (name === kind) depth += closes ? -1 : 1
    return depth === 0
  })
  return tags.slice(start, length < 0 ? undefined : start + length)
}

function textOf([first]: Tag[]): string {
  return first?.name === 'string' || first?.name === 'integer' ? first.text.trim() : ''
}

function readSchedule(tags: Tag[]): string {
  const calendar = valueAfter(tags, 'StartCalendarInterval')
  if (calendar.length > 0) {
    // Of several times only the first fits into one schedule.
    const first = calendar.findIndex(({ name }) => name === 'dict')
    const times = first < 0 ? [] : blockAt(calendar, first)
    return CRON_KEYS.map((key) => /^\d+$/.exec(textOf(valueAfter(times, key)))?.[0] ?? '*').join(
      ' ',
    )
  }
  const seconds = Number(/^\d+$/.exec(textOf(valueAfter(tags, 'StartInterval')))?.[0] ?? 0)
  if (seconds === 0) return ''
  if (seconds === 86_400) return '0 0 * * *'
  if (seconds % 3600 === 0) return `every ${seconds / 3600} hours`
  return seconds % 60 === 0 ? `every ${seconds / 60} min` : `every ${seconds} seconds`
}

function labelToName(label: string): string {
  const plain = label.replace(/^ai\./i, '')
  const namespace = NAMESPACES.find((name) => plain.toLowerCase().startsWith(`${name}.`))
  const name = plain
    .slice(namespace ? namespace.length + 1 : 0)
    .replace(/[._\s-]+/g, ' ')
    .trim()
  return name || label || 'launchd job'
}
