import { createHash, type Hash } from 'node:crypto'
import { constants, readSync } from 'node:fs'
import { join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import { readFolder } from '../application/storage/files.ts'
import { withRegularFile } from '../application/storage/regular-files.ts'

/**
 * The digest that the Core's own scripts write into their registry: every file counts, hidden and
 * large ones too, in the order of their code units. Null when one of them can't be read.
 */
export function governanceShaOfDir(folder: string): string | null {
  const hash = createHash('sha256')
  try {
    for (const path of governanceWalkFiles(folder).sort(compareText)) {
      hash.update(path).update('\0')
      hashFile(hash, join(folder, path))
      hash.update('\0')
    }
    return hash.digest('hex')
  } catch {
    return null
  }
}

/** Relative to the folder. Links are left out. */
function governanceWalkFiles(folder: string): string[] {
  return readFolder(folder).flatMap((entry) => {
    if (entry.isFile()) return [entry.name]
    if (!entry.isDirectory()) return []
    return governanceWalkFiles(join(folder, entry.name)).map((path) => `${entry.name}/${path}`)
  })
}

const piece = Buffer.allocUnsafe(1024 * 1024)

/** Piece by piece: a skill may bring a film along. */
function hashFile(hash: Hash, file: string): void {
  withRegularFile(file, constants.O_RDONLY, (descriptor, size) => {
    for (let position = 0; position < size; ) {
      const length = readSync(descriptor, piece, 0, piece.length, position)
      if (length === 0) break
      hash.update(piece.subarray(0, length))
      position += length
    }
  })
}
