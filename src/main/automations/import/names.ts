import { capitalizeWords } from '../../../shared/capitalize-words.ts'
import { redact } from '../../application/storage/redact.ts'

/** The lookbehind has each word tried once: a table's cell may be a single word of megabytes. */
const SCRIPT_FILE =
  /(?<![\p{L}\p{M}\p{N}_.-])([\p{L}\p{M}\p{N}_.-]+)\.(?:js|cjs|mjs|sh|py|ts)(?!\w)/u
const CRON_START = /^[\d*,/-]+\s+[\d*,/-]+(?:\s+\S+){3}/
const COMMAND_WORD = /\b(?:node|bash|sh|python3?|cd|npm|pnpm|yarn|cron|crontab)\b/
const COMMAND_SIGN = /&&|\|\||[`$<>]|(?:^|\W)scripts\/|\/[\w.-]+\/[\w.-]/

function looksLikeCronOrCommand(text: string): boolean {
  const plain = text.trim()
  return [CRON_START, COMMAND_WORD, COMMAND_SIGN, SCRIPT_FILE].some((shape) => shape.test(plain))
}

/** Some registries name a job by its command: then the script or the purpose says more. */
export function friendlyName(name: string, purpose: string): string {
  if (name !== '' && !looksLikeCronOrCommand(name)) return name
  const script = SCRIPT_FILE.exec(`${name} ${purpose}`)?.[1]
  return (
    (script && titleizeBase(script)) ||
    purpose.split(' ').slice(0, 8).join(' ') ||
    name ||
    'automation'
  )
}

function titleizeBase(text: string): string {
  return capitalizeWords(text.replace(/[._\s-]+/g, ' ').trim())
}

/** Commands hold secrets where their authors found it handy, and definitions are plain files. */
export function redactCommand(args: readonly string[]): string {
  return (
    args
      // `redact` hides a value up to its first blank, but a value that is a whole argument may go on.
      .map((arg) => redact(arg).replace(/^(\w+=\[redacted\])[\s\S]*/, '$1'))
      .join(' ')
  )
}
