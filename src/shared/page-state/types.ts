import type { TextDifference } from '../text-difference.ts'
import { parseJson } from '../values.ts'

/**
 * What is kept when a page starts. Texts are short: every window has them all. Items are long and read
 * one by one, when they are needed.
 */
export interface KeptPageState {
  texts: [key: string, text: string][]
  items: string[]
  /** Another main window is open. */
  hasCompany?: boolean
}

/** What was kept can't be read. It lies aside, in `file`. */
export interface DamagedRecord {
  /** Null when not even that can be read. */
  key: string | null
  file: string
}

/** A new text, told by its difference from the text that was sent as `after`; null for none. */
export interface PageStateChange extends TextDifference {
  id: string
  after: string | null
}

export type PageStateAnswer =
  | { ok: true }
  | { ok: false; error: { kind: 'unknown-base' | 'refused' | 'not-written'; message: string } }

/** Null when it was removed. */
export interface SharedText {
  key: string
  text: string | null
}

/**
 * Before a file's path. Such edits outlive their tab when the operator didn't close it: a reload, a
 * quit or a crash.
 */
export const UNSAVED_EDITS = 'orrelin-os.unsaved-edit.v1:'
const CONVERSATIONS = 'orrelin.chat.v1.'

const SKILL_NOTES = 'orrelin.agents.skillNotes.v1:'

const ITEMS = [UNSAVED_EDITS, 'orrelin-os.mail.drafts.v1:', SKILL_NOTES, CONVERSATIONS] as const

/** Kept as the operator typed it, which may begin like a record. */
const TYPED = [SKILL_NOTES, 'orrelin.chat.draft.v1.', 'orrelin-os.note-draft.v1']

export type ItemKey = `${(typeof ITEMS)[number]}${string}`

export function isItemKey(key: string): key is ItemKey {
  return ITEMS.some((start) => key.startsWith(start))
}

/** All windows change them together, as they do short texts. Other items belong to who writes them. */
export const isConversation = (key: string) => key.startsWith(CONVERSATIONS)

export const isUnsavedEdit = (key: string) => key.startsWith(UNSAVED_EDITS)

/** Whether a page's record was cut off or half overwritten. */
export function isDamagedText(key: string, text: string): boolean {
  if (TYPED.some((start) => key.startsWith(start))) return false
  return /^[{[]/.test(text) && parseJson(text) === null
}
