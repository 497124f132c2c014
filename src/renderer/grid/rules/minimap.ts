import type { GridState, GridView } from '../grid-state.ts'
import { findPersonaByIdOrAlias } from './card-texts.ts'
import { boundsOf, type CardRect, type GridCamera, type Point, type Size } from './geometry.ts'
import { drawnCards } from './scope.ts'

export const MINIMAP: Size = { w: 168, h: 112 }
export const GRID_MINIMAP_COLLAPSED_SCALE = 0.45
const MARGIN = 8
const OWNED_COLOR = '#34a98a'
const PLAIN_COLOR = '#5b6270'

interface MinimapItem {
  key: string
  rect: CardRect
  color: string
  isRunning: boolean
}

export function minimapItems(state: GridState): MinimapItem[] {
  const { owned, live } = drawnCards(state)
  const items = [
    ...owned.map(({ key, status }) => ({ key, status, color: OWNED_COLOR })),
    ...live.map(({ id, status, agent }) => ({
      key: id,
      status,
      color: findPersonaByIdOrAlias(agent)?.color ?? PLAIN_COLOR,
    })),
  ]
  return items.flatMap(({ key, status, color }) => {
    const rect = state.rects[key]
    return rect ? [{ key, rect, color, isRunning: status === 'running' }] : []
  })
}

/** Draws a part of the canvas on the minimap, which is just large enough for all items. */
export function minimapScale(items: readonly MinimapItem[]) {
  const bounds = boundsOf(items.map(({ rect }) => rect))
  const scale = Math.min(
    (MINIMAP.w - 2 * MARGIN) / Math.max(1, bounds.w),
    (MINIMAP.h - 2 * MARGIN) / Math.max(1, bounds.h),
  )
  const toMap = ({ x, y, w, h }: CardRect): CardRect => ({
    x: MARGIN + (x - bounds.x) * scale,
    y: MARGIN + (y - bounds.y) * scale,
    w: w * scale,
    h: h * scale,
  })
  return {
    markOf(rect: CardRect): CardRect {
      const mark = toMap(rect)
      return { ...mark, w: Math.max(3, mark.w), h: Math.max(2, mark.h) }
    },
    viewOf: ({ camera, viewport }: GridView): CardRect =>
      toMap({
        x: -camera.x / camera.scale,
        y: -camera.y / camera.scale,
        w: viewport.w / camera.scale,
        h: viewport.h / camera.scale,
      }),
    /** The clicked place comes to the middle of the viewport. */
    jump({ camera, viewport }: GridView, clicked: Point): GridCamera {
      const x = (clicked.x - MARGIN) / scale + bounds.x
      const y = (clicked.y - MARGIN) / scale + bounds.y
      return {
        x: viewport.w / 2 - x * camera.scale,
        y: viewport.h / 2 - y * camera.scale,
        scale: camera.scale,
      }
    },
  }
}
