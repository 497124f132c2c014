import { applyDifference, difference } from '../text-difference.ts'

/** The operator's `draft` of a file, and the file's `content` that it began from. */
export interface UnsavedEdit {
  draft: string
  content: string
  /** What a save was to write meanwhile. After a crash the file may hold this. */
  saving?: string | null
}

/** Keeps one text whole, and of the others, which are mostly the same, only the difference. */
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
