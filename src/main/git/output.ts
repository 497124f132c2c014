export interface GitStatusRecord {
  /** Two characters: the state in the index, then that in the working tree. */
  code: string
  /** Relative to the repository's top; folders end in a slash. */
  path: string
  /** Where a renamed or copied file came from. */
  source?: string
}

/** Splits what git prints with `-z`. Names are kept as they are: any character may be part of one. */
export function splitRecords(output: string): string[] {
  return output.split('\0').filter((record) => record !== '')
}

/** Reads `status --porcelain=v1 -z`. */
export function parseGitStatus(output: string): GitStatusRecord[] {
  const records = splitRecords(output)
  const parsed: GitStatusRecord[] = []
  for (let index = 0; index < records.length; index += 1) {
    const code = records[index]!.slice(0, 2)
    const path = records[index]!.slice(3)
    const hasSource = /[RC]/.test(code)
    if (hasSource) index += 1
    parsed.push(hasSource ? { code, path, source: records[index] } : { code, path })
  }
  return parsed
}
