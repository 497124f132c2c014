import styles from './PriorityDot.module.css'

/** A task's priority as a colour. `label` names it for screen readers where no text beside it does. */
export function PriorityDot({ priority, label }: { priority: string; label?: string }) {
  const look = { className: styles.dot, 'data-priority': priority }
  if (!label) return <span aria-hidden="true" {...look} />
  return <span role="img" aria-label={label} title={label} {...look} />
}
