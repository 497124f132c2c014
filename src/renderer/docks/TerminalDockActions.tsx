import { Plus } from 'lucide-react'
import { createContext, useContext } from 'react'
import { SplitDownIcon, SplitRightIcon } from '../shell/ShellIcon.tsx'
import styles from './TerminalDockActions.module.css'

export interface TerminalDockCommands {
  onNew: () => void
  onSplitRight: () => void
  onSplitDown: () => void
}

export const TerminalDockCommandsContext = createContext<TerminalDockCommands | null>(null)

/** At the right of every group header of the terminal panel. */
export function TerminalDockActions() {
  const commands = useContext(TerminalDockCommandsContext)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
    <div role="group" aria-label="Terminal controls" className={styles.actions}>
      <button
        type="button"
        aria-label="New terminal"
        title="New terminal tab"
        onClick={commands?.onNew}
      >
        <Plus size={14} aria-hidden="true" />
      </button>
      <button
        type="button"
        aria-label="Split terminal right"
        title="Split terminal right (⌘D)"
        onClick={commands?.onSplitRight}
      >
        <SplitRightIcon width={14} height={14} />
      </button>
      <button
        type="button"
        aria-label="Split terminal down"
        title="Split terminal down (⌘⇧D)"
        onClick={commands?.onSplitDown}
      >
        <SplitDownIcon width={14} height={14} />
      </button>
    </div>
  )
}
