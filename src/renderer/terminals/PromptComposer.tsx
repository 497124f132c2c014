import { type KeyboardEvent, type RefObject, useState } from 'react'
import { Button } from '../widgets/Button.tsx'
import styles from './TerminalPane.module.css'

interface PromptComposerProps {
  field: RefObject<HTMLTextAreaElement | null>
  recipient: string
  canSend: boolean
  onSend: (prompt: string) => void
}

/** A place to write longer prompts than an agent's own input line is good for. */
export function PromptComposer({ field, recipient, canSend, onSend }: PromptComposerProps) {
  const [prompt, setPrompt] = useState('')
  const sendable = canSend && prompt.trim() !== ''

  function send() {
    if (!sendable) return
    onSend(prompt)
    setPrompt('')
    field.current?.focus()
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    send()
  }

  return (
    <div className={styles.composer}>
      <textarea
        ref={field}
        rows={2}
        placeholder="Write a prompt…"
        aria-label={`Compose prompt for ${recipient}`}
        spellCheck
        value={prompt}
        onChange={(event) => setPrompt(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div>
        <span>Enter to send · Shift+Enter for newline · ⌘Z to undo</span>
        <Button
          look="primary"
          aria-label="Send prompt to agent"
          disabled={!sendable}
          onClick={send}
        >
          Send
        </Button>
      </div>
    </div>
  )
}
