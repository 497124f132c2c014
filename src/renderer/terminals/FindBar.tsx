import { ArrowDown, ArrowUp, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { IconButton } from '../widgets/Button.tsx'
import type { FindStep } from './emulator.ts'
import styles from './TerminalPane.module.css'

interface FindBarProps {
  /** Counts up each time the operator asks for the bar: the query is then selected. */
  requests: number
  onFind: (query: string, step: FindStep) => void
  onClose: () => void
}

/** Kept while the page lives, so that the next search starts from the last one. */
let lastQuery = ''

export function FindBar({ requests, onFind, onClose }: FindBarProps) {
  const field = useRef<HTMLInputElement>(null)
  const [query, setQuery] = useState(lastQuery)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each request selects the query anew.
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [requests])

  function change(next: string) {
    lastQuery = next
    setQuery(next)
    onFind(next, 'here')
  }

  return (
    <search className={styles.find}>
      <input
        ref={field}
        type="search"
        placeholder="Find in scrollback"
        aria-label="Find in scrollback"
        spellCheck={false}
        value={query}
        onChange={(event) => change(event.target.value)}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Escape') onClose()
          else if (event.key === 'Enter') onFind(query, event.shiftKey ? 'previous' : 'next')
          else return
          event.preventDefault()
        }}
      />
      <IconButton
        label="Previous match"
        tip="Previous match (Shift+Enter)"
        onClick={() => onFind(query, 'previous')}
      >
        <ArrowUp />
      </IconButton>
      <IconButton label="Next match" tip="Next match (Enter)" onClick={() => onFind(query, 'next')}>
        <ArrowDown />
      </IconButton>
      <IconButton label="Close find" tip="Close (Esc)" onClick={onClose}>
        <X />
      </IconButton>
    </search>
  )
}
