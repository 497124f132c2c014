export const FILE_DRAWER_WIDTH_KEY = 'orrelin-os.file-drawer-width.v1'
export const TERMINAL_PANEL_HEIGHT_KEY = 'orrelin-os.terminal-panel-height.v1'

export const FILE_DRAWER_MIN_WIDTH = 168
export const FILE_DRAWER_MAX_WIDTH = 460
const FILE_DRAWER_DEFAULT_WIDTH = 300

export const TERMINAL_PANEL_MIN_HEIGHT = 168
const TERMINAL_PANEL_DEFAULT_MIN = 280
const TERMINAL_PANEL_WINDOW_RESERVE = 180
/** Kept above the panel so that the tabs of the top dock stay in reach. */
const TERMINAL_PANEL_TOP_RESERVE = 44
const TERMINAL_PANEL_SNAP_DISTANCE = 60
const TERMINAL_PANEL_COLLAPSE_BELOW = 80
const RESIZER_HEIGHT = 10

export function clampFileDrawerWidth(width: number): number {
  return Math.min(FILE_DRAWER_MAX_WIDTH, Math.max(FILE_DRAWER_MIN_WIDTH, Math.round(width)))
}

export function clampTerminalPanelHeight(height: number, maximum: number): number {
  return Math.min(maximum, Math.max(TERMINAL_PANEL_MIN_HEIGHT, Math.round(height)))
}

function maximumForWindow(windowHeight: number): number {
  return Math.max(TERMINAL_PANEL_MIN_HEIGHT, windowHeight - TERMINAL_PANEL_WINDOW_RESERVE)
}

/** The terminal panel's greatest height. Elements of height 0 aren't measured yet. */
export function liveMaximum(
  workbenchHeight: number,
  resizerHeight: number,
  windowHeight: number,
): number {
  const room = Math.round(workbenchHeight || windowHeight)
  const resizer = resizerHeight || RESIZER_HEIGHT
  return Math.max(TERMINAL_PANEL_MIN_HEIGHT, room - resizer - TERMINAL_PANEL_TOP_RESERVE)
}

function storedSize(text: string | null): number | null {
  const size = Number(text)
  return Number.isFinite(size) && size > 0 ? size : null
}

export function initialDrawerWidth(stored: string | null): number {
  return clampFileDrawerWidth(storedSize(stored) ?? FILE_DRAWER_DEFAULT_WIDTH)
}

export function initialPanelHeight(stored: string | null, windowHeight: number): number {
  const byDefault = Math.max(TERMINAL_PANEL_DEFAULT_MIN, Math.round(windowHeight * 0.31))
  return clampTerminalPanelHeight(storedSize(stored) ?? byDefault, maximumForWindow(windowHeight))
}

export function draggedPanelHeight(rawHeight: number, maximum: number): number {
  if (rawHeight >= maximum - TERMINAL_PANEL_SNAP_DISTANCE) return maximum
  return clampTerminalPanelHeight(rawHeight, maximum)
}

export function collapsesPanel(rawHeight: number): boolean {
  return rawHeight < TERMINAL_PANEL_COLLAPSE_BELOW
}
