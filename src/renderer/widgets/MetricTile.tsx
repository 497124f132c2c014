import { classNames } from './class-names.ts'
import styles from './MetricTile.module.css'

export interface MetricTileProps {
  label: string
  value: string | number
  tone: 'ok' | 'warn' | 'bad' | 'neutral'
}

export function MetricTile({ label, value, tone }: MetricTileProps) {
  return (
    <div className={classNames('metric', tone, styles.metric, styles[tone])}>
      <span>{label}</span>
      <strong title={String(value)}>{value}</strong>
    </div>
  )
}
