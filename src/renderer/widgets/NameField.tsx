import { useRef, useState } from 'react'

interface NameFieldProps {
  /** The name as it is. */
  value: string
  label: string
  className?: string
  onSave: (text: string) => void
  onCancel: () => void
}

/** Defined once: React calls a new function at each drawing, which would select what was typed by then. */
const selectAll = (field: HTMLInputElement | null) => field?.select()

/**
 * Takes the place of a name while it is changed. Enter and leaving the field keep the text, Escape
 * doesn't. An untouched text isn't saved: the name may have become another one meanwhile.
 */
export function NameField({ value, label, className, onSave, onCancel }: NameFieldProps) {
  const [opened] = useState(value)
  // Only the first end counts: the field loses the focus once more when it is removed.
  const isOver = useRef(false)
  function end(text: string): void {
    if (isOver.current) return
    isOver.current = true
    if (text === opened) onCancel()
    else onSave(text)
  }
  return (
    <input
      ref={selectAll}
      type="text"
      // biome-ignore lint/a11y/noAutofocus: it appears because the operator wants to type.
      autoFocus
      defaultValue={opened}
      aria-label={label}
      className={className}
      data-keeps-keys
      onBlur={({ target }) => {
        // Whoever looks something up in another window comes back to this field, and types on.
        if (target.ownerDocument.hasFocus()) end(target.value)
      }}
      // Else a press in the field could drag what is around it, such as a tab.
      onPointerDown={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') end(event.currentTarget.value)
        else if (event.key === 'Escape') end(opened)
        else return
        event.preventDefault()
      }}
    />
  )
}
