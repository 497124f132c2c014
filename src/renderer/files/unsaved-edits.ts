import { useEffect, useRef, useSyncExternalStore } from 'react'
import { UNSAVED_EDIT_PREFIX as KEY } from '../../shared/page-state/types.ts'
import { formatEdit, parseEdit, type UnsavedEdit } from '../../shared/page-state/unsaved-edit.ts'
import { pageState } from '../page-state.ts'

export function hasUnsavedEdit(path: string): boolean {
  return pageState.has(KEY + path)
}

/** The files with unsaved edits, also those that are open in other windows. */
export function unsavedPaths(): string[] {
  return pageState.keys().flatMap((key) => (key.startsWith(KEY) ? key.slice(KEY.length) : []))
}

export async function readUnsavedEdit(path: string): Promise<UnsavedEdit | null> {
  const text = await pageState.load(`${KEY}${path}`)
  return text === null ? null : parseEdit(text)
}

export const forgetEdit = (path: string) => pageState.remove(`${KEY}${path}`)

/** Before a save: should the app die meanwhile, no word is lost that was typed until then. */
export const keepEditNow = (path: string) => pageState.flush(`${KEY}${path}`)

/** Stores a file's unsaved edit for as long as there is one. */
export function useKeptEdit(path: string, edit: UnsavedEdit | null) {
  const key = `${KEY}${path}` as const
  /** The key that the latest edit is stored under. */
  const keptAt = useRef<string | null>(null)
  useEffect(() => {
    const before = keptAt.current
    keptAt.current = edit && key
    if (edit) pageState.write(key, () => formatEdit(edit))
    if (before === null || before === keptAt.current) return
    if (!edit) pageState.remove(before)
    // The file was moved. Until the edit is on disk under its new path, it has to stay under the old.
    else {
      void pageState.save(key).then((isKept) => {
        if (isKept && keptAt.current !== before) pageState.remove(before)
      })
    }
  }, [edit, key])
  return {
    /** Why the edit couldn't be stored, so that a crash would lose it. Else null. */
    failure: useSyncExternalStore(pageState.subscribe, () => pageState.failure(key)),
    forget: () => forgetEdit(path),
  }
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
