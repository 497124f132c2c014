import type { Point } from '../camera.ts'
import { hexA } from '../colors.ts'
import type { GraphNode } from '../scene.ts'
import type { Variant } from '../variant.ts'
import {
  addCircle,
  addPolygon,
  addRay,
  type Context,
  fillCircle,
  polar,
  roundedRectPath,
  stroke,
  TURN,
} from './shapes.ts'

const WHITE = '#ffffff'

/** Ink for one glyph: its colour at a share of the alpha that the whole glyph has. */
export interface Ink {
  color: string
  alpha: number
}

const shade = ({ color, alpha }: Ink, share: number) => hexA(color, alpha * share)
const white = ({ alpha }: Ink, share: number) => hexA(WHITE, alpha * share)

function addSpokes(
  context: Context,
  centre: Point,
  length: number,
  count: number,
  angle: number,
): void {
  for (let spoke = 0; spoke < count; spoke += 1) {
    addRay(context, centre, angle + (TURN * spoke) / count, 0, length)
  }
}

/** A glyph that only turns. */
interface TurningGlyph {
  draw(context: Context, centre: Point, r: number, ink: Ink, angle: number): void
  /** Radians a second. */
  speed: number
}

const gOrb: TurningGlyph = {
  speed: 0.4,
  draw(context, centre, r, ink, angle) {
    const lw = Math.max(0.6, 0.08 * r)
    stroke(context, shade(ink, 0.4), 0.7 * lw, () => addCircle(context, centre, 2.2 * r))
    for (let satellite = 0; satellite < 4; satellite += 1) {
      const place = polar(centre, 2.2 * r, angle + (TURN * satellite) / 4)
      fillCircle(context, shade(ink, 0.9), place, Math.max(1, 0.22 * r))
    }
  },
}

const gBurst: TurningGlyph = {
  speed: 0.05,
  draw(context, centre, r, ink, angle) {
    context.lineCap = 'round'
    stroke(context, shade(ink, 0.8), Math.max(0.6, 0.1 * r), () => {
      for (let spoke = 0; spoke < 12; spoke += 1) {
        const length = spoke % 2 === 0 ? 2.6 * r : 1.5 * r
        addRay(context, centre, angle + (TURN * spoke) / 12, 0.4 * r, length)
      }
    })
    context.lineCap = 'butt'
  },
}

const gFlower: TurningGlyph = {
  speed: 0.06,
  draw(context, centre, r, ink, angle) {
    stroke(context, shade(ink, 0.7), Math.max(0.6, 0.085 * r), () => {
      for (let petal = 0; petal < 5; petal += 1) {
        addCircle(context, polar(centre, 1.4 * r, angle + (TURN * petal) / 5), 0.98 * r)
      }
    })
  },
}

const gRings: TurningGlyph = {
  speed: 0.7,
  draw(context, centre, r, ink, angle) {
    stroke(context, shade(ink, 0.6), Math.max(0.6, 0.08 * r), () => {
      for (const radius of [1.45, 2.1, 2.75]) addCircle(context, centre, radius * r)
      addRay(context, centre, angle, 0, 2.75 * r)
    })
  },
}

const gCrystal: TurningGlyph = {
  speed: 0.03,
  draw(context, centre, r, ink, angle) {
    const lw = Math.max(0.6, 0.085 * r)
    stroke(context, shade(ink, 0.78), lw, () => addPolygon(context, centre, 2.3 * r, 6, angle))
    stroke(context, shade(ink, 0.32), 0.6 * lw, () => {
      addSpokes(context, centre, 2.3 * r, 6, angle)
    })
  },
}

const gFinance: TurningGlyph = {
  speed: 0.04,
  draw(context, centre, r, ink, angle) {
    const lw = Math.max(0.6, 0.085 * r)
    const inner = 0.58 * 2.3 * r
    context.lineJoin = 'round'
    stroke(context, shade(ink, 0.8), lw, () => addPolygon(context, centre, 2.3 * r, 4, angle))
    stroke(context, shade(ink, 0.42), 0.7 * lw, () =>
      addPolygon(context, centre, inner, 4, angle + TURN / 8),
    )
    stroke(context, shade(ink, 0.3), 0.5 * lw, () => {
      addSpokes(context, centre, 2.3 * r, 4, angle)
    })
    context.lineJoin = 'miter'
  },
}

const gSnow: TurningGlyph = {
  speed: -0.03,
  draw(context, centre, r, ink, angle) {
    const reach = 2.6 * r
    context.lineCap = 'round'
    stroke(context, shade(ink, 0.82), Math.max(0.5, 0.075 * r), () => {
      for (let arm = 0; arm < 6; arm += 1) {
        const direction = angle + (TURN * arm) / 6
        addRay(context, centre, direction, 0, reach)
        for (const [place, length] of [
          [0.46, 0.22],
          [0.73, 0.15],
        ] as const) {
          const branching = polar(centre, place * reach, direction)
          addRay(context, branching, direction - 0.55, 0, length * reach)
          addRay(context, branching, direction + 0.55, 0, length * reach)
        }
      }
    })
    context.lineCap = 'butt'
  },
}

const glyphs = new Map([
  ['clients', gOrb],
  ['outreach', gBurst],
  ['creative', gFlower],
  ['growth', gRings],
  ['research', gRings],
  ['internal', gCrystal],
  ['finance', gFinance],
])

/** The glyph that a node's bucket chooses, for nodes whose kind has no shape. */
export function turningGlyph({ bucket = '' }: GraphNode, variant: Variant): TurningGlyph {
  if (bucket === 'finance' && !variant.hasFinanceGlyph) return gSnow
  return glyphs.get(bucket) ?? gSnow
}

export function gCore(
  context: Context,
  centre: Point,
  r: number,
  ink: Ink,
  time: number,
  phase: number,
): void {
  const lw = Math.max(0.8, 0.05 * r)
  stroke(context, shade(ink, 0.5), lw, () => addCircle(context, centre, 2.05 * r))
  stroke(context, shade(ink, 0.42), Math.max(0.5, 0.03 * r), () => {
    for (let tick = 0; tick < 48; tick += 1) {
      const angle = 0.05 * time + phase + (TURN * tick) / 48
      addRay(context, centre, angle, 1.9 * r, tick % 4 === 0 ? 2.16 * r : 2 * r)
    }
  })
  stroke(context, shade(ink, 0.7), 0.8 * lw, () => addCircle(context, centre, 1.5 * r))
  stroke(context, shade(ink, 0.5), 0.8 * lw, () => addCircle(context, centre, 1.12 * r))
  for (let satellite = 0; satellite < 3; satellite += 1) {
    const place = polar(centre, 1.5 * r, phase - 0.2 * time + (TURN * satellite) / 3)
    fillCircle(context, shade(ink, 0.95), place, Math.max(1.2, 0.1 * r))
  }
  stroke(context, shade(ink, 0.8), 0.9 * lw, () =>
    addPolygon(context, centre, 0.8 * r, 8, 0.06 * time + phase),
  )
  context.lineCap = 'round'
  stroke(context, white(ink, 0.92), Math.max(0.7, 0.045 * r), () => {
    for (let ray = 0; ray < 8; ray += 1) {
      addRay(context, centre, phase + (TURN * ray) / 8, 0, ray % 2 === 0 ? 0.54 * r : 0.34 * r)
    }
  })
  context.lineCap = 'butt'
}

export function gFolder(
  context: Context,
  centre: Point,
  r: number,
  ink: Ink,
  time: number,
  phase: number,
): void {
  const breath = 0.55 + 0.45 * Math.sin(0.9 * time + phase)
  const width = 1.95 * r
  const height = 1.28 * r
  const corner = Math.max(1.2, 0.12 * r)
  const left = centre.x - width / 2
  const top = centre.y - height / 2
  const body = { top: top + 0.22 * height, height: 0.72 * height }
  context.lineJoin = 'round'
  context.lineCap = 'round'

  context.beginPath()
  const tab = [left + 0.12 * width, top + 0.02 * height, 0.34 * width, 0.26 * height] as const
  roundedRectPath(context, ...tab, corner)
  context.fillStyle = shade(ink, 0.15 + 0.06 * breath)
  context.fill()
  context.strokeStyle = shade(ink, 0.65)
  context.lineWidth = Math.max(0.9, 0.075 * r)
  context.stroke()

  context.beginPath()
  roundedRectPath(context, left, body.top, width, body.height, corner)
  const light = context.createLinearGradient(left, body.top, left + width, body.top + body.height)
  light.addColorStop(0, shade(ink, 0.2 + 0.07 * breath))
  light.addColorStop(0.55, shade(ink, 0.1))
  light.addColorStop(1, shade(ink, 0.035))
  context.fillStyle = light
  context.fill()
  context.strokeStyle = shade(ink, 0.92)
  context.lineWidth = Math.max(1, 0.09 * r)
  context.stroke()

  stroke(context, white(ink, 0.34), Math.max(0.7, 0.045 * r), () => {
    const lip = body.top + 0.58 * body.height
    context.moveTo(left + 0.15 * width, lip)
    context.quadraticCurveTo(centre.x, body.top + 0.68 * body.height, left + 0.85 * width, lip)
  })
  const dot = { x: left + 0.76 * width, y: body.top + 0.33 * body.height }
  fillCircle(context, white(ink, 0.9), dot, Math.max(1.1, 0.1 * r))
  context.lineJoin = 'miter'
  context.lineCap = 'butt'
}
