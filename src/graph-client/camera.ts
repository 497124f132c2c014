export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

/** `x` and `y` pan in CSS pixels: with both zero, the world's origin is the middle of the canvas. */
export interface Camera extends Point {
  zoom: number
}

const WHEEL_ZOOM = { least: 0.15, most: 8 }
const FIT_ZOOM = { least: 0.25, most: 2.2 }

export const initialCamera: Camera = { x: 0, y: 0, zoom: 1 }

export function project(camera: Camera, { width, height }: Size, point: Point): Point {
  return {
    x: width / 2 + camera.x + point.x * camera.zoom,
    y: height / 2 + camera.y + point.y * camera.zoom,
  }
}

export function unproject(camera: Camera, { width, height }: Size, point: Point): Point {
  return {
    x: (point.x - width / 2 - camera.x) / camera.zoom,
    y: (point.y - height / 2 - camera.y) / camera.zoom,
  }
}

export function centredOn(point: Point, zoom: number): Camera {
  return { x: -point.x * zoom, y: -point.y * zoom, zoom }
}

/** Frames all points, with `margin` CSS pixels around them where the canvas has that much. */
export function fitCamera(points: readonly Point[], size: Size, margin: number): Camera {
  if (points.length === 0) return initialCamera
  const box = { left: Infinity, right: -Infinity, top: Infinity, bottom: -Infinity }
  for (const { x, y } of points) {
    box.left = Math.min(box.left, x)
    box.right = Math.max(box.right, x)
    box.top = Math.min(box.top, y)
    box.bottom = Math.max(box.bottom, y)
  }
  const fitting = Math.min(
    (size.width - 2 * margin) / (box.right - box.left || 1),
    (size.height - 2 * margin) / (box.bottom - box.top || 1),
    FIT_ZOOM.most,
  )
  const zoom = Number.isFinite(fitting) && fitting > 0 ? Math.max(FIT_ZOOM.least, fitting) : 1
  return centredOn({ x: (box.left + box.right) / 2, y: (box.top + box.bottom) / 2 }, zoom)
}

/** Zooms around the pointer: the world point under it stays there. */
export function zoomAt(camera: Camera, size: Size, pointer: Point, deltaY: number): Camera {
  const world = unproject(camera, size, pointer)
  const wanted = camera.zoom * Math.exp(-deltaY * 0.001)
  const zoom = Math.min(WHEEL_ZOOM.most, Math.max(WHEEL_ZOOM.least, wanted))
  return {
    x: pointer.x - size.width / 2 - world.x * zoom,
    y: pointer.y - size.height / 2 - world.y * zoom,
    zoom,
  }
}

/** One frame nearer to the target; the target itself once nobody could tell them apart. */
export function stepViewTween(camera: Camera, target: Camera): Camera {
  const nearer = (from: number, to: number) => from + (to - from) * 0.18
  const next = {
    x: nearer(camera.x, target.x),
    y: nearer(camera.y, target.y),
    zoom: nearer(camera.zoom, target.zoom),
  }
  const hasArrived =
    Math.abs(next.x - target.x) < 0.5 &&
    Math.abs(next.y - target.y) < 0.5 &&
    Math.abs(next.zoom - target.zoom) < 0.003
  return hasArrived ? target : next
}
