/** One line of the Core's command log. Readers accept rows without `event`: decisions share the file. */
export interface CommandLogRow {
  ts: string
  event?: string
  runId?: string
  label?: string
  cwd?: string
  command?: string
  exitStatus?: number | string
  outputPath?: string
  /** The app or the operator ended it, so its exit status tells of no failure. */
  closed?: boolean
  [extra: string]: unknown
}

/** What a reader of a JSON Lines file answers for a line that holds no JSON. */
export interface InvalidRow {
  invalid: true
  line: string
}
