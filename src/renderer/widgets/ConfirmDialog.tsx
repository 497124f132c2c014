import type { ReactNode } from 'react'
import { Button } from './Button.tsx'
import { Dialog, DialogActions } from './Dialog.tsx'

interface ConfirmDialogProps {
  /** The question. */
  title: string
  /** What the operator should know before answering. */
  children?: ReactNode
  /** Names what happens, as in "Discard changes". */
  confirmLabel: string
  cancelLabel?: string
  /** The action can't be undone: its button warns of that by its colour. */
  isDanger?: boolean
  onConfirm: () => void
  onCancel: () => void
}

export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, children, onConfirm, onCancel, isDanger } = props
  return (
    <Dialog label={title} title={title} onClose={onCancel} onSubmit={onConfirm} width={420}>
      {children && <p>{children}</p>}
      <DialogActions>
        <Button onClick={onCancel}>{props.cancelLabel ?? 'Cancel'}</Button>
        <Button look={isDanger ? 'danger' : 'primary'} onClick={onConfirm}>
          {props.confirmLabel}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
