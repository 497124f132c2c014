import { X } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '../../widgets/Button.tsx'
import { Chooser } from '../../widgets/Chooser.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { useWorkbench } from '../../workbench/dock-context.ts'
import { useShownPath } from '../../workbench/shown-path.ts'
import { VIEW_MODE } from '../constellation.ts'
import { useConstellation, useConstellationState } from '../constellation-context.ts'
import styles from './Find.module.css'
import { findCandidates } from './finder-candidates.ts'
import { searchedNodeId } from './shown-node.ts'
import { useChoice } from './use-choice.ts'
import { usePathSearch } from './use-path-search.ts'

interface ConstellationFindDialogProps {
  /** Whether the operator looks for a file to open, or for anything. */
  intent: 'files' | null
  onClose: () => void
}

/** The finder: lists agents, nodes and files by name. */
export function ConstellationFindDialog({ intent, onClose }: ConstellationFindDialogProps) {
  const { pickAgent, showMapNode, openEntry, showToast } = useConstellation()
  const [query, setQuery] = useState('')
  const { isBusy, failure, choose } = useChoice(onClose)
  const selectedId = useConstellationState((state) => state.selectedNodeId)
  const overview = useWorkbench((state) => state.rootNode)
  const mapNodes = useWorkbench(({ snapshot }) => Object.values(snapshot?.workspaceMap.nodes ?? {}))
  const nodeId = useWorkbench((state) => searchedNodeId(state, selectedId))
  const pathOf = useShownPath()
  const hits = usePathSearch(query, { nodeId, limit: 6, delayMs: 140 })
  const sources = { viewMode: VIEW_MODE, overview, mapNodes, hits, pathOf } as const
  const candidates = findCandidates(query, sources, {
    onPickAgent(seat) {
      pickAgent(seat)
      showToast(`Selected ${seat.role} (${seat.name})`)
    },
    onOpenMapNode: showMapNode,
    async onOpenEntry(entry) {
      await openEntry(entry)
      showToast(`Loaded ${entry.name}`)
    },
  })

  return (
    <Dialog label="Find a node" width={560} className={styles.dialog} onClose={onClose}>
      <div className={styles.field}>
        <kbd className={styles.glyph}>/</kbd>
        <Chooser
          label="Find a node, agent, or file"
          placeholder={
            intent === 'files' ? 'Type a file name to open…' : 'Find a node, agent, or file…'
          }
          query={query}
          onQuery={setQuery}
          items={candidates}
          keyOf={({ key }) => key}
          onChoose={({ run }) => void choose(run)}
          busy={isBusy}
          empty="Nothing matches — try an agent, node, or file name."
        >
          {({ title, subtitle }) => (
            <>
              <span>{title}</span>
              <small title={subtitle}>{subtitle}</small>
            </>
          )}
        </Chooser>
        <IconButton label="Close find" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </div>
      {failure && <ErrorNote message={failure} />}
      <footer className={styles.keys}>↑↓ choose · ↵ fly / open · esc close</footer>
    </Dialog>
  )
}
