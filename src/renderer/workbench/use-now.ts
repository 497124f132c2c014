import { useContext, useEffect, useState } from 'react'
import { PanelSeenContext } from '../widgets/panel-seen.ts'

/** The time, moving on in steps as long as the panel is seen. */
export function useNow(stepMs: number): number {
  const isSeen = useContext(PanelSeenContext)
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!isSeen) return
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), stepMs)
    return () => clearInterval(timer)
  }, [isSeen, stepMs])
  return now
}
