import { X } from 'lucide-react'
import { useState } from 'react'
import { findConstellationSeat } from '../../shared/constellation/seats.ts'
import { createSpaceCommand, spacePath } from '../../shared/constellation/spaces.ts'
import type { WorkspaceMapNode } from '../../shared/files/types.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { Button } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import styles from './ConstellationSelectionHud.module.css'
import overlay from './Overlay.module.css'
import type { ConstellationSelection } from './screen-state.ts'

interface SelectionActions {
  onOpenNodeTab: (node: WorkspaceMapNode) => void
  onOpenRootOverview: (node: WorkspaceMapNode) => void
  onOpenTerminalPath: (path: string) => void
  onOpenReferences: (path: string) => void
  onReveal: (path: string) => void
  onOpenCursor: (path: string) => void
  onCreateSpace: (folder: string, command: string, label: string) => void
  onOpenPalette: () => void
  onDismiss: () => void
}

interface ConstellationSelectionHudProps extends SelectionActions {
  selection: ConstellationSelection
  /** The root folder of the workspace that the graph shows. */
  workspaceRoot: string | null
  /** What the Core's map knows of the node. */
  mapNode: WorkspaceMapNode | null
  /** The workspace's overview; null unless the graph's centre is selected. */
  rootOverviewNode: WorkspaceMapNode | null
}

/** What is selected in the graph, and what can be done with it. */
export function ConstellationSelectionHud(props: ConstellationSelectionHudProps) {
  const { selection, rootOverviewNode } = props
  const { suggested, agentId, label } = selection
  const seat = findConstellationSeat(agentId)
  const isRoot = selection.nodeId === 'root' && rootOverviewNode !== null

  function heading(): [kind: string, title: string, detail?: string] {
    if (isRoot) return ['Workspace', rootOverviewNode.label, 'Orrelin Mind · workspace root']
    if (suggested) return ['Suggestion', seat ? `${seat.name} · ${label}` : label]
    return ['Selected', label, seat ? `${seat.name} · ${seat.role}` : undefined]
  }

  const [kind, title, detail] = heading()
  return (
    <section
      aria-label={suggested ? 'Suggested space' : 'Selected node'}
      className={classNames(suggested && 'is-suggested', overlay.panel, styles.hud)}
    >
      <header className={styles.header}>
        <span
          className={classNames(styles.swatch, suggested && styles.dashed)}
          style={{ color: seat?.color }}
          aria-hidden="true"
        />
        <div>
          <small>{kind}</small>
          <strong>{title}</strong>
          {detail && <span>{detail}</span>}
        </div>
        <button
          type="button"
          aria-label="Dismiss selection"
          title="Dismiss selection"
          className={overlay.close}
          onClick={props.onDismiss}
        >
          <X size={14} aria-hidden="true" />
        </button>
      </header>
      {suggested ? (
        <SuggestedSpace {...props} />
      ) : (
        <div className={styles.actions}>
          {isRoot ? <RootActions {...props} node={rootOverviewNode} /> : <NodeActions {...props} />}
          <Button onClick={props.onOpenPalette}>Commands</Button>
          <Button look="quiet" onClick={props.onDismiss}>
            Dismiss
          </Button>
        </div>
      )}
    </section>
  )
}

function SuggestedSpace(props: ConstellationSelectionHudProps) {
  const { selection, workspaceRoot, onCreateSpace, onDismiss } = props
  const [isConfirming, setConfirming] = useState(false)
  const command = createSpaceCommand(selection)
  if (isConfirming && workspaceRoot) {
    return (
      <>
        <code className={styles.command}>{command}</code>
        <div className={styles.actions}>
          <Button
            look="primary"
            onClick={() => onCreateSpace(workspaceRoot, command, selection.label)}
          >
            Run in terminal
          </Button>
          <Button look="quiet" onClick={() => setConfirming(false)}>
            Cancel
          </Button>
        </div>
      </>
    )
  }
  return (
    <>
      <p>Suggested space — not on disk yet. Create it to make this satellite real.</p>
      <div className={styles.actions}>
        <Button
          look="primary"
          disabled={!workspaceRoot}
          title={
            workspaceRoot
              ? `Creates ${spacePath(selection)} in your workspace`
              : 'Connect a folder first'
          }
          onClick={() => setConfirming(true)}
        >
          Create this space
        </Button>
        <Button look="quiet" onClick={onDismiss}>
          Dismiss
        </Button>
      </div>
    </>
  )
}

function RootActions(props: ConstellationSelectionHudProps & { node: WorkspaceMapNode }) {
  const { workspaceRoot, node, onOpenRootOverview, onOpenTerminalPath } = props
  return (
    <>
      <Button
        title={
          workspaceRoot
            ? `Open the top-level overview of ${workspaceRoot}`
            : 'Open the workspace overview'
        }
        onClick={() => onOpenRootOverview(node)}
      >
        Open workspace overview
      </Button>
      {workspaceRoot && (
        <Button
          title={`Open a terminal at ${workspaceRoot}`}
          onClick={() => onOpenTerminalPath(workspaceRoot)}
        >
          Terminal here
        </Button>
      )}
    </>
  )
}

function NodeActions({ selection, mapNode, ...actions }: ConstellationSelectionHudProps) {
  const { nodePath: path } = selection
  const shown = visibleSigns(path ?? '')
  return (
    <>
      {mapNode && <Button onClick={() => actions.onOpenNodeTab(mapNode)}>Open node tab</Button>}
      {path && (
        <>
          <Button
            title={`Find every reference to ${shown}`}
            onClick={() => actions.onOpenReferences(path)}
          >
            References
          </Button>
          <Button title={`Reveal ${shown} in Finder`} onClick={() => actions.onReveal(path)}>
            Reveal
          </Button>
          <Button title={`Open ${shown} in Cursor`} onClick={() => actions.onOpenCursor(path)}>
            Cursor
          </Button>
        </>
      )}
    </>
  )
}
