import { applyDifference, difference } from '../text-difference.ts'

/** What the operator made of a file, and what that held. */
export interface UnsavedEdit {
  draft: string
  content: string
  /** What a save was to write meanwhile. After a crash the file may hold this. */
  saving?: string | null
}

/** Of texts that are mostly the same, one is enough. */
export function formatEdit({ content, draft, saving }: UnsavedEdit): string {
  const saved = saving == null ? undefined : difference(content, saving)
  return JSON.stringify({ content, change: difference(content, draft), saved })
}

export function parseEdit(text: string): UnsavedEdit | null {
  try {
    const { content, change, draft = applyDifference(content, change), saved } = JSON.parse(text)
    if (typeof draft !== 'string' || typeof content !== 'string') return null
    return { draft, content, saving: saved && applyDifference(content, saved) }
  } catch {
    return null
  }
}
