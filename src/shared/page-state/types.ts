import type { TextDifference } from '../text-difference.ts'
import { parseJson } from '../values.ts'

/**
 * The kept state that a page gets at its start. Texts are short: every window has them all. Items are
 * long, so only their keys come: each is read when it is needed.
 */
export interface KeptPageState {
  texts: [key: string, text: string][]
  items: string[]
  /** Another main window is open. */
  hasCompany?: boolean
}

/** A kept text that can't be read, and was set aside as `file`. */
export interface DamagedRecord {
  /** Null when not even the key can be read. */
  key: string | null
  file: string
}

/** A new text, as its difference from the one that the change `after` made; null for an empty one. */
export interface PageStateChange extends TextDifference {
  id: string
  after: string | null
}

export type PageStateAnswer =
  | { ok: true }
  | { ok: false; error: { kind: 'unknown-base' | 'refused' | 'not-written'; message: string } }

/**
 * A text that all windows share, or what a window has saved of its unsaved edit of a file. Null when that
 * was removed.
 */
export interface SharedText {
  key: string
  text: string | null
}

/**
 * Begins the key of an unsaved edit, before its file's path. The edit outlives its tab unless the
 * operator closes that: a reload, a quit or a crash keeps it.
 */
export const UNSAVED_EDIT_PREFIX = 'orrelin-os.unsaved-edit.v1:'
const CONVERSATION_PREFIX = 'orrelin.chat.v1.'

const SKILL_NOTES = 'orrelin.agents.skillNotes.v1:'

const ITEM_KEY_PREFIXES = [
  UNSAVED_EDIT_PREFIX,
  'orrelin-os.mail.drafts.v1:',
  SKILL_NOTES,
  CONVERSATION_PREFIX,
] as const

/** Keys of text kept as the operator typed it. It may begin like JSON, and isn't damaged then. */
const TYPED_KEY_PREFIXES = [SKILL_NOTES, 'orrelin.chat.draft.v1.', 'orrelin-os.note-draft.v1']

export type ItemKey = `${(typeof ITEM_KEY_PREFIXES)[number]}${string}`

export function isItemKey(key: string): key is ItemKey {
  return ITEM_KEY_PREFIXES.some((start) => key.startsWith(start))
}

/** Conversations are shared by all windows, like short texts. Other items belong to who writes them. */
export const isConversation = (key: string) => key.startsWith(CONVERSATION_PREFIX)

export const isUnsavedEdit = (key: string) => key.startsWith(UNSAVED_EDIT_PREFIX)

/** Whether a kept text was cut off or half overwritten: it begins like JSON, and is none. */
export function isDamagedText(key: string, text: string): boolean {
  if (TYPED_KEY_PREFIXES.some((start) => key.startsWith(start))) return false
  return /^[{[]/.test(text) && parseJson(text) === null
}
