import { useEffect, useRef, useSyncExternalStore } from 'react'
import { readStored, removeStored, writeStored } from '../widgets/page-storage.ts'
import type { UnsavedEdit } from './file-session.ts'

/**
 * Edits nobody saved outlive their tab when the operator didn't close it: a reload, a quit or a
 * crash. Page storage has room for a few files of the largest size that opens here.
 */
const KEY = 'orrelin-os.unsaved-edit.v1:'
const SAVE_DELAY_MS = 1000

export function readUnsavedEdit(path: string): UnsavedEdit | null {
  try {
    const { draft, content } = JSON.parse(readStored(KEY + path) ?? 'null') ?? {}
    return typeof draft === 'string' && typeof content === 'string' ? { draft, content } : null
  } catch {
    return null
  }
}

function forgetUnsavedEdit(path: string): void {
  removeStored(KEY + path)
}

/** Stores the edit shortly after the last key, and at once when the page or the tab goes. */
export function useStoredEdit(path: string, edit: UnsavedEdit | null): { forget: () => void } {
  const latest = useRef(edit)
  latest.current = edit
  const stored = useRef<UnsavedEdit | null>(null)
  const actions = useRef({
    store() {
      const current = latest.current
      if (!current || current === stored.current) return
      stored.current = current
      writeStored(KEY + path, JSON.stringify(current))
    },
    forget() {
      latest.current = null
      forgetUnsavedEdit(path)
    },
  }).current

  const hadEdit = useRef(false)
  useEffect(() => {
    if (!edit) {
      if (hadEdit.current) forgetUnsavedEdit(path)
      hadEdit.current = false
      return
    }
    hadEdit.current = true
    const timer = setTimeout(actions.store, SAVE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [edit, path, actions])
  useEffect(() => {
    window.addEventListener('pagehide', actions.store)
    return () => {
      window.removeEventListener('pagehide', actions.store)
      actions.store()
    }
  }, [actions])
  return actions
}

const unsavedPanels = new Set<string>()
const listeners = new Set<() => void>()

/** Tells the tab of a panel whether it holds unsaved edits. */
export function markUnsaved(panelId: string, isUnsaved: boolean): void {
  if (unsavedPanels.has(panelId) === isUnsaved) return
  if (isUnsaved) unsavedPanels.add(panelId)
  else unsavedPanels.delete(panelId)
  for (const listener of listeners) listener()
}

export function useIsUnsaved(panelId: string): boolean {
  return useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => unsavedPanels.has(panelId),
  )
}
