import type { ChangeEvent, ClipboardEvent } from 'react'
import { typedAddresses } from '../../shared/mail/address.ts'
import styles from './MailComposer.module.css'

interface AddressFieldProps {
  label: string
  placeholder: string
  value: string
  onChange: (addresses: string) => void
}

/** Shows everybody who gets the message, on several lines if it must. */
export function AddressField({ label, placeholder, value, onChange }: AddressFieldProps) {
  function onPaste(event: ClipboardEvent<HTMLTextAreaElement>): void {
    const field = event.currentTarget
    const pasted = event.clipboardData.getData('text')
    if (typedAddresses(pasted) === pasted) return
    event.preventDefault()
    const before = field.value.slice(0, field.selectionStart)
    const rest = field.value.slice(field.selectionEnd)
    const addresses = typedAddresses(before + pasted + rest)
    // Inserted as by typing: undo knows nothing of a value that a script has set.
    field.select()
    field.ownerDocument.execCommand('insertText', false, addresses)
    placeCaret(field, rest)
  }

  function onInput({ target: field }: ChangeEvent<HTMLTextAreaElement>): void {
    const typed = field.value
    const rest = typed.slice(field.selectionEnd)
    const addresses = typedAddresses(typed)
    if (addresses !== typed) {
      field.value = addresses
      placeCaret(field, rest)
    }
    onChange(addresses)
  }

  return (
    <label className={styles.field}>
      <span>{label}</span>
      <textarea
        rows={1}
        aria-label={label}
        placeholder={placeholder}
        spellCheck={false}
        autoComplete="off"
        value={value}
        onKeyDown={(event) => {
          // Enter adds no line: the field holds one, which wraps.
          if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.preventDefault()
        }}
        onPaste={onPaste}
        onChange={onInput}
      />
    </label>
  )
}

/** Puts the caret before the text that followed it, which `typedAddresses` may have changed. */
function placeCaret(field: HTMLTextAreaElement, rest: string): void {
  const caret = field.value.length - typedAddresses(rest).length
  field.setSelectionRange(caret, caret)
}
