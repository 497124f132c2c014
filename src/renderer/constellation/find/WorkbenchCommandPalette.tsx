import { X } from 'lucide-react'
import { useState } from 'react'
import { NOTHING_TO_RUN } from '../../../shared/operations/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { IconButton } from '../../widgets/Button.tsx'
import { Chooser } from '../../widgets/Chooser.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { obstacleTo } from '../../workbench/command-obstacle.ts'
import { useWorkbench, useWorkspaceDock } from '../../workbench/dock-context.ts'
import { useShownPath } from '../../workbench/shown-path.ts'
import { useStore } from '../../workbench/store.ts'
import { useConstellation, useConstellationState } from '../constellation-context.ts'
import { activeTabOf } from '../docks/dock-tabs.ts'
import { entriesOf, storedContext } from '../workbench-context.ts'
import styles from './Find.module.css'
import {
  type PaletteActions,
  type PaletteItem,
  paletteItems,
  selectionOfTab,
} from './palette-items.ts'
import { searchedNodeId, shownNode } from './shown-node.ts'
import { useChoice } from './use-choice.ts'
import { usePathSearch } from './use-path-search.ts'

/** What can be done around the selected node. */
export function WorkbenchCommandPalette({ onClose }: { onClose: () => void }) {
  const { recordCommand } = useConstellation()
  const [query, setQuery] = useState('')
  const { isBusy, failure, choose } = useChoice(onClose)
  const selectedId = useConstellationState((state) => state.selectedNodeId)
  const context = useStore(storedContext)
  const openTab = useConstellationState(({ right }) => activeTabOf(right))
  const node = useWorkbench((state) => shownNode(state, selectedId))
  const nodeId = useWorkbench((state) => searchedNodeId(state, selectedId))
  const snapshot = useWorkbench((state) => state.snapshot)
  const hits = usePathSearch(query, { nodeId, limit: 8 })
  const pathOf = useShownPath()
  const actions = usePaletteActions()
  const items = paletteItems(
    query,
    {
      node,
      hits,
      pathOf,
      selection: selectionOfTab(openTab),
      recentCommands: context.recentCommands,
      recent: entriesOf(context.recentByNode, selectedId),
      pinned: entriesOf(context.pinnedByNode, selectedId),
    },
    actions,
  )

  function run({ key, group, title, run }: PaletteItem): void {
    if (group === 'selection' || group === 'command') recordCommand(key, title)
    void choose(run)
  }

  return (
    <Dialog label="Commands" width={600} className={styles.dialog} onClose={onClose}>
      <div className={styles.field}>
        <Chooser
          label="Command or path"
          placeholder="Command or path"
          query={query}
          onQuery={setQuery}
          items={items}
          keyOf={({ key }) => key}
          onChoose={run}
          busy={isBusy}
          empty="No safe commands or paths match."
        >
          {({ key, title, subtitle }) => {
            const detail = obstacleTo(key)({ snapshot }) || subtitle
            return (
              <>
                <span>{title}</span>
                <small title={detail}>{detail}</small>
              </>
            )
          }}
        </Chooser>
        <IconButton label="Close" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </div>
      {failure && <ErrorNote message={failure} />}
    </Dialog>
  )
}

function usePaletteActions(): PaletteActions {
  const { docks, openEntry, showToast } = useConstellation()
  const { onNavigate } = useWorkspaceDock()
  return {
    onOpenEntry: openEntry,
    onOpenNode: (node) => docks.openNode('right', node),
    onOpenTerminal: (folder) => docks.openTerminal('right', folder),
    onOpenReferences: (entry) => docks.openReferences('right', entry),
    onReveal: (path) => kelvoOS.revealPath(path),
    onOpenCleanup: () => onNavigate('cleanup'),
    async onRunSafeCommand(id) {
      const { label, ok, exitStatus, preview } = await kelvoOS.runCommand(id)
      const failure = exitStatus === NOTHING_TO_RUN ? preview : `exit ${exitStatus}`
      showToast(`${label}: ${ok ? 'passed' : failure}`, ok ? 'ok' : 'bad')
    },
  }
}
