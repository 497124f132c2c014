import { useCallback, useEffect, useRef } from 'react'
import { findConstellationSeat } from '../../shared/constellation/seats.ts'
import { Button } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { useOwnerEvent } from '../widgets/use-owner-window.ts'
import { useWorkspaceDock } from '../workbench/dock-context.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import { useConstellation, useConstellationState } from './constellation-context.ts'
import { GraphFrames } from './GraphFrame.tsx'
import { GraphOverlays } from './GraphOverlays.tsx'
import styles from './GraphStage.module.css'
import { LoadingRing } from './LoadingRing.tsx'
import type { ConstellationSelection } from './screen-state.ts'

interface GraphStageProps {
  active: boolean
  owner: Window | null
}

/** The graph and what lies over it; a sign of loading or the error until there is a graph. */
export function GraphStage({ active, owner }: GraphStageProps) {
  const constellation = useConstellation()
  const url = useConstellationState((state) => state.frameUrl)
  const error = useConstellationState((state) => state.error)
  const selection = useConstellationState((state) => state.selection)

  const onKeyDown = useCallback(
    (event: KeyboardEvent) => {
      if (active && constellation.pressKey(event)) event.preventDefault()
    },
    [active, constellation],
  )
  useOwnerEvent(owner, 'keydown', onKeyDown)
  const stage = useFocusReturn(active)

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys of the screen begin here.
    <section ref={stage} aria-label="Graph" className={styles.stage} tabIndex={0}>
      {error && <LoadFailure error={error} />}
      {!error && !url && <LoadingRing active={active} />}
      {!error && url && (
        <>
          <GraphFrames url={url} active={active} onShortcut={constellation.pressShortcut} />
          <GraphOverlays active={active} />
        </>
      )}
      <Toasts toaster={constellation.toaster} className={styles.toasts} />
      <p role="status" className={styles.selection}>
        {describeSelection(selection)}
      </p>
    </section>
  )
}

/** When what had the focus is gone, such as a panel or the last tab, keys go on from the graph. */
function useFocusReturn(active: boolean) {
  const { state } = useConstellation()
  const stage = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!active) return
    return state.subscribe(() =>
      requestAnimationFrame(() => {
        const page = stage.current?.ownerDocument
        if (!page || page.activeElement !== page.body) return
        stage.current?.focus({ preventScroll: true, focusVisible: false })
      }),
    )
  }, [active, state])
  return stage
}

function LoadFailure({ error }: { error: string }) {
  const { reload } = useConstellation()
  const { onConnectFolder } = useWorkspaceDock()
  return (
    <div className={styles.failure}>
      <Note
        tone="bad"
        action={
          <span className={styles.buttons}>
            <Button onClick={reload}>Retry</Button>
            <Button look="quiet" onClick={() => void onConnectFolder()}>
              Connect a different folder…
            </Button>
          </span>
        }
      >
        Constellation failed: {error}
      </Note>
    </div>
  )
}

/** Tells screen readers what is selected in the graph. */
function describeSelection(selection: ConstellationSelection | null): string {
  if (!selection) return ''
  const { suggested, label, agentId } = selection
  if (suggested) return `Suggestion: ${label}`
  const role = findConstellationSeat(agentId)?.role
  return role ? `Selected ${label}: ${role}` : `Selected ${label}`
}
