import { useEffect, useRef } from 'react'
import { confirmTerminalClose } from '../terminals/terminal-close.ts'
import { isTerminalPanelId } from './panel-ids.ts'

/** Answers true when closing may go on; it may ask the operator and block meanwhile. */
type CloseGuard = () => boolean

const guards = new Map<string, CloseGuard>()

/** Every way of closing a tab asks this first. */
export function mayClosePanel(id: string, title: string): boolean {
  if (isTerminalPanelId(id)) return confirmTerminalClose(title || 'Terminal')
  return guards.get(id)?.() ?? true
}

/** For a tab that can hold work nobody has saved. */
export function useCloseGuard(panelId: string, guard: CloseGuard): void {
  const latest = useRef(guard)
  latest.current = guard
  useEffect(() => {
    guards.set(panelId, () => latest.current())
    return () => {
      guards.delete(panelId)
    }
  }, [panelId])
}
