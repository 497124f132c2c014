import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '../../../shared/values.ts'
import { useConstellation } from '../constellation-context.ts'

/**
 * Carries out what was chosen, then closes the dialog. A failure leaves it open and is told in it: the
 * screen's own messages lie behind it.
 */
export function useChoice(onClose: () => void) {
  const { showToast } = useConstellation()
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function choose(run: () => void | Promise<void>): Promise<void> {
    setBusy(true)
    setFailure(null)
    try {
      await run()
      // The operator may have closed the dialog meanwhile, and opened another.
      if (isOpen.current) onClose()
    } catch (error) {
      if (isOpen.current) setFailure(errorMessage(error))
      else showToast(errorMessage(error), 'bad')
    }
    setBusy(false)
  }
  return { isBusy, failure, choose }
}
