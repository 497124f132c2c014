import { mergeTexts } from '../../../shared/text-difference.ts'
import { record, text } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

const KEY = 'orrelin.tasks.kept-notes.v1'
const MOST_KEPT = 50

const storedNotes = createStoredRecord(KEY, record)

/**
 * Typed notes of a task that no store has taken yet: they outlive their field, an outage and a crash.
 * Null when there are none.
 */
export function readKeptNotes(taskId: string, stored: string): string | null {
  const kept = record(storedNotes.get()[taskId])
  if (typeof kept.text !== 'string' || kept.text === stored) return null
  return mergeTexts(text(kept.base), stored, kept.text)
}

/** `base` are the stored notes that the text was made from. */
export function keepNotes(taskId: string, typed: string, base: string): void {
  storedNotes.change(({ [taskId]: _before, ...others }) => {
    const kept = [...Object.entries(others), [taskId, { text: typed, base }]].slice(-MOST_KEPT)
    return Object.fromEntries(kept)
  })
}

/** Call it as a save begins: the answer forgets the notes kept by then, but none typed since. */
export function forgetOnceSaved(taskId: string): () => void {
  const saved = record(storedNotes.get()[taskId]).text
  return () =>
    storedNotes.change((notes) => {
      const { [taskId]: kept, ...others } = notes
      return record(kept).text === saved ? others : notes
    })
}

export const forgetNotes = (taskId: string) => forgetOnceSaved(taskId)()
