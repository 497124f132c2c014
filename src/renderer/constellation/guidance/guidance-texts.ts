import type { KeybindRow } from '../../workbench/keybinds.ts'
import type { FirstLightKey } from './first-light.ts'

interface TourStep {
  /** Where the card sits. */
  anchor: 'legend' | 'center' | 'hud' | 'shortcuts'
  body: string
  hint?: string
  /** Offers to connect a folder. */
  connect?: boolean
}

const NODE_STEP: TourStep = {
  anchor: 'center',
  body: 'Click any node to open it.',
  hint: 'Try it now — this step advances when you click a node in the graph.',
}

const CONSTELLATION_SHORTCUTS_HINT = 'Press ⌘K for commands, / to find a node, ⌘` for a terminal.'

export const CONSTELLATION_TOUR_STEPS_WITH_FOLDER: readonly TourStep[] = [
  {
    anchor: 'legend',
    body: 'This is your constellation — eight agents orbit the Orrelin Mind core; each color is one agent.',
  },
  NODE_STEP,
  {
    anchor: 'hud',
    body: 'Dashed satellites are suggestions; solid ones are real files in your folder.',
    connect: true,
  },
  { anchor: 'shortcuts', body: CONSTELLATION_SHORTCUTS_HINT },
]

export const CONSTELLATION_TOUR_STEPS: readonly TourStep[] = [
  {
    anchor: 'legend',
    body: "This is your constellation — your Core's systems orbit the Orrelin Mind at the center, each in its own color.",
  },
  NODE_STEP,
  { anchor: 'shortcuts', body: CONSTELLATION_SHORTCUTS_HINT, connect: true },
]

export const GRAPH_NOTES: readonly string[] = [
  'The center is the Orrelin Mind core; eight agents orbit it, each in its own color.',
  'With a connected folder, satellites come from real files on disk — click one to open it in the workbench.',
  'Dashed satellites are suggestions (spaces an agent recommends, not on disk yet) — select one and the panel offers to create it.',
  "Without a connected folder, the app renders its built-in core's curated graph instead.",
]

export const CONSTELLATION_HOTKEYS: readonly KeybindRow[] = [
  { keys: '⌘K', label: 'commands' },
  { keys: '/', label: 'find a node' },
  { keys: '⇧/', label: 'this help' },
  { keys: 'esc', label: 'dismiss / exit focus' },
  { keys: '⌘`', label: 'terminal' },
  { keys: '⌘D', label: 'split right' },
  { keys: '⌘⇧D', label: 'split below' },
  { keys: '⌘T', label: 'new tab' },
  { keys: '⌘W', label: 'close surface' },
  { keys: '⌘[ / ⌘]', label: 'terminals' },
  { keys: '⌘⇧[ / ⌘⇧]', label: 'tabs' },
  { keys: '⌘↵', label: 'zoom' },
]

interface FirstLightStep {
  key: FirstLightKey
  label: string
  hint?: string
  actionTitle: string
}

export const FIRST_LIGHT_STEPS: readonly FirstLightStep[] = [
  { key: 'tour', label: 'Take the tour', actionTitle: 'Replay the first-light tour' },
  {
    key: 'node',
    label: 'Click a node in the graph',
    hint: '/',
    actionTitle: 'Open find (/) — the fastest path to a node',
  },
  {
    key: 'file',
    label: 'Open a file in the workbench',
    actionTitle: 'Find a file to open in the workbench',
  },
  {
    key: 'terminal',
    label: 'Open a terminal',
    hint: '⌘`',
    actionTitle: 'Open a terminal in the right dock',
  },
  {
    key: 'folder',
    label: 'Connect your folder',
    actionTitle: 'Connect a folder to map it as a constellation',
  },
]
