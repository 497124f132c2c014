import { closeSync, constants, fstatSync, openSync, readSync } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { basename } from 'node:path'

/** Settings, feeds and documents are far smaller. What isn't would hold this process up. */
const READ_LIMIT = 16 * 1024 * 1024

/** Files of `/proc` give wrong values when they are read in small pieces. */
const PIECE = 4096

/** Opened without it, a named pipe waits for its other end, and this process with it. */
const NON_BLOCKING = constants.O_NONBLOCK ?? 0

interface FileState {
  size: number
  isFile(): boolean
}

function requireRegular(file: string, status: FileState, limit: number): void {
  if (!status.isFile()) throw new Error(`${basename(file)} is no regular file`)
  requireWithin(file, status.size, limit)
}

function requireWithin(file: string, size: number, limit: number): void {
  if (size <= limit) return
  const megabytes = Math.round(size / 1024 / 1024)
  throw new Error(`${basename(file)} is too large to be read (${megabytes} MB)`)
}

/**
 * Connected folders hold whatever anybody put there, so every file in them is opened through here.
 * Fails for pipes, devices and folders. `use` is given the descriptor and the size.
 */
export function withRegularFile<T>(
  file: string,
  flags: number,
  use: (descriptor: number, size: number) => T,
  limit = Number.POSITIVE_INFINITY,
): T {
  const descriptor = openSync(file, flags | NON_BLOCKING)
  try {
    const status = fstatSync(descriptor)
    requireRegular(file, status, limit)
    return use(descriptor, status.size)
  } finally {
    closeSync(descriptor)
  }
}

/**
 * Takes what a file gives, and fails beyond the limit. The size that it claims is only a first guess:
 * those of `/proc` claim none, and some of them never end.
 */
function createContent(file: string, size: number, limit: number) {
  let bytes = Buffer.allocUnsafe(size + PIECE)
  let length = 0
  return {
    /** Where the next bytes go. */
    room: () => bytes.subarray(length),
    add(count: number): void {
      length += count
      requireWithin(file, length, limit)
      if (length === bytes.length) bytes = Buffer.concat([bytes], length * 2)
    },
    whole: () => bytes.subarray(0, length),
  }
}

export function readRegularFileSync(file: string, limit = READ_LIMIT): Buffer {
  const read = (descriptor: number, size: number) => {
    const content = createContent(file, size, limit)
    let count: number
    do {
      count = readSync(descriptor, content.room())
      content.add(count)
    } while (count > 0)
    return content.whole()
  }
  return withRegularFile(file, constants.O_RDONLY, read, limit)
}

/** `judge` gets the open file before it is read, and throws when it must not be. */
export async function readRegularFile(
  file: string,
  limit = READ_LIMIT,
  judge?: (descriptor: number) => void,
): Promise<Buffer> {
  const handle = await openRegularFile(file, limit)
  try {
    judge?.(handle.fd)
    const content = createContent(file, (await handle.stat()).size, limit)
    let count: number
    do {
      count = (await handle.read(content.room())).bytesRead
      content.add(count)
    } while (count > 0)
    return content.whole()
  } finally {
    await handle.close()
  }
}

/** Reads a file of any size, piece by piece. */
export async function* readInPieces(file: string): AsyncGenerator<Buffer> {
  const handle = await openRegularFile(file, Number.POSITIVE_INFINITY)
  yield* handle.createReadStream() as AsyncIterable<Buffer>
}

async function openRegularFile(file: string, limit: number): Promise<FileHandle> {
  const handle = await open(file, constants.O_RDONLY | NON_BLOCKING)
  try {
    requireRegular(file, await handle.stat(), limit)
    return handle
  } catch (error) {
    await handle.close()
    throw error
  }
}
