import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { stripMd } from '../../../shared/schedules/inline-markdown.ts'
import { parseAutomations } from '../../../shared/schedules/registry-table.ts'
import { redact } from '../../application/storage/redact.ts'
import type { Candidate, SourceFile } from './candidate.ts'
import { friendlyName } from './names.ts'
import { resolveAgent } from './owners.ts'

/** The jobs of Markdown registries. One that stands in two of them is taken once. */
export function* registryCandidates(files: Iterable<SourceFile>): Generator<Candidate> {
  const seen = new Set<string>()
  for (const { text } of files) {
    for (const row of parseAutomations(text)) {
      const written = stripMd(row.schedule)
      const key = `${row.name}|${written}`.toLowerCase()
      if (seen.has(key)) continue
      seen.add(key)
      const purpose = redact(row.purpose)
      const name = friendlyName(redact(row.name), purpose)
      yield {
        source: 'automationsMd',
        idBase: name,
        name,
        schedule: redact(classifySchedule(row.schedule).cron ?? written),
        agent: resolveAgent(row.agent),
        purpose,
        prompt: purpose || `Run the "${name}" automation.`,
      }
    }
  }
}
