import { useState } from 'react'
import { createToaster } from '../workbench/toaster.ts'

const TOAST_MS = 5000
/** How many messages that come at once are all read out. */
const MOST_SPOKEN = 4

/** What the page says in passing: to be seen, or only to be heard. */
export type Messages = ReturnType<typeof useMessages>

export function useMessages() {
  const [messages] = useState(() => {
    const [shown, spoken] = [createToaster(TOAST_MS), createToaster(TOAST_MS, MOST_SPOKEN)]
    return {
      shown,
      spoken,
      announce: (text: string) => spoken.say(text),
      showToast: shown.say,
      reportFailure: (text: string) => shown.say(text, 'bad'),
    }
  })
  return messages
}
