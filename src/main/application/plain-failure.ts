import { errorMessage } from '../../shared/values.ts'

const REASONS: Partial<Record<string, string>> = {
  ENOENT: 'is missing',
  EISDIR: 'is a folder, not a file',
  EACCES: 'is protected; check its permissions',
  EPERM: 'is protected; check its permissions',
  EROFS: 'is on a disk that can only be read',
  ENOSPC: 'finds no room: the disk is full',
  EDQUOT: 'finds no room: the disk is full',
}

/** Does something with a file that the operator knows as `name`. A failure tells them what is wrong. */
export function withPlainFailure<T>(name: string, work: () => T): T {
  try {
    return work()
  } catch (error) {
    const reason = REASONS[String((error as NodeJS.ErrnoException).code)]
    throw new Error(reason ? `${name} ${reason}` : errorMessage(error), { cause: error })
  }
}
