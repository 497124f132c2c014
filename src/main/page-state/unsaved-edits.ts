import { randomUUID } from 'node:crypto'
import type { Page } from '../../host/api.ts'
import type { ItemMoved } from '../../shared/files/types.ts'
import { isUnsavedEdit, UNSAVED_EDIT_PREFIX } from '../../shared/page-state/types.ts'
import { isInside } from '../workspaces/path-boundary.ts'
import type { createKeptTexts } from './kept-texts.ts'

type KeptTexts = ReturnType<typeof createKeptTexts>

/** Ends the path in the key of a file's further edits. No path can hold it. */
const FURTHER = '\0'

/** The key by which pages know a text: all unsaved edits of a file have the same one for them. */
export const pageKey = (key: string) => key.split(FURTHER, 1)[0]!

const pathOf = (key: string) => pageKey(key).slice(UNSAVED_EDIT_PREFIX.length)

/** The keys of all texts that pages know by this one. Those of a former run are sorted by age. */
export async function keysFor(texts: KeptTexts, key: string): Promise<string[]> {
  return (await texts.list()).items.filter((one) => pageKey(one) === key)
}

/**
 * What pages keep of files that were edited and not saved. A page replaces only an edit that it has seen:
 * windows with different words for one file have an edit each. The next page that opens the file gets
 * the newest, and the others come back once that is saved or dropped, or in another window.
 */
export function createUnsavedEdits(texts: KeptTexts) {
  /** The pages that have the latest text of an edit: its writer, and who has read it since. */
  const seenBy = new Map<string, Set<Page>>()

  async function editsIn(folder: string): Promise<string[]> {
    const { items } = await texts.list()
    return items.filter((key) => isUnsavedEdit(key) && isInside(pathOf(key), folder))
  }

  const isShown = (key: string) => [...(seenBy.get(key) ?? [])].some((page) => !page.isDestroyed)

  return {
    /** Where a page reads a text. Of a file's edits: its own, else one that no window shows. */
    async keyToRead(page: Page, key: string): Promise<string> {
      if (!isUnsavedEdit(key)) return key
      const edits = await keysFor(texts, key)
      const own = edits.find((edit) => seenBy.get(edit)?.has(page))
      const found = own ?? edits.findLast((edit) => !isShown(edit)) ?? edits.at(-1) ?? key
      seenBy.set(found, new Set(seenBy.get(found)).add(page))
      return found
    },

    /** Where a page writes or removes a text. An edit that it hasn't seen stays. */
    async keyToChange(page: Page, key: string): Promise<string> {
      if (!isUnsavedEdit(key)) return key
      const edits = await keysFor(texts, key)
      const own = [...edits, ...seenBy.keys()].find(
        (edit) => pageKey(edit) === key && seenBy.get(edit)?.has(page),
      )
      const isTaken = edits.includes(key) || seenBy.has(key)
      const found = own ?? (isTaken ? `${key}${FURTHER}${randomUUID()}` : key)
      seenBy.set(found, new Set([page]))
      return found
    },

    /** The paths of all unsaved edits in a folder. A file counts as inside itself. */
    pathsIn: async (folder: string) => (await editsIn(folder)).map(pathOf),

    /** Moves edits with their files. Open editors do so too, but an edit may outlive its window. */
    async followMove({ from, to }: ItemMoved): Promise<void> {
      const follow = async (former: string) => {
        const key = `${UNSAVED_EDIT_PREFIX}${to}${former.slice(UNSAVED_EDIT_PREFIX.length + from.length)}`
        const insert = await texts.read(former)
        if (insert === null || (await texts.read(key)) !== null) return
        const whole = { id: randomUUID(), after: null, from: 0, to: 0, insert }
        seenBy.set(key, new Set(seenBy.get(former)))
        const { ok } = await texts.change(key, whole)
        if (ok) await texts.change(former, null)
      }
      // All at once: an open editor that is faster would keep its words twice.
      await Promise.all((await editsIn(from)).map(follow))
    },
  }
}
