/**
 * What pages send and files hold is a stranger's input: these turn it into what is needed, whatever
 * it is.
 */

/**
 * Absent, null, false and zero give the empty text, and so do lists and records: turned into text,
 * some of them fail and none names anything.
 */
export function text(value: unknown): string {
  return value && typeof value !== 'object' ? String(value) : ''
}

/**
 * For texts that are kept: an endless one would be read again at every start. `what` begins the
 * message.
 */
export function boundedText(value: unknown, length: number, what: string): string {
  const given = text(value)
  if (given.length > length) throw new Error(`${what} is too long (max ${length} characters)`)
  return given
}

/** How many rows a page wants: `usual` when it doesn't say. */
export function boundedCount(value: unknown, usual: number, most: number): number {
  return Math.min(Math.max(Math.trunc(Number(text(value))) || usual, 1), most)
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/** Null for a text that is missing or no JSON. */
export function parseJson(json: string | null): unknown {
  try {
    return JSON.parse(json ?? 'null')
  } catch {
    return null
  }
}

const DEEPEST = 500

/**
 * For lines of journals, which go on to pages. One that is nested too deep to be written again would
 * keep all others from them, and take seconds to read, so it counts as broken.
 */
export function parseLine(line: string): unknown {
  // Each level takes two brackets at least.
  if (line.length > 2 * DEEPEST && isTooDeep(line)) throw new Error('The JSON is nested too deep')
  return JSON.parse(line)
}

function isTooDeep(json: string): boolean {
  let depth = 0
  let isInText = false
  for (let index = 0; index < json.length; index += 1) {
    const sign = json[index]
    if (sign === '"') isInText = !isInText
    else if (isInText) index += sign === '\\' ? 1 : 0
    else if (sign === '[' || sign === '{') depth += 1
    else if (sign === ']' || sign === '}') depth -= 1
    if (depth > DEEPEST) return true
  }
  return false
}

/** Null for anything but a line that holds a JSON record. */
export function parseRecord(line: string): Record<string, unknown> | null {
  try {
    const value = parseLine(line)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/** The records in a list. Whatever else it holds is left out. */
export function records(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

export function textList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []
}

/** For lists that people write by hand: a lone text stands for a list of one. */
export function textOrList(value: unknown): string[] {
  return typeof value === 'string' && value ? [value] : textList(value)
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
