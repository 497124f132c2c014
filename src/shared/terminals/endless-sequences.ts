/** Insert and delete lines, scroll up and down, tab on and back, repeat a letter. */
const REPEATED = ['L', 'M', 'S', 'T', 'I', 'Z', 'b']
/** No terminal has more rows or columns. */
const MOST_TIMES = 2000

interface Parser {
  registerCsiHandler(id: { final: string }, handler: (params: unknown[]) => boolean): unknown
}

/**
 * An emulator repeats these as often as it is told, and does nothing else meanwhile: one line of a
 * hostile file would hold it up for hours.
 */
export function refuseEndlessSequences(parser: Parser): void {
  for (const final of REPEATED) {
    parser.registerCsiHandler({ final }, ([times]) => Number(times) > MOST_TIMES)
  }
}
