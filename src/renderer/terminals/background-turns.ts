type Turn = (done: () => void) => void

const waiting: Turn[] = []
let isTaken = false

/**
 * Panes that aren't in front draw one after the other. Each emulator takes the page for 12 ms at a
 * time: ten of them at once would leave the operator's keys waiting for half a second.
 */
export function queueBackgroundDraw(turn: Turn): void {
  waiting.push(turn)
  if (!isTaken) next()
}

function next(): void {
  const turn = waiting.shift()
  isTaken = turn !== undefined
  let isDone = false
  turn?.(() => {
    if (isDone) return
    isDone = true
    next()
  })
}
