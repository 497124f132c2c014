import type { ConstellationNode } from '../shared/constellation/model-types.ts'
import { post } from './frame.ts'

/**
 * Where the operator is in the graph. When files change, another document takes this one's place: it
 * begins where this one was.
 */
interface Place {
  /** The renderer's own; missing while all of the graph is in sight. */
  camera?: unknown
  /** The node that a panel tells of. */
  nodeId?: string
  /** Missing while that panel is at its top. */
  reading?: Reading
}

/** How far a panel is scrolled, and the row at its upper edge: others may come and go above it. */
export interface Reading {
  scrolled: number
  row: { text: string; distance: number }
}

let place = readPlace()
export const firstReading = place.reading

/** The page hands the place on in the address, so that the first frame is right already. */
function readPlace(): Place {
  try {
    return JSON.parse(decodeURIComponent(location.hash.slice(1)))
  } catch {
    return {}
  }
}

export function keepPlace(change: Place): void {
  const next = { ...place, ...change }
  if (JSON.stringify(next) === JSON.stringify(place)) return
  place = next
  post({ type: 'placeChanged', place: JSON.stringify(place) })
}

export const firstCamera = () => place.camera

/** The node that the former document's panel told of, with this document's data. */
export function firstNode<Node extends ConstellationNode>(): Node | undefined {
  const { nodes } = globalThis.__KELVO__
  return nodes.find(({ id }) => id === place.nodeId) as Node | undefined
}
