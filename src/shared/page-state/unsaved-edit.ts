import { applyDifference, difference } from '../text-difference.ts'

/** What the operator made of a file, and what that held. */
export interface UnsavedEdit {
  draft: string
  content: string
}

/** Of two texts that are mostly the same, one is enough. */
export function formatEdit({ content, draft }: UnsavedEdit): string {
  return JSON.stringify({ content, change: difference(content, draft) })
}

export function parseEdit(text: string): UnsavedEdit | null {
  try {
    const { content, change, draft = applyDifference(content, change) } = JSON.parse(text)
    return typeof draft === 'string' && typeof content === 'string' ? { draft, content } : null
  } catch {
    return null
  }
}
