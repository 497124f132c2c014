import type { ReactNode } from 'react'
import styles from './TitledItemList.module.css'

export interface TitledItem {
  title: string
  meta?: string
  body?: ReactNode
}

interface TitledItemListProps {
  items: readonly TitledItem[]
  empty?: string
}

export function TitledItemList({ items, empty = 'Nothing to show.' }: TitledItemListProps) {
  if (items.length === 0) return <p className={styles.empty}>{empty}</p>
  return (
    <ul className={styles.list}>
      {items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: titles may repeat, and rows hold no state.
        <li key={`${item.title} ${index}`}>
          <strong>{item.title}</strong>
          {item.meta && <span>{item.meta}</span>}
          {item.body && <p>{item.body}</p>}
        </li>
      ))}
    </ul>
  )
}
