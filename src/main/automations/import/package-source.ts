import { parseJson, record } from '../../../shared/values.ts'
import { redact } from '../../application/storage/redact.ts'
import type { Candidate } from './candidate.ts'
import { guessAgent } from './owners.ts'

const RECURRING =
  /cron|schedule|daily|hourly|nightly|weekly|monthly|poll|watch|sync|sweep|heartbeat|periodic|every-?\d/i

/** The scripts that sound like recurring work. When they should run only the operator knows. */
export function packageCandidates(text: string): Candidate[] {
  return Object.entries(record(record(parseJson(text)).scripts))
    .filter((script): script is [string, string] => typeof script[1] === 'string')
    .filter(([script, command]) => RECURRING.test(script) || RECURRING.test(command))
    .map(([script, written]) => {
      const command = redact(written)
      return {
        source: 'packageJson',
        idBase: `npm-${script}`,
        name: `npm run ${script}`,
        schedule: '',
        agent: guessAgent(`${script} ${written}`),
        purpose: `package.json script "${script}": ${command}`,
        prompt: `Run the package script: npm run ${script} (${command}).`,
      }
    })
}
