import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react'
import styles from './Chooser.module.css'
import { classNames } from './class-names.ts'

interface ChooserProps<Item> {
  /** Names the search field. */
  label: string
  placeholder: string
  query: string
  onQuery: (query: string) => void
  /** The items that match the query, the best first. */
  items: readonly Item[]
  keyOf: (item: Item) => string
  children: (item: Item) => ReactNode
  onChoose: (item: Item) => void
  /** Shown when no item matches the query. */
  empty: string
  /** A choice is being carried out: no other can be made. */
  busy?: boolean
  className?: string
}

/** A search field over a list to choose from, by keys or by pointer. It belongs in a dialog. */
export function Chooser<Item>(props: ChooserProps<Item>) {
  const { label, query, items, keyOf, onChoose, busy = false } = props
  const [wanted, setWanted] = useState(0)
  const highlighted = Math.min(wanted, items.length - 1)
  const list = useRef<HTMLDivElement>(null)
  const id = useId()

  useEffect(() => {
    list.current?.children[highlighted]?.scrollIntoView({ block: 'nearest' })
  }, [highlighted])

  function choose(item: Item | undefined): void {
    if (item && !busy) onChoose(item)
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'ArrowDown') setWanted(Math.min(highlighted + 1, items.length - 1))
    else if (event.key === 'ArrowUp') setWanted(Math.max(highlighted - 1, 0))
    else if (event.key === 'Enter') {
      if (!event.nativeEvent.isComposing) choose(items[highlighted])
    } else return
    event.preventDefault()
  }

  return (
    <div className={classNames(styles.chooser, props.className)}>
      <input
        className={styles.input}
        role="combobox"
        aria-label={label}
        aria-expanded="true"
        aria-controls={`${id}-list`}
        aria-activedescendant={items[highlighted] && `${id}-${highlighted}`}
        placeholder={props.placeholder}
        spellCheck={false}
        autoComplete="off"
        value={query}
        onChange={(event) => {
          props.onQuery(event.target.value)
          setWanted(0)
        }}
        onKeyDown={onKeyDown}
      />
      {/* The focus stays in the search field, which names the highlighted option. */}
      <div
        ref={list}
        id={`${id}-list`}
        role="listbox"
        aria-label={label}
        aria-busy={busy}
        tabIndex={-1}
        className={styles.list}
      >
        {items.map((item, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search field takes the keys.
          <div
            key={keyOf(item)}
            id={`${id}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={index === highlighted}
            aria-disabled={busy}
            onPointerMove={() => setWanted(index)}
            onClick={() => choose(item)}
          >
            {props.children(item)}
          </div>
        ))}
      </div>
      {items.length === 0 && <p className={styles.none}>{props.empty}</p>}
    </div>
  )
}
