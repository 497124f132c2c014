import { join } from 'node:path'
import { readText } from '../storage/files.ts'

/** Reads a `.env` file's text. No `export`, escapes or expansion: a value is the rest of its line. */
export function parseEnv(text: string): Record<string, string> {
  const values: Record<string, string> = {}
  for (const rawLine of text.split('\n')) {
    const line = rawLine.trim()
    const equals = line.indexOf('=')
    if (line.startsWith('#') || equals < 0) continue
    const key = line.slice(0, equals).trim()
    if (key) values[key] = unquote(line.slice(equals + 1).trim())
  }
  return values
}

function unquote(value: string): string {
  const quoted = value.length >= 2 && /^(".*"|'.*')$/s.test(value)
  return quoted ? value.slice(1, -1) : value
}

/** Fills unset variables only; an empty one counts as set. Answers the keys it set. */
export function loadDotEnv(folder: string, environment: NodeJS.ProcessEnv = process.env): string[] {
  const values = parseEnv(readText(join(folder, '.env')) ?? '')
  const missing = Object.entries(values).filter(([key]) => environment[key] === undefined)
  for (const [key, value] of missing) environment[key] = value
  return missing.map(([key]) => key)
}
