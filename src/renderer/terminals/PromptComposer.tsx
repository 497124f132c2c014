import type { RefObject } from 'react'
import { Composer } from '../widgets/Composer.tsx'
import styles from './TerminalPane.module.css'

interface PromptComposerProps {
  field: RefObject<HTMLTextAreaElement | null>
  recipient: string
  prompt: string
  onPrompt: (prompt: string) => void
  canSend: boolean
  /** False leaves the prompt where it is. */
  onSend: (prompt: string) => boolean
}

/** A place to write longer prompts than an agent's own input line is good for. */
export function PromptComposer(props: PromptComposerProps) {
  const { field, recipient, prompt, onPrompt, canSend, onSend } = props

  function send() {
    if (!onSend(prompt)) return
    onPrompt('')
    // The pressed button loses the focus, as it is disabled without a prompt.
    field.current?.focus()
  }

  return (
    <Composer
      className={styles.composer}
      field={field}
      rows={2}
      label={`Compose prompt for ${recipient}`}
      placeholder="Write a prompt…"
      text={prompt}
      onText={onPrompt}
      canSend={canSend}
      sendButton={{ 'aria-label': 'Send prompt to agent' }}
      onSend={send}
    >
      Enter to send · Shift+Enter for newline · ⌘Z to undo
    </Composer>
  )
}
