import type { Candidate, SourceFile } from './candidate.ts'
import { numberCronDays } from './cron-names.ts'
import { guessAgent } from './owners.ts'

/** A candidate for each time at which a GitHub Actions workflow starts. */
export function workflowCandidates({ path, name: fileName, text }: SourceFile): Candidate[] {
  const lines = text.split('\n')
  const crons = readCrons(lines)
  const title = workflowName(lines) ?? fileName.replace(/\.ya?ml$/, '')
  return crons.map((cron, index) => {
    const name = crons.length > 1 ? `${title} (${index + 1})` : title
    return {
      source: 'githubActions',
      idBase: name,
      name,
      schedule: numberCronDays(cron),
      agent: guessAgent(`${title} ${path}`),
      purpose: `GitHub Actions workflow ${fileName}`,
      prompt: `Run the GitHub Actions workflow "${title}" (cron ${cron}).`,
    }
  })
}

function workflowName(lines: string[]): string | null {
  for (const line of lines) {
    const name = /^\s*name:\s*["']?([^"'#]+)/.exec(line)?.[1]?.trim()
    if (name) return name
  }
  return null
}

function readCrons(lines: string[]): string[] {
  const crons: string[] = []
  /** The indentation of the `schedule:` that the lines stand below; -1 outside. */
  let blockIndent = -1
  for (const line of lines) {
    const content = line.trimStart()
    if (content === '' || content.startsWith('#')) continue
    const indent = line.length - content.length
    if (/^schedule:/.test(content)) blockIndent = indent
    else if (indent <= blockIndent && !content.startsWith('-')) blockIndent = -1
    if (blockIndent < 0 && !content.includes('- cron')) continue
    const fields = /cron:\s*["']?([^"'#]+)/.exec(content)?.[1]?.trim().split(/\s+/)
    if (fields?.length === 5) crons.push(fields.join(' '))
  }
  return crons
}
