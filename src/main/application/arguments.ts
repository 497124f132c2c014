/** What a page sends is a stranger's input: handlers turn it into what they need with these. */

/** Absent, null, false and zero give the empty text. */
export function text(value: unknown): string {
  return value ? String(value) : ''
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function record(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

export function textList(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []
}

export function errorMessage(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
