import {
  closeSync,
  constants,
  fsyncSync,
  ftruncateSync,
  openSync,
  readFileSync,
  writeSync,
} from 'node:fs'
import { errorMessage } from '../../../shared/values.ts'

/** Replaces the whole content of an open file, from its beginning on. */
export function writeWhole(descriptor: number, content: string | Uint8Array): void {
  const bytes = typeof content === 'string' ? Buffer.from(content) : content
  for (let written = 0; written < bytes.length; ) {
    written += writeSync(descriptor, bytes, written, bytes.length - written, written)
  }
  ftruncateSync(descriptor, bytes.length)
  fsyncSync(descriptor)
}

/** A write failed half-way, and the former content couldn't be put back either. */
export class HalfWritten extends Error {}

/**
 * Writes into the file itself, and through no link. A write that fails half-way, as on a full disk,
 * puts the former content back; a power cut in the middle may leave a mixture.
 */
export function overwriteFile(file: string, content: string | Uint8Array): void {
  const descriptor = openSync(file, constants.O_RDWR | (constants.O_NOFOLLOW ?? 0))
  try {
    const former = readFileSync(descriptor)
    try {
      writeWhole(descriptor, content)
    } catch (error) {
      try {
        // The former content still has its room on the disk.
        writeWhole(descriptor, former)
      } catch {
        throw new HalfWritten(errorMessage(error))
      }
      throw error
    }
  } finally {
    closeSync(descriptor)
  }
}
