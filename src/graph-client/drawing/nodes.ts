import { isSuggestedSpace } from '../../shared/constellation/model-types.ts'
import type { Point } from '../camera.ts'
import { hexA } from '../colors.ts'
import { glyphRadius } from '../room.ts'
import type { GraphNode } from '../scene.ts'
import type { Variant } from '../variant.ts'
import { isLit } from '../view.ts'
import { drawContentCount, drawNotificationBadge } from './badges.ts'
import { type Frame, frac, TIER_STAGGER } from './frame.ts'
import { gCore, gFolder, type Ink, turningGlyph } from './glyphs.ts'
import {
  addCircle,
  addPolygon,
  type Context,
  fillCircle,
  fillGlow,
  stroke,
  TURN,
} from './shapes.ts'

export function drawNodes(frame: Frame): void {
  for (const node of frame.nodes) {
    const centre = node.screen
    const r = glyphRadius(node) * node.size * frame.zoom
    const lit = isLit(frame.view, node)
    if (frame.isCrowded && r < POINT_RADIUS) {
      drawPoint(frame, node, r, lit)
      if (node.status === 'failed') drawNotificationBadge(frame.context, node, centre, r)
      continue
    }
    if (!frame.isCrowded && flares(frame, node)) drawRipples(frame, node, r)
    drawLight(frame, node, r, lit)
    drawNotificationBadge(frame.context, node, centre, r)
    if (frame.variant.showsContents) {
      // The count stands beside a small glyph, not over it.
      drawContentCount(frame.context, node, centre, Math.max(r, Math.min(7, r / node.size)), lit)
    }
  }
}

/** The light around nodes that stays the same. As light adds up, it may lie under all else. */
export function drawHalos(frame: Frame): void {
  const { context, variant } = frame
  context.globalCompositeOperation = 'lighter'
  for (const node of frame.nodes) {
    const r = glyphRadius(node) * node.size * frame.zoom
    if (node.kind.glow.pace || (frame.isCrowded && r < POINT_RADIUS)) continue
    const lit = isLit(frame.view, node)
    drawHalo(frame, node, r, lit)
    if (isSuggested(variant, node)) drawDashedRing(context, node.screen, 2.6 * r, inkOf(node, lit))
  }
  context.globalCompositeOperation = 'source-over'
}

/** Pixels a second that the rim of a slow glyph goes at most. */
const SLOW = 2

function isSlow({ variant }: Frame, node: GraphNode, r: number): boolean {
  const { glow, shape } = node.kind
  if (glow.pace || shape === 'diamond') return false
  return shape === 'folder' || Math.abs(turningGlyph(node, variant).speed) * 2.6 * r < SLOW
}

/** Draws glyphs that hardly move. As their light adds up, they may lie under what moves faster. */
export function drawSlowGlyphs(frame: Frame): void {
  frame.context.globalCompositeOperation = 'lighter'
  for (const node of frame.nodes) {
    const r = glyphRadius(node) * node.size * frame.zoom
    if (frame.isCrowded && r < POINT_RADIUS) continue
    if (isSlow(frame, node, r)) glyph(frame, node, r, isLit(frame.view, node))
  }
  frame.context.globalCompositeOperation = 'source-over'
}

function drawHalo(frame: Frame, node: GraphNode, r: number, lit: boolean): void {
  const glow = glowLevel(frame, node) * (lit ? 1 : 0.18)
  fillGlow(frame.context, node.accent, node.screen, 2.6 * r, [
    [0, glow],
    [0.4, glow / 2],
    [1, 0],
  ])
}

const isSuggested = ({ showsContents }: Variant, { id, path }: GraphNode) =>
  showsContents && isSuggestedSpace(id, path)

/** Glyphs smaller than this can't be read: light of their colour stands for them. */
const POINT_RADIUS = 4.5

function drawPoint(frame: Frame, node: GraphNode, r: number, lit: boolean): void {
  const { context, stamps } = frame
  const size = Math.max(1, Math.round(2 * r) / 2)
  context.globalCompositeOperation = 'lighter'
  context.globalAlpha = lit ? 1 : 0.25
  stamps.press(`point ${node.accent} ${size}`, node.screen, 4 * size, (context) => {
    fillGlow(context, node.accent, { x: 0, y: 0 }, 4 * size, [
      [0, 0.5],
      [0.4, 0.2],
      [1, 0],
    ])
    fillCircle(context, hexA(node.accent, 0.9), { x: 0, y: 0 }, size)
    fillCircle(context, '#ffffff', { x: 0, y: 0 }, 0.5 * size)
  })
  context.globalAlpha = 1
  context.globalCompositeOperation = 'source-over'
}

const isBusy = (node: GraphNode) => Boolean(node.soon || node.pulsing)

function flares({ view }: Frame, node: GraphNode): boolean {
  return Boolean(node.kind.beats && (node.firing || (view.isAmplified && isBusy(node))))
}

/** Rings that leave a node as the beat arrives there. */
function drawRipples({ context, wave, zoom }: Frame, node: GraphNode, r: number): void {
  for (const lead of [0, 0.5]) {
    const p = frac(wave - node.depth * TIER_STAGGER + lead)
    const alpha = (1 - p) ** 2 * (node.firing ? 0.55 : 0.24)
    stroke(context, hexA(node.accent, alpha), 1.6 * (1 - p) + 0.3, () =>
      addCircle(context, node.screen, r + 30 * p * node.size * zoom),
    )
  }
}

function glowLevel({ view, time }: Frame, node: GraphNode): number {
  const { glow, beats } = node.kind
  let level = (node.commits && glow.withCommits) || glow.level
  if (glow.pace) level += 0.14 * (0.5 + 0.5 * Math.sin(glow.pace * time + (node.phase ?? 0)))
  if (node.firing) return level + 0.24
  if (!beats || !isBusy(node)) return level
  return level + (view.isAmplified ? 0.16 : 0.07)
}

function drawLight(frame: Frame, node: GraphNode, r: number, lit: boolean): void {
  const { context } = frame
  const { accent: color, screen: centre } = node
  context.globalCompositeOperation = 'lighter'
  if (node.kind.glow.pace) drawHalo(frame, node, r, lit)
  if (node.kind.shape === 'diamond') {
    context.globalCompositeOperation = 'source-over'
    context.beginPath()
    addPolygon(context, centre, (0.84 * r) / Math.SQRT2, 4, 0)
    context.fillStyle = hexA(color, lit ? 0.72 : 0.28)
    context.fill()
  } else if (!isSlow(frame, node, r)) glyph(frame, node, r, lit)
  context.globalCompositeOperation = 'source-over'
  context.beginPath()
  addCircle(context, centre, Math.max(1.1, 0.16 * r))
  context.fillStyle = lit ? '#ffffff' : hexA(color, 0.55)
  context.fill()
  context.strokeStyle = hexA(color, lit ? 0.9 : 0.3)
  context.lineWidth = Math.max(0.4, 0.05 * r)
  context.stroke()
}

/** Marks a suggested space, which the folder doesn't hold yet. */
function drawDashedRing(context: Context, centre: Point, radius: number, ink: Ink): void {
  const period = (TURN * radius) / 24
  context.setLineDash([0.55 * period, 0.45 * period])
  stroke(context, hexA(ink.color, 0.75 * ink.alpha), Math.max(0.8, 0.035 * radius), () =>
    addCircle(context, centre, radius),
  )
  context.setLineDash([])
}

const inkOf = ({ accent }: GraphNode, lit: boolean): Ink => ({
  color: accent,
  alpha: lit ? 1 : 0.45,
})

function glyph(frame: Frame, node: GraphNode, r: number, lit: boolean): void {
  const { context, time, variant } = frame
  const { screen: centre, phase = 0 } = node
  const ink = inkOf(node, lit)
  if (node.kind.shape === 'core') gCore(context, centre, 1.35 * r, ink, time, phase)
  else if (node.kind.shape === 'folder') gFolder(context, centre, r, ink, time, phase)
  else {
    const { draw, speed } = turningGlyph(node, variant)
    draw(context, centre, isSuggested(variant, node) ? 0.72 * r : r, ink, speed * time + phase)
  }
}
