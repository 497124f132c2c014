/**
 * How most sessions end: by themselves, by closing the terminal, which hangs up on its program, or
 * with the app.
 */
const ORDINARY_EXITS = ['', '0', '129', 'app-shutdown']

/** Whether the exit of a saved session says more than that it ended. */
export const isNotableExit = (exit: string) => !ORDINARY_EXITS.includes(exit)
