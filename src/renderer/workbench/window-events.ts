import { useEffect, useRef } from 'react'
import type { TerminalLinkResolution } from '../../shared/files/types.ts'
import type { GridPreset } from './grid-presets.ts'

/**
 * How screens that don't hold each other talk: custom events on the page's window, the payload in
 * `detail`. They never leave the page; popout panels belong to the page that opened them.
 */
interface WindowEventDetails {
  'orrelin:notifications-seen': undefined
  /** The agent grid tells whether it is in front; the shell then hides what the grid replaces. */
  'orrelin:grid-mode': { on: boolean }
  'orrelin:agent-grid-open-view': { id: string }
  'orrelin:agent-grid-spawn': undefined
  'orrelin:agent-grid-spawn-preset': { preset: GridPreset }
  'orrelin:agent-grid-cycle': { dir: 1 | -1 }
  'orrelin:agent-grid-close': undefined
  'orrelin:agent-grid-toggle-rail': undefined
  'orrelin:terminal-open-link': TerminalLinkResolution
  'orrelin:open-workspace-file': WorkspaceFileRequest
  /** Selects that room in every view of the chat. */
  'orrelin:open-chat-room': { room: string }
  /** The operator disconnected a folder, here or in another window: agents in its chats stop. */
  'orrelin:workspace-disconnected': { id: string }
  /** Lists of tasks are to be read again. */
  'orrelin:tasks-changed': undefined
}

interface WorkspaceFileRequest {
  path: string
  name?: string
  rel?: string
  readOnly?: boolean
}

type WindowEventName = keyof WindowEventDetails

type DetailArgument<Name extends WindowEventName> = WindowEventDetails[Name] extends undefined
  ? []
  : [detail: WindowEventDetails[Name]]

export function sendWindowEvent<Name extends WindowEventName>(
  name: Name,
  ...[detail]: DetailArgument<Name>
): void {
  window.dispatchEvent(new CustomEvent(name, { detail }))
}

/** The detail is whatever the sender put there: check it as outside input. */
export function listenToWindowEvent<Name extends WindowEventName>(
  name: Name,
  listener: (detail: Partial<WindowEventDetails[Name]> | undefined | null) => void,
): () => void {
  const onEvent = (event: Event) => listener((event as CustomEvent).detail)
  window.addEventListener(name, onEvent)
  return () => window.removeEventListener(name, onEvent)
}

/** Listens while the component is mounted and `enabled`; always calls the latest listener. */
export function useWindowEvent<Name extends WindowEventName>(
  name: Name,
  listener: (detail: Partial<WindowEventDetails[Name]> | undefined | null) => void,
  enabled = true,
): void {
  const latest = useRef(listener)
  latest.current = listener
  useEffect(() => {
    if (enabled) return listenToWindowEvent(name, (detail) => latest.current(detail))
  }, [name, enabled])
}
