/**
 * Tells which answers about the mailbox are still current. The screen shows a change before the mailbox
 * has it: an answer that was asked for earlier would undo the change on screen.
 */
export function createLocalChanges(onSettled: () => void) {
  let epoch = 0
  let underWay = 0
  return {
    /** To be noted with each question: `isCurrent` judges the answer by it. */
    now: () => epoch,
    isSettled: () => underWay === 0,
    isCurrent: (askedAt: number) => askedAt === epoch && underWay === 0,
    note(): void {
      epoch += 1
    },
    async follow<Result>(request: Promise<Result>): Promise<Result> {
      underWay += 1
      epoch += 1
      try {
        return await request
      } finally {
        underWay -= 1
        epoch += 1
        if (underWay === 0) onSettled()
      }
    },
  }
}

export type LocalChanges = ReturnType<typeof createLocalChanges>
