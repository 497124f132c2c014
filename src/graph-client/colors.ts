import type { ConstellationNode } from '../shared/constellation/model-types.ts'
import { kindOf } from './kinds.ts'
import type { Variant } from './variant.ts'

/** Accents by bucket key. */
const BIO = new Map([
  ['mind', '#6ad8ff'],
  ['clients', '#34e6c0'],
  ['outreach', '#ffb43d'],
  ['creative', '#ff5fcf'],
  ['growth', '#39c0ff'],
  ['research', '#7dd3fc'],
  ['internal', '#9a7bff'],
  ['personal', '#ffd45e'],
])

const DEFAULT_ACCENT = '#9ecbff'

export function accentFor(node: ConstellationNode, variant: Variant): string {
  const palette = BIO.get(node.bucket ?? '')
  const own = kindOf(node.type).color ?? node.color
  return (variant.prefersOwnColor ? own || palette : palette || own) || DEFAULT_ACCENT
}

const alphaDigits = Array.from({ length: 256 }, (_, level) => level.toString(16).padStart(2, '0'))

/** Colours that aren't written as #rrggbb stay as they are, and opaque. */
export function hexA(color: string | undefined, alpha: number): string {
  if (!color) return hexA('#c8c8ff', alpha)
  if (!/^#[0-9a-f]{6}$/i.test(color)) return color
  return color + alphaDigits[Math.round(Math.min(1, Math.max(0, alpha)) * 255)]
}
