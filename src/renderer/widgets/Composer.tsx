import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
} from 'react'
import { Button } from './Button.tsx'
import styles from './Composer.module.css'
import { classNames } from './class-names.ts'
import { isFirstPress } from './first-press.ts'

interface ComposerProps {
  /** Read out. */
  label: string
  placeholder: string
  text: string
  onText: (text: string) => void
  onSend: () => void
  /** False holds a written text back; it can still be changed. */
  canSend?: boolean
  sendButton?: ComponentProps<typeof Button>
  /** Something runs that "Stop" ends: it takes the place of the other button. */
  onStop?: () => void
  disabled?: boolean
  rows?: number
  field?: Ref<HTMLTextAreaElement>
  className?: string
  /** Stands beside the button. */
  children?: ReactNode
}

/** Where the operator writes to somebody. Enter sends, with Shift it begins a new line. */
export function Composer({ canSend = true, rows = 1, onStop, children, ...props }: ComposerProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(props.field, () => field.current!)
  useEffect(() => {
    // Whoever comes back to a message goes on at its end.
    const { length } = field.current!.value
    field.current!.setSelectionRange(length, length)
  }, [])
  const isSendable = canSend && !props.disabled && props.text.trim() !== ''

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (isSendable) props.onSend()
  }

  /** Whoever presses it goes on writing; the button is gone by then. */
  function stop(event: MouseEvent): void {
    if (isFirstPress(event)) onStop?.()
    field.current?.focus()
  }

  return (
    <div className={classNames(styles.composer, !children && styles.bare, props.className)}>
      <textarea
        ref={field}
        rows={rows}
        style={{ minHeight: `calc(${rows}lh + 2 * var(--space-1))` }}
        aria-label={props.label}
        placeholder={props.placeholder}
        disabled={props.disabled}
        value={props.text}
        onChange={(event) => props.onText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className={styles.actions}>
        {children && <div>{children}</div>}
        {onStop ? (
          <Button onClick={stop}>Stop</Button>
        ) : (
          <Button
            look="primary"
            disabled={!isSendable}
            onClick={(event) => isFirstPress(event) && props.onSend()}
            {...props.sendButton}
          >
            {props.sendButton?.children ?? 'Send'}
          </Button>
        )}
      </div>
    </div>
  )
}
