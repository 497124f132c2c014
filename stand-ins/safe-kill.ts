/**
 * For a process that was never found the id is often 0 or -1, and a signal to those ends the tests
 * themselves with the shell that runs them, or all that the user runs.
 */
const kill = process.kill.bind(process)
process.kill = (pid, signal) => {
  if (!(Math.abs(pid) > 1)) throw new Error(`A test would have signalled process ${pid}`)
  return kill(pid, signal)
}
