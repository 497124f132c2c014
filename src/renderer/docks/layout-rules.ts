import { isRecord, parseJson } from '../../shared/values.ts'
import type { SavedLayout } from '../workbench/dock.ts'

export const TOP_DOCK_LAYOUT_KEY = 'orrelin-os.workspace-top-layout.v1'
export const TERMINAL_DOCK_LAYOUT_KEY = 'orrelin-os.workspace-terminal-layout.v1'

/** Where each dock's layout is kept, and a copy of one that couldn't be rebuilt. */
export const LAYOUT_KEYS = {
  top: { layout: TOP_DOCK_LAYOUT_KEY, recovery: `${TOP_DOCK_LAYOUT_KEY}.recovery` },
  bottom: { layout: TERMINAL_DOCK_LAYOUT_KEY, recovery: `${TERMINAL_DOCK_LAYOUT_KEY}.recovery` },
}

export const TERMINAL_TAB_MIN_WIDTH = 240
export const TERMINAL_TAB_MIN_HEIGHT = 168

/** A saved layout without its torn-out windows. Text that names none stays as it is. */
export function withoutTornOut(text: string): string {
  const layout = parseJson(text)
  if (!isRecord(layout) || !layout.popoutGroups) return text
  const { popoutGroups: _tornOut, ...docked } = layout
  return JSON.stringify(docked)
}

/**
 * A stored layout belongs to a former page: its sessions are gone, its terminals wait until they
 * are looked at, and a restored tab launches no other application.
 */
export function sanitizeLayout(layout: SavedLayout): SavedLayout {
  if (typeof layout.panels !== 'object' || !layout.panels) return layout
  const panels = Object.entries(layout.panels).map(([id, panel]) => {
    if (typeof panel !== 'object' || !panel) return [id, panel]
    const {
      attachSessionId: _session,
      userOpened: _opened,
      place: _place,
      ...params
    } = panel.params ?? {}
    if (params.viewId !== 'terminal') return [id, { ...panel, params }]
    return [
      id,
      {
        ...panel,
        params: { ...params, autoStart: false },
        minimumWidth: Math.max(panel.minimumWidth ?? 0, TERMINAL_TAB_MIN_WIDTH),
        minimumHeight: Math.max(panel.minimumHeight ?? 0, TERMINAL_TAB_MIN_HEIGHT),
      },
    ]
  })
  return { ...layout, panels: Object.fromEntries(panels) }
}
