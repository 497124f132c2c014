import { inPlainWords } from '../../../shared/plain-words.ts'
import { errorMessage } from '../../../shared/values.ts'

/** Does something with a file that the operator knows as `name`. A failure tells them what is wrong. */
export function withPlainFailure<T>(name: string, work: () => T): T {
  try {
    return work()
  } catch (error) {
    throw new Error(inPlainWords(name, errorMessage(error)), { cause: error })
  }
}
