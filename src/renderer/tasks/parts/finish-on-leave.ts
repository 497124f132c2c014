import { useEffect, useRef } from 'react'

/** Calls `finish` when the component is removed or the page closes, and maybe for both. */
export function useFinishOnLeave(finish: () => void): void {
  const latest = useRef(finish)
  latest.current = finish
  useEffect(() => {
    const run = () => latest.current()
    window.addEventListener('pagehide', run)
    return () => {
      window.removeEventListener('pagehide', run)
      run()
    }
  }, [])
}
