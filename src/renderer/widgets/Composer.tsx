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
  /** The text field's name for screen readers. */
  label: string
  placeholder: string
  text: string
  onText: (text: string) => void
  onSend: () => void
  /** False keeps the text from being sent; it can still be edited. */
  canSend?: boolean
  sendButton?: ComponentProps<typeof Button>
  /** Ends what runs, such as an agent's reply. While given, "Stop" takes the send button's place. */
  onStop?: () => void
  disabled?: boolean
  rows?: number
  field?: Ref<HTMLTextAreaElement>
  className?: string
  /** A hint or choices, shown beside the send button. */
  children?: ReactNode
}

/** A text field for a message, with its send button. Enter sends, Shift+Enter begins a new line. */
export function Composer({ canSend = true, rows = 1, onStop, children, ...props }: ComposerProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  useImperativeHandle(props.field, () => field.current!)
  useEffect(() => {
    // The cursor goes to the end, since the field may open with a message that was begun before.
    const { length } = field.current!.value
    field.current!.setSelectionRange(length, length)
  }, [])
  const isSendable = canSend && !props.disabled && props.text.trim() !== ''

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (isSendable) props.onSend()
  }

  /** Stops what runs, and puts the focus into the text field, so that the operator can write on. */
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
