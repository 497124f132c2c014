import { X } from 'lucide-react'
import { type RefObject, useEffect, useRef } from 'react'
import { IconButton } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { useConstellation, useConstellationState } from '../constellation-context.ts'
import { DockPane } from './DockPane.tsx'
import { DockTabStrip, TabTitle } from './DockTabStrip.tsx'
import type { DockPosition, WorkbenchTab } from './dock-tabs.ts'
import styles from './WorkbenchDock.module.css'

interface WorkbenchDockProps {
  position: DockPosition
  /** Whether keys act on the screen that the dock belongs to. */
  active: boolean
  visible: boolean
}

/** The tabs of one dock, each with its pane; all panes stay mounted for as long as their tab is open. */
export function WorkbenchDock({ position, active, visible }: WorkbenchDockProps) {
  const { docks, state } = useConstellation()
  const { tabs, activeTab, layout } = useConstellationState((all) => all[position])
  const isFocused = useConstellationState(({ focusedDock }) => focusedDock === position)
  const isTiled = layout === 'tile'
  const body = useRef<HTMLDivElement>(null)
  usePaneFocus(body, activeTab, active && visible && isFocused)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it acts when another tab is active.
  useEffect(() => {
    const pane = isTiled && body.current?.querySelector('.is-active')
    // A pane that is being clicked must not move.
    if (pane && !pane.matches(':active')) pane.scrollIntoView({ block: 'nearest' })
  }, [activeTab, isTiled])
  /** A click or a key anywhere inside, be it in a terminal, makes this the dock that keys act on. */
  const focus = () => state.set({ focusedDock: position })

  function pane(tab: WorkbenchTab) {
    const isActive = tab.id === activeTab
    const isShown = isTiled || isActive
    return (
      <div
        key={tab.id}
        className={classNames('workbench-pane', isActive && 'is-active', styles.pane)}
        tabIndex={-1}
        inert={!isShown}
        onPointerDownCapture={() => isTiled && !isActive && docks.select(position, tab.id)}
      >
        {isTiled && (
          <header className={styles.tileTitle}>
            <button type="button" onClick={() => docks.select(position, tab.id)}>
              <TabTitle tab={tab} position={position} />
            </button>
            <IconButton label="Close" onClick={() => docks.close(position, tab.id)}>
              <X aria-hidden="true" />
            </IconButton>
          </header>
        )}
        <div className={styles.content}>
          <DockPane
            tab={tab}
            position={position}
            active={active && visible && isFocused && isActive}
            visible={visible && isShown}
          />
        </div>
      </div>
    )
  }

  return (
    <section
      aria-label={position === 'right' ? 'Right dock' : 'Bottom dock'}
      className={classNames('workbench-dock', isFocused && 'is-focused', styles.dock)}
      onPointerDownCapture={focus}
      onFocusCapture={focus}
    >
      <DockTabStrip position={position} />
      <div ref={body} className={classNames(styles.body, isTiled && styles.tiles)}>
        {tabs.map(pane)}
        {!activeTab && <p className={styles.empty}>Open a file or terminal.</p>}
      </div>
    </section>
  )
}

/**
 * Focuses the pane that opens or comes to the front, unless the operator walks through the tabs by keys.
 * A terminal takes the focus by itself.
 */
function usePaneFocus(
  body: RefObject<HTMLDivElement | null>,
  activeTab: string | null,
  mayTake: boolean,
): void {
  const shown = useRef<string | null>(null)
  useEffect(() => {
    if (!mayTake || shown.current === activeTab) return
    shown.current = activeTab
    // On the next frame, since a dialog that opened the tab has closed by then.
    const frame = requestAnimationFrame(() => {
      const pane = body.current?.querySelector<HTMLElement>('.is-active')
      const focused = pane?.ownerDocument.activeElement
      if (!pane || pane.contains(focused ?? null) || focused?.matches('[role="tab"]')) return
      const control = pane.querySelector<HTMLElement>('[tabindex="0"], [contenteditable="true"]')
      const target = control ?? pane
      target.focus({ preventScroll: true, focusVisible: false })
    })
    return () => cancelAnimationFrame(frame)
  }, [body, activeTab, mayTake])
}
