import { useState } from 'react'
import { mergeTexts } from '../../../shared/text-difference.ts'
import { Button } from '../../widgets/Button.tsx'
import { forgetNotes, keepNotes, readKeptNotes } from './kept-notes.ts'
import styles from './TaskNotesEditor.module.css'

interface TaskNotesEditorProps {
  taskId: string
  value: string
  onSave: (text: string) => void
  onCancel: () => void
}

export function TaskNotesEditor({ taskId, value, onSave, onCancel }: TaskNotesEditorProps) {
  const [text, setText] = useState(() => readKeptNotes(taskId, value) ?? value)
  const [base] = useState(value)
  function cancel(): void {
    forgetNotes(taskId)
    onCancel()
  }
  return (
    <div className={styles.editor}>
      <textarea
        // biome-ignore lint/a11y/noAutofocus: it appears because the operator wants to type.
        autoFocus
        rows={4}
        value={text}
        aria-label="Task notes"
        placeholder="Notes / definition of done"
        onChange={(event) => {
          setText(event.target.value)
          keepNotes(taskId, event.target.value, base)
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
          event.preventDefault()
          event.stopPropagation()
          cancel()
        }}
      />
      <div>
        <Button look="primary" onClick={() => onSave(mergeTexts(base, value, text))}>
          Save notes
        </Button>
        <Button look="quiet" onClick={cancel}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
