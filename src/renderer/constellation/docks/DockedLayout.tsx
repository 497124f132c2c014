import { type CSSProperties, type ReactNode, type RefObject, useState } from 'react'
import { classNames } from '../../widgets/class-names.ts'
import { followPointer } from '../../widgets/follow-pointer.ts'
import { ResizeHandle } from '../../widgets/ResizeHandle.tsx'
import { useConstellation, useConstellationState } from '../constellation-context.ts'
import styles from './DockedLayout.module.css'
import {
  clampDockSize,
  DOCK_LIMITS,
  type DockPosition,
  dockSizeAt,
  isDockShown,
} from './dock-tabs.ts'
import { WorkbenchDock } from './WorkbenchDock.tsx'

interface DockedLayoutProps {
  /** The element that holds the graph and the docks. */
  area: RefObject<HTMLDivElement | null>
  active: boolean
  /** The graph. */
  children: ReactNode
}

/**
 * The graph with a dock at its right and one below. A dock that doesn't show stays mounted, whatever
 * the reason: its terminals run on and its editors keep what was typed.
 */
export function DockedLayout({ area, active, children }: DockedLayoutProps) {
  const [resizing, setResizing] = useState<DockPosition | null>(null)
  const isFocusMode = useConstellationState((state) => state.focusMode)
  const hasGraph = useConstellationState(({ frameUrl, error }) => frameUrl !== null && !error)
  const right = useConstellationState((state) => isDockShown(state.right))
  const bottom = useConstellationState((state) => isDockShown(state.bottom))
  const showsRight = right && hasGraph && !isFocusMode
  const showsBottom = bottom && hasGraph && !isFocusMode
  const dock = (position: DockPosition, isShown: boolean) => (
    <Dock
      position={position}
      isShown={isShown}
      active={active}
      area={area}
      onResize={setResizing}
    />
  )
  return (
    <div
      ref={area}
      className={classNames(
        'constellation-wrap',
        showsBottom && 'with-bottom',
        isFocusMode && 'focus-mode',
        resizing && `resizing resizing-${resizing}`,
        styles.wrap,
      )}
    >
      <div className={classNames(showsRight && 'with-dock', styles.upper)}>
        {children}
        {dock('right', showsRight)}
      </div>
      {dock('bottom', showsBottom)}
    </div>
  )
}

interface DockProps extends Pick<DockedLayoutProps, 'area' | 'active'> {
  position: DockPosition
  isShown: boolean
  onResize: (position: DockPosition | null) => void
}

const KEY_STEP = 3

function Dock({ position, isShown, active, area, onResize }: DockProps) {
  const { docks } = useConstellation()
  const pct = useConstellationState((state) => state[position].pct)
  const hasTabs = useConstellationState((state) => state[position].tabs.length > 0)
  const [least, most] = DOCK_LIMITS[position]
  if (!hasTabs) return null

  function drag(start: PointerEvent, handle: HTMLElement): void {
    const resize = (pointer: PointerEvent) => {
      const size = dockSizeAt(position, pointer, area.current!.getBoundingClientRect())
      if (size !== null) docks.resize(position, size)
    }
    onResize(position)
    resize(start)
    followPointer(start, handle, { move: resize, end: () => onResize(null) })
  }

  function onKey(key: string): boolean {
    const steps: Record<string, number> = {
      ArrowLeft: 1,
      ArrowUp: 1,
      ArrowRight: -1,
      ArrowDown: -1,
    }
    const step = steps[key]
    if (step) docks.resize(position, clampDockSize(position, pct + step * KEY_STEP))
    return step !== undefined
  }

  return (
    <>
      {isShown && (
        <ResizeHandle
          label={`Resize ${position} dock`}
          orientation={position === 'right' ? 'vertical' : 'horizontal'}
          minimum={least}
          maximum={most}
          value={Math.round(pct)}
          className="constellation-divider"
          onDrag={({ nativeEvent, currentTarget }) => drag(nativeEvent, currentTarget)}
          onKey={onKey}
        />
      )}
      <div
        className={styles[position]}
        style={{ '--size': `${pct}%` } as CSSProperties}
        hidden={!isShown}
      >
        <WorkbenchDock position={position} active={active} visible={isShown} />
      </div>
    </>
  )
}
