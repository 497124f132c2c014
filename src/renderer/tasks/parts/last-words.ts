import { useEffect, useRef } from 'react'

/** Does what is still to be done when the component goes, or the page with it. It may be called twice. */
export function useLastWords(finish: () => void): void {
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
