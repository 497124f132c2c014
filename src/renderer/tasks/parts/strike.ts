import { useRef, useState } from 'react'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { useFinishOnLeave } from './finish-on-leave.ts'

/** How long a task stays struck through before it leaves its list. */
export const TASK_DONE_ANIMATION_MS = 450

/**
 * Strikes tasks through, then completes them. The ones that are still struck when the screen goes are
 * completed at once.
 */
export function useStrikeThrough(complete: (task: TaskRecord) => void) {
  const [striking, setStriking] = useState<ReadonlySet<string>>(new Set())
  const waiting = useRef(new Map<string, () => void>()).current
  const latest = useRef(complete)
  latest.current = complete

  useFinishOnLeave(() => {
    for (const completeNow of [...waiting.values()]) completeNow()
  })

  function strike(task: TaskRecord): void {
    if (waiting.has(task.id)) return
    const completeNow = () => {
      clearTimeout(timer)
      waiting.delete(task.id)
      setStriking(new Set(waiting.keys()))
      latest.current(task)
    }
    const timer = setTimeout(completeNow, TASK_DONE_ANIMATION_MS)
    waiting.set(task.id, completeNow)
    setStriking(new Set(waiting.keys()))
  }
  return { striking, strike }
}
