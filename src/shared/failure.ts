/** The kinds of failure that callers tell apart. The message is for the operator. */
type FailureKind = 'gone' | 'late' | 'outside'

/** An error whose kind reaches the page together with its message. */
export class Failure extends Error {
  constructor(
    readonly kind: FailureKind,
    message: string,
  ) {
    super(message)
  }
}

/** A file or folder that was moved or deleted. */
export const pathIsGone = () => new Failure('gone', 'Path does not exist')

/** Names the missing folder, since the operator may bring it back. */
export const folderIsGone = (folder: string) =>
  new Failure('gone', `The folder ${folder} isn't there now`)

/** Whether a worker didn't answer in time: it hangs, or has too much to do. */
export const isLate = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'late'

export const isGone = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'gone'

/** Whether a path was refused, since neither the Core nor a connected folder holds it. */
export const isOutside = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'outside'
