import { type ReactNode, useState } from 'react'
import { ConfirmDialog } from './ConfirmDialog.tsx'

interface Question {
  title: string
  text: string
  confirmLabel: string
}

/** Asks the operator a question. False means no. */
export type Confirm = (question: Question) => Promise<boolean>

/** Lets a function ask the operator and wait for the answer. The caller must draw `question`. */
export function useConfirm(): { confirm: Confirm; question: ReactNode } {
  const [asked, setAsked] = useState<(Question & { answer(yes: boolean): void }) | null>(null)
  const settle = (yes: boolean) => () => {
    setAsked(null)
    asked?.answer(yes)
  }
  return {
    confirm: (question) =>
      new Promise((answer) => {
        setAsked({ ...question, answer })
      }),
    question: asked && (
      <ConfirmDialog
        title={asked.title}
        confirmLabel={asked.confirmLabel}
        onConfirm={settle(true)}
        onCancel={settle(false)}
      >
        {asked.text}
      </ConfirmDialog>
    ),
  }
}
