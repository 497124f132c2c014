import type { Point } from './camera.ts'
import type { GraphNode } from './scene.ts'

/** What the mouse can do to the graph. Points are relative to the canvas. */
interface PointerTarget {
  nodeAt(point: Point): GraphNode | undefined
  /** A press or a turn of the wheel ends every motion of the camera. */
  interrupt(): void
  hold(node: GraphNode): void
  release(node: GraphNode): void
  dragTo(node: GraphNode, point: Point): void
  panBy(x: number, y: number): void
  zoomAt(point: Point, deltaY: number): void
  hover(node: GraphNode | undefined): void
  click(node: GraphNode | undefined): void
}

interface Press {
  start: Point
  last: Point
  held: GraphNode | undefined
  hasMoved: boolean
}

const distanceBetween = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y)

/** Turns mouse events into calls of the target's methods, until the signal aborts. */
export function listenToPointer(
  canvas: HTMLCanvasElement,
  target: PointerTarget,
  dragThreshold: number,
  signal: AbortSignal,
): void {
  let press: Press | undefined
  let isOverNode = false

  function pointOf(event: MouseEvent): Point {
    const { left, top } = canvas.getBoundingClientRect()
    return { x: event.clientX - left, y: event.clientY - top }
  }

  function onPress(event: MouseEvent): void {
    target.interrupt()
    const start = pointOf(event)
    if (press?.held) target.release(press.held)
    press = { start, last: start, held: target.nodeAt(start), hasMoved: false }
    if (press.held) target.hold(press.held)
    canvas.style.cursor = 'grabbing'
  }

  function onMove(event: MouseEvent): void {
    const point = pointOf(event)
    if (press) onDrag(press, point)
    else hover(isOverPanel(event) ? undefined : target.nodeAt(point))
  }

  function onLeave(): void {
    if (!press) hover(undefined)
  }

  function hover(node: GraphNode | undefined): void {
    isOverNode = node !== undefined
    canvas.style.cursor = isOverNode ? 'pointer' : 'grab'
    target.hover(node)
  }

  /** The document's panels lie over the canvas; what they cover isn't pointed at. */
  function isOverPanel({ target }: MouseEvent): boolean {
    return target instanceof Element && !target.contains(canvas)
  }

  function onDrag(press: Press, point: Point): void {
    if (!press.hasMoved) {
      const distance = distanceBetween(point, press.start)
      // Browsers also report moves that lead nowhere.
      if (distance === 0 || distance < dragThreshold) return
      press.hasMoved = true
      // The way up to the drag threshold isn't added to the pan: the view would jump.
      if (dragThreshold > 0) press.last = point
    }
    if (press.held) target.dragTo(press.held, point)
    else target.panBy(point.x - press.last.x, point.y - press.last.y)
    press.last = point
  }

  function onRelease(): void {
    if (!press) return
    const { held, hasMoved, start } = press
    press = undefined
    if (held) target.release(held)
    canvas.style.cursor = isOverNode ? 'pointer' : 'grab'
    if (!hasMoved) target.click(target.nodeAt(start))
  }

  function onWheel(event: WheelEvent): void {
    event.preventDefault()
    target.interrupt()
    target.zoomAt(pointOf(event), event.deltaY)
  }

  canvas.style.cursor = 'grab'
  canvas.addEventListener('mousedown', onPress, { signal })
  canvas.addEventListener('wheel', onWheel, { signal, passive: false })
  window.addEventListener('mousemove', onMove, { signal })
  document.documentElement.addEventListener('mouseleave', onLeave, { signal })
  window.addEventListener('mouseup', onRelease, { signal })
}
