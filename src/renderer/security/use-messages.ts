import { useEffect, useMemo, useState } from 'react'

interface SecurityToast {
  text: string
  undo?: () => void
}

const TOAST_MS = 5000
/**
 * Emptied before, the region is read out again when the text repeats. What is said meanwhile is read
 * out with it.
 */
const ANNOUNCE_DELAY_MS = 30

/** What the page says in passing: to be seen, and to be heard. */
export type Messages = ReturnType<typeof useMessages>

export function useMessages() {
  const [announcement, setAnnouncement] = useState('')
  const [toast, setToast] = useState<SecurityToast | null>(null)
  const { clear, ...say } = useMemo(() => {
    let announcing: ReturnType<typeof setTimeout> | undefined
    let showing: ReturnType<typeof setTimeout> | undefined
    let unsaid: string[] = []
    function announce(text: string): void {
      clearTimeout(announcing)
      setAnnouncement('')
      unsaid.push(text)
      announcing = setTimeout(() => {
        setAnnouncement(unsaid.join('. '))
        unsaid = []
      }, ANNOUNCE_DELAY_MS)
    }
    function showToast(text: string, undo?: () => void): void {
      clearTimeout(showing)
      setToast({ text, undo })
      showing = setTimeout(() => setToast(null), TOAST_MS)
    }
    return {
      announce,
      showToast,
      reportFailure(text: string): void {
        showToast(text)
        announce(text)
      },
      clear(): void {
        clearTimeout(announcing)
        clearTimeout(showing)
      },
    }
  }, [])
  useEffect(() => clear, [clear])
  return { announcement, toast, closeToast: () => setToast(null), ...say }
}
