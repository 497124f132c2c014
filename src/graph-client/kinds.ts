import type { ConstellationNodeType } from '../shared/constellation/model-types.ts'

/** How the nodes of one type look and move, and from which zoom on they show. */
export interface Kind {
  /** Where it is missing, the node's bucket chooses the glyph. */
  shape?: 'core' | 'folder' | 'diamond'
  /** In place of the node's own colour. */
  color?: string
  /** A higher rank lies on top of a lower one. */
  rank: number
  /** The glyph's radius is `scale` times that of the node, which counts as `least` when smaller. */
  size: { least: number; scale: number }
  /** Doesn't shrink where others stand close by. */
  keepsSize?: boolean
  /** With a pace it swells and fades. */
  glow: { level: number; pace?: number; withCommits?: number }
  /** Flares up as the beat arrives. */
  beats?: boolean
  /** How strongly the node is pulled to the middle. */
  gravity: number
  /** Shown above this zoom. */
  zoom: number
  /** Pointing at it or choosing it shows it from afar too. */
  comesWhenChosen?: boolean
  /** A click on the node zooms in at least this far. */
  focusZoom: number
  caption: Caption
}

interface Caption {
  /** Larger and clearer, with a second line. */
  isMain?: boolean
  size: number
  weight: 400 | 600
  /** Shown above this zoom, or above the other one where a filter has made room. */
  zoom: number
  filteredZoom: number
}

const mainCaption: Caption = { isMain: true, size: 12, weight: 400, zoom: 0, filteredZoom: 0 }
const groupCaption: Caption = { size: 10, weight: 400, zoom: 1.55, filteredZoom: 1.25 }

/** What the other kinds build on, and the kind of nodes whose type isn't known here. */
const other: Kind = {
  rank: 0,
  size: { least: 6.5, scale: 1.9 },
  glow: { level: 0.24 },
  gravity: 1,
  zoom: 2.05,
  focusZoom: 0,
  caption: { size: 10, weight: 400, zoom: 5.4, filteredZoom: 4.4 },
}
const resource: Kind = { ...other, rank: 1, zoom: 1.75, comesWhenChosen: true, focusZoom: 1.9 }

const kinds: Record<ConstellationNodeType, Kind> = {
  root: {
    ...other,
    shape: 'core',
    color: '#bfe6ff',
    rank: 4,
    keepsSize: true,
    glow: { level: 0.42, pace: 1 },
    gravity: 8,
    zoom: 0,
    caption: { ...mainCaption, size: 13, weight: 600 },
  },
  bucket: {
    ...other,
    shape: 'folder',
    rank: 3,
    keepsSize: true,
    beats: true,
    zoom: 0,
    caption: mainCaption,
  },
  subbucket: { ...other, rank: 2, beats: true, zoom: 0, caption: groupCaption },
  agent: {
    ...resource,
    rank: 3,
    keepsSize: true,
    glow: { level: 0.34, pace: 0.7 },
    caption: { ...groupCaption, weight: 600 },
  },
  automation: {
    ...other,
    beats: true,
    comesWhenChosen: true,
    focusZoom: 2.2,
    caption: { ...other.caption, zoom: 2.75, filteredZoom: 2.05 },
  },
  machine: resource,
  campaign: resource,
  repo: { ...resource, glow: { level: 0.24, withCommits: 0.32 } },
  system: { ...other, rank: 2 },
  run: { ...other, rank: 1 },
  decision: { ...other, rank: 1 },
  file: {
    ...other,
    shape: 'diamond',
    size: { least: 2.6, scale: 1.05 },
    glow: { level: 0.06 },
    zoom: 4.8,
    comesWhenChosen: true,
    focusZoom: 5,
  },
}

export function kindOf(type: ConstellationNodeType): Kind {
  return kinds[type] ?? other
}
