import { hyphenate } from '../hyphenate.ts'

const MAX_LENGTH = 64

/** Ids are file names too. */
export const ID_RE = /^[a-z0-9][a-z0-9-]{0,63}$/

/** The id that a name gives; empty for a name without a letter or digit. */
export function slugifyAutomationId(name: string): string {
  return cutId(hyphenate(name), MAX_LENGTH)
}

/** The id, with a number behind it if it is taken, and cut so that it stays a valid length. */
export function freeId(id: string, taken: ReadonlySet<string>): string {
  let free = id
  for (let number = 2; taken.has(free); number += 1) {
    const suffix = `-${number}`
    free = cutId(id, MAX_LENGTH - suffix.length) + suffix
  }
  return free
}

function cutId(id: string, length: number): string {
  return id.slice(0, length).replace(/-$/, '')
}
