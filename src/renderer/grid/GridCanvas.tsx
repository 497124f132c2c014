import { useLayoutEffect, useRef } from 'react'
import { AdoptedCard } from './cards/AdoptedCard.tsx'
import { AgentGridLiveCard } from './cards/AgentGridLiveCard.tsx'
import { AgentGridOwnedCard } from './cards/AgentGridOwnedCard.tsx'
import { SubagentCard } from './cards/SubagentCard.tsx'
import styles from './GridCanvas.module.css'
import { MindNode } from './MindNode.tsx'
import { gridEdges } from './rules/edges.ts'
import { drawnCards } from './rules/scope.ts'
import { subagentCards } from './rules/subagents.ts'
import { useGrid, useGridState } from './use-grid.ts'

interface GridCanvasProps {
  active: boolean
  visible: boolean
  isEmpty: boolean
}

/** The cards lie still on their layer; the camera moves the layer alone. */
export function GridCanvas({ active, visible, isEmpty }: GridCanvasProps) {
  const { view } = useGrid()
  const layer = useRef<HTMLDivElement>(null)
  const ownedKeys = useGridState(({ owned }) => owned.map(({ key }) => key))
  const drawnKeys = useGridState((state) => drawnCards(state).owned.map(({ key }) => key))
  const liveIds = useGridState((state) => drawnCards(state).live.map(({ id }) => id))
  const adopted = useGridState((state) => drawnCards(state).adopted)
  const isFar = useGridState(({ isCompact }) => isCompact)
  const subagents = useGridState((state) => (state.isCompact ? [] : subagentCards(state)))

  useLayoutEffect(() => {
    const follow = () => {
      const { x, y, scale } = view.get().camera
      layer.current!.style.transform = `translate(${x}px, ${y}px) scale(${scale})`
    }
    follow()
    return view.subscribe(follow)
  }, [view])

  return (
    <div ref={layer} className={styles.layer} hidden={isEmpty} data-far={isFar}>
      <Edges />
      <MindNode />
      {/* A terminal ends with its card, so the cards of other folders stay too, unseen. */}
      {ownedKeys.map((key) => (
        <AgentGridOwnedCard
          key={key}
          cardKey={key}
          active={active}
          visible={visible}
          isDrawn={drawnKeys.includes(key)}
        />
      ))}
      {liveIds.map((id) => (
        <AgentGridLiveCard key={id} id={id} visible={visible} />
      ))}
      {adopted.map((session) => (
        <AdoptedCard key={session.sessionId} session={session} />
      ))}
      {subagents.map((card) => (
        <SubagentCard key={card.key} card={card} />
      ))}
    </div>
  )
}

function Edges() {
  const edges = useGridState(gridEdges)
  return (
    <svg className={styles.edges} aria-hidden="true">
      {edges.map(({ key, kind, path }) => (
        <path key={`${kind}-${key}`} d={path} data-kind={kind} />
      ))}
    </svg>
  )
}
