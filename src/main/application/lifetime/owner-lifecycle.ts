/**
 * A page object survives its own reload, so "is it destroyed?" can't tell whether work started for
 * it still has an owner. Generations can: a handler takes a ticket before it waits and asks again
 * before and after it spawns.
 */

interface Owner {
  readonly isDestroyed?: boolean
}

export interface OwnerTicket<T extends Owner = Owner> {
  owner: T | null
  generation: number
}

export interface OwnerLifecycleGuard {
  capture<T extends Owner>(owner: T | null | undefined): OwnerTicket<T>
  /** Called when a page closes, crashes or reloads, before its work is stopped. */
  invalidate(owner: Owner | null | undefined): void
  isCurrent(ticket: OwnerTicket): boolean
}

export function createOwnerLifecycleGuard(): OwnerLifecycleGuard {
  const generations = new WeakMap<Owner, number>()
  const generationOf = (owner: Owner) => generations.get(owner) ?? 0
  return {
    capture: (owner) =>
      owner ? { owner, generation: generationOf(owner) } : { owner: null, generation: -1 },
    invalidate(owner) {
      if (owner) generations.set(owner, generationOf(owner) + 1)
    },
    isCurrent: ({ owner, generation }) =>
      owner !== null && !owner.isDestroyed && generationOf(owner) === generation,
  }
}
