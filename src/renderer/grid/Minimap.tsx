import type { CSSProperties, MouseEvent } from 'react'
import type { GridView } from './grid-state.ts'
import styles from './Minimap.module.css'
import type { CardRect } from './rules/geometry.ts'
import {
  GRID_MINIMAP_COLLAPSED_SCALE,
  MINIMAP,
  minimapItems,
  minimapScale,
} from './rules/minimap.ts'
import { useGrid, useGridState, useGridView } from './use-grid.ts'

/** All cards at a glance. A click brings that place into view. */
export function Minimap() {
  const { view, canvas, change } = useGrid()
  const items = useGridState(minimapItems)
  const isShown = useGridState(({ isMinimapShown }) => isMinimapShown)
  if (items.length === 0) return null
  const map = minimapScale(items)
  const size = isShown ? 1 : GRID_MINIMAP_COLLAPSED_SCALE
  const label = isShown ? 'Hide minimap' : 'Show minimap'
  const toggle = () => change({ isMinimapShown: !isShown })

  function jump({ currentTarget, clientX, clientY }: MouseEvent) {
    const { left, top } = currentTarget.getBoundingClientRect()
    canvas.moveCamera(map.jump(view.get(), { x: clientX - left, y: clientY - top }))
  }

  return (
    <div
      className={styles.minimap}
      style={{ width: Math.round(MINIMAP.w * size), height: Math.round(MINIMAP.h * size) }}
    >
      {/* biome-ignore lint/a11y: the rail lists the same cards for keys. */}
      <div
        className={styles.map}
        title={isShown ? undefined : label}
        style={{ width: MINIMAP.w, height: MINIMAP.h, transform: `scale(${size})` }}
        onClick={isShown ? jump : toggle}
      >
        {items.map(({ key, rect, color, isRunning }) => (
          <i
            key={key}
            data-running={isRunning}
            style={{ ...placeOf(map.markOf(rect)), background: color }}
          />
        ))}
        <ViewMark viewOf={map.viewOf} />
      </div>
      <button type="button" title={label} aria-label={label} onClick={toggle}>
        {isShown ? '⌄' : '⌃'}
      </button>
    </div>
  )
}

/** The viewport's frame: the only part of the map that is drawn again as the camera moves. */
function ViewMark({ viewOf }: { viewOf: (view: GridView) => CardRect }) {
  const rect = useGridView(viewOf)
  return <b style={placeOf(rect)} />
}

function placeOf({ x, y, w, h }: CardRect): CSSProperties {
  return { left: x, top: y, width: w, height: h }
}
