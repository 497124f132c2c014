import { readInPieces } from '../application/storage/regular-files.ts'
import { findSecret } from '../application/storage/secret-shapes.ts'

/** Characters searched again with the next piece: more than a secret has that is torn between both. */
const OVERLAP = 16 * 1024

/** The kind of a secret in a text file of any size. Files with a zero byte are no texts. */
export async function findSecretInFile(file: string): Promise<string | null> {
  let found: string | null = null
  let before = ''
  for await (const piece of readInPieces(file)) {
    if (piece.includes(0)) return null
    // Secrets are plain ASCII, so no character is torn where the pieces meet.
    const text = before + piece.toString('latin1')
    found ??= findSecret(text)
    before = text.slice(-OVERLAP)
  }
  return found
}
