import { isGone, isOutside } from '../../shared/failure.ts'
import type { TextFileRead } from '../../shared/files/types.ts'
import { inPlainWords } from '../../shared/plain-words.ts'
import { errorMessage } from '../../shared/values.ts'
import { lastPathSegments } from '../widgets/paths.ts'
import type { SessionChange } from './file-session.ts'

/** Stands for a file that can't be read any more, so that the edits made to it can be seen. */
export function lostFile(path: string, content: string): TextFileRead {
  const name = lastPathSegments(path)
  const size = new Blob([content]).size
  return { ok: true, path, rel: path, name, content, updatedMs: 0, size, isUtf8: true }
}

export function plainFailure(error: unknown, path: string): SessionChange {
  return { kind: 'failed', message: inPlainWords(lastPathSegments(path), errorMessage(error)) }
}

/** What a failure means for the text that is open. */
export function failureOf(error: unknown, path: string): SessionChange {
  if (isOutside(error)) {
    const message =
      'The folder of this file isn’t connected. Connect it again to save your changes, or copy your text to keep it.'
    return { kind: 'away', message }
  }
  if (!isGone(error)) return plainFailure(error, path)
  const message =
    'This file is no longer on disk. Copy your text to keep it, or put the file back to save it there.'
  return { kind: 'away', message }
}
