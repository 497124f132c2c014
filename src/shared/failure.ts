/** What callers tell apart about failures. The text is for the operator. */
type FailureKind = 'gone' | 'late' | 'outside'

/** Its kind reaches the page together with its message. */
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

/** The operator can do something about that, so the message says where. */
export const folderIsGone = (folder: string) =>
  new Failure('gone', `The folder ${folder} isn't there now`)

/** Whoever was asked hangs, or has too much to do. */
export const isLate = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'late'

export const isGone = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'gone'

/** Neither the Core nor a connected folder holds it. */
export const isOutside = (error: unknown) => (error as Partial<Failure> | null)?.kind === 'outside'
