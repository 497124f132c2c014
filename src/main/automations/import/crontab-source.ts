import { redact } from '../../application/storage/redact.ts'
import type { Candidate, SourceFile } from './candidate.ts'
import { numberCronDays } from './cron-names.ts'
import { guessAgent } from './owners.ts'

const CRON_NICKNAMES: ReadonlyMap<string, string> = new Map([
  ['@yearly', '0 0 1 1 *'],
  ['@annually', '0 0 1 1 *'],
  ['@monthly', '0 0 1 * *'],
  ['@weekly', '0 0 * * 0'],
  ['@daily', '0 0 * * *'],
  ['@midnight', '0 0 * * *'],
  ['@hourly', '0 * * * *'],
  // A start at boot has no time, and stays as it is written.
  ['@reboot', '@reboot'],
])

const PURPOSE = 'crontab ('
const PROMPT = 'Run the cron command: '

interface Entry {
  schedule: string
  command: string
}

export function* crontabCandidates({ name: fileName, text }: SourceFile): Generator<Candidate> {
  let count = 0
  for (const line of text.split('\n')) {
    const entry = readEntry(line.trim())
    if (!entry) continue
    count += 1
    const command = redact(entry.command)
    yield {
      source: 'crontab',
      idBase: `cron-${fileName}-${count}`,
      name: `cron: ${command.split(' ').slice(-3).join(' ')}`,
      schedule: entry.schedule,
      agent: guessAgent(entry.command),
      purpose: `${PURPOSE}${fileName}): ${command}`,
      prompt: PROMPT + command,
    }
  }
}

/** Whether a definition's purpose or prompt still names the command of its crontab line. */
export function namesCronCommand(job: Pick<Candidate, 'purpose' | 'prompt'>): boolean {
  return job.purpose.startsWith(PURPOSE) || job.prompt.startsWith(PROMPT)
}

function readEntry(line: string): Entry | null {
  if (line === '' || line.startsWith('#') || /^[A-Z_][A-Z0-9_]*\s*=/.test(line)) return null
  const words = line.split(/\s+/)
  if (line.startsWith('@')) {
    const schedule = CRON_NICKNAMES.get(words[0]!.toLowerCase())
    const command = words.slice(1).join(' ')
    return schedule && command ? { schedule, command } : null
  }
  const schedule = numberCronDays(words.slice(0, 5).join(' '))
  if (words.length < 6 || !/^[\d*,/LW?# -]+$/.test(schedule)) return null
  return { schedule, command: words.slice(5).join(' ') }
}
