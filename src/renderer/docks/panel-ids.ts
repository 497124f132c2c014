import { isListed, isViewId, type ViewId } from '../workbench/view-ids.ts'

const TERMINAL_PANEL_ID_PREFIX = 'terminal:'

export const viewPanelId = (viewId: ViewId) => `view:${viewId}`
export const viewSplitPanelId = (viewId: ViewId, copy: number) => `view:${viewId}:split:${copy}`
export const filePanelId = (path: string) => `file:${path}`
export const folderPanelId = (path: string) => `folder:${path}`
export const terminalPanelId = (number: number) => `${TERMINAL_PANEL_ID_PREFIX}${number}`

/** The id of the HTML element that is a panel's body. */
export const paneElementId = (id: string) => `view-pane-${id.replace(/[^A-Za-z0-9_-]/g, '-')}`

export function isTerminalPanelId(id: string): boolean {
  return id.startsWith(TERMINAL_PANEL_ID_PREFIX) || id === 'view:terminal'
}

export function terminalPanelNumber(id: string): number | null {
  if (!id.startsWith(TERMINAL_PANEL_ID_PREFIX)) return null
  const number = Number(id.slice(TERMINAL_PANEL_ID_PREFIX.length))
  return Number.isFinite(number) && number > 0 ? number : null
}

/** The view that a panel id stands for; null for views that the launcher doesn't list. */
export function panelViewId(id: string): ViewId | null {
  if (isTerminalPanelId(id)) return 'terminal'
  if (!id.startsWith('view:')) return null
  const viewId = id.split(':')[1]
  return isViewId(viewId) && isListed(viewId) ? viewId : null
}

export function terminalTitle(number: number | null): string {
  return number && number > 1 ? `Terminal ${number}` : 'Terminal'
}
