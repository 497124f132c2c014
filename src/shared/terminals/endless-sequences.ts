/** The last letters of sequences that insert or delete lines, scroll, tab, or repeat a character. */
const REPEATED = ['L', 'M', 'S', 'T', 'I', 'Z', 'b']
/** No terminal has more rows or columns. */
const MOST_TIMES = 2000

interface Parser {
  registerCsiHandler(id: { final: string }, handler: (params: unknown[]) => boolean): unknown
}

/**
 * Drops sequences that ask for endless repeats. An emulator would do nothing else meanwhile: one line of
 * a hostile file would hold it up for hours.
 */
export function refuseEndlessSequences(parser: Parser): void {
  for (const final of REPEATED) {
    parser.registerCsiHandler({ final }, ([times]) => Number(times) > MOST_TIMES)
  }
}
