import type { TextDifference } from '../text-difference.ts'

/**
 * What is kept when a page starts. Texts are short: every window has them all. Items are long and read
 * one by one, when they are needed.
 */
export interface KeptPageState {
  texts: [key: string, text: string][]
  items: string[]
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

const ITEMS = [
  UNSAVED_EDITS,
  'orrelin-os.mail.drafts.v1:',
  'orrelin.agents.skillNotes.v1:',
  CONVERSATIONS,
] as const

export type ItemKey = `${(typeof ITEMS)[number]}${string}`

export function isItemKey(key: string): key is ItemKey {
  return ITEMS.some((start) => key.startsWith(start))
}

/** All windows change them together, as they do short texts. Other items belong to who writes them. */
export const isConversation = (key: string) => key.startsWith(CONVERSATIONS)

export const isUnsavedEdit = (key: string) => key.startsWith(UNSAVED_EDITS)
