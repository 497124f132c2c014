import { Search } from 'lucide-react'
import type { Ref } from 'react'
import type { FileEntry } from '../../shared/files/types.ts'
import { classNames } from '../widgets/class-names.ts'
import { type TreeAction, TreeActionIcon } from './TreeActionIcon.tsx'
import styles from './TreeParts.module.css'

interface TreeFilterFieldProps {
  placeholder: string
  value: string
  onChange: (text: string) => void
  onEnter?: () => void
  ref?: Ref<HTMLInputElement>
}

export function TreeFilterField(props: TreeFilterFieldProps) {
  const { placeholder, value, onChange, onEnter, ref } = props
  return (
    <label className={styles.field}>
      <Search size={13} aria-hidden="true" />
      <input
        ref={ref}
        type="search"
        aria-label={placeholder.replace('…', '')}
        placeholder={placeholder}
        spellCheck={false}
        autoComplete="off"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={({ key, nativeEvent }) => {
          if (key === 'Enter' && !nativeEvent.isComposing) onEnter?.()
        }}
      />
    </label>
  )
}

interface TreeMessageProps {
  text: string
  isError?: boolean
}

export function TreeMessage({ text, isError = false }: TreeMessageProps) {
  return (
    <p
      role={isError ? 'alert' : 'status'}
      className={classNames(
        isError ? 'vs-tree-error' : 'vs-tree-empty',
        isError ? styles.error : styles.message,
      )}
    >
      {text}
    </p>
  )
}

/** A note below a tree that doesn't show all there is. */
export function TreeFootnote({ text }: { text: string }) {
  return <p className={styles.footnote}>{text}</p>
}

/** A note below the results of a search, when there may be more. */
export function SearchFootnote(props: { results: readonly FileEntry[]; limit: number }) {
  const { results, limit } = props
  if (results.length >= limit) {
    return <TreeFootnote text={`The first ${limit} matches. Type more to find others.`} />
  }
  if (!results[0]?.isCut) return null
  return <TreeFootnote text="There was no time to look everywhere. There may be more matches." />
}

interface TreeActionButtonProps {
  action: TreeAction
  tooltip: string
  label: string
  pressed?: boolean
  tabIndex?: number
  onClick: () => void
}

export function TreeActionButton(props: TreeActionButtonProps) {
  return (
    <button
      type="button"
      title={props.tooltip}
      aria-label={props.label}
      aria-pressed={props.pressed}
      tabIndex={props.tabIndex}
      className={styles.action}
      onClick={(event) => {
        event.stopPropagation()
        props.onClick()
      }}
    >
      <TreeActionIcon action={props.action} />
    </button>
  )
}
