import { useState } from 'react'
import type { HotkeyAction } from '../../shared/application/hotkeys.ts'
import { searchForm } from '../../shared/search-form.ts'
import { Chooser } from '../widgets/Chooser.tsx'
import { Dialog } from '../widgets/Dialog.tsx'
import { usePrintedKeys } from '../workbench/printed-keys.ts'
import { ShellIcon, type ShellIconName } from '../workbench/ShellIcon.tsx'
import type { View } from '../workbench/view.ts'
import type { ViewId } from '../workbench/view-ids.ts'
import styles from './Overlay.module.css'

interface Command {
  id: HotkeyAction
  label: string
  icon: ShellIconName
  keys: string
}

/** Notes are a command, not a view: they open over whatever is in front. */
const NOTES: Command = { id: 'take-note', label: 'Notes', icon: 'notes', keys: '⌘⇧N' }

/** Commands of the bracket keys. The launcher lists those that the keyboard has no key for. */
const BRACKET_COMMANDS: readonly Command[] = [
  { id: 'previous-terminal', label: 'Previous terminal', icon: 'terminal', keys: '⌘[' },
  { id: 'next-terminal', label: 'Next terminal', icon: 'terminal', keys: '⌘]' },
  { id: 'previous-tab', label: 'Previous tab', icon: 'open-view', keys: '⌘⇧[' },
  { id: 'next-tab', label: 'Next tab', icon: 'open-view', keys: '⌘⇧]' },
]

interface ViewLauncherProps {
  items: readonly View[]
  /** The keys that open a view without the launcher. */
  shortcuts: Partial<Record<ViewId, string>>
  activeView: ViewId
  openTabs: readonly ViewId[]
  onOpen: (id: ViewId) => void
  onRun: (command: HotkeyAction) => void
  onClose: () => void
}

export function ViewLauncher(props: ViewLauncherProps) {
  const { items, shortcuts, activeView, openTabs, onOpen, onRun, onClose } = props
  const print = usePrintedKeys()
  const [query, setQuery] = useState('')
  const keyless = BRACKET_COMMANDS.filter(({ keys }) => !print(keys))
  const commandKeys = ({ keys }: Command) =>
    print(keys) ? <kbd>{print(keys)}</kbd> : <small>command</small>
  const viewDetails = (id: ViewId) => (
    <>
      <small>{id === activeView ? 'active' : openTabs.includes(id) ? 'open' : 'new tab'}</small>
      {shortcuts[id] && <kbd>{print(shortcuts[id])}</kbd>}
    </>
  )
  return (
    <Dialog label="Open view" className="view-launcher" onClose={onClose} width={520}>
      <header className={styles.header}>
        <h2>Open view</h2>
        <kbd>⌘K</kbd>
      </header>
      <Chooser
        label="Search views"
        placeholder="Search views"
        query={query}
        onQuery={setQuery}
        items={filterViews<View | Command>([...items, NOTES, ...keyless], query)}
        keyOf={({ id }) => id}
        onChoose={(item) => ('keys' in item ? onRun(item.id) : onOpen(item.id))}
        empty="No matching view."
      >
        {(item) => (
          <>
            <ShellIcon name={item.icon} />
            <span>{item.label}</span>
            {'keys' in item ? commandKeys(item) : viewDetails(item.id)}
          </>
        )}
      </Chooser>
    </Dialog>
  )
}

/** Searches ids too: "grid" finds the view called Constellation. Matches of labels come first. */
export function filterViews<Item extends Pick<View, 'label'> & { id: string }>(
  views: readonly Item[],
  query: string,
): Item[] {
  const wanted = searchForm(query.trim())
  const isNamed = ({ label }: Item) => searchForm(label).includes(wanted)
  const matches = views.filter(({ id, label }) => searchForm(`${label} ${id}`).includes(wanted))
  return [...matches.filter(isNamed), ...matches.filter((view) => !isNamed(view))]
}
