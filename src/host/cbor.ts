/**
 * CBOR as Chromium speaks it: each record and each list has no length of its own but stands in an
 * envelope that has one, and so has each message as a whole.
 */

/** A tag for encoded data, then a text of bytes whose length takes four of them. */
const ENVELOPE = [0xd8, 0x18, 0x5a]
export const ENVELOPE_SIZE = ENVELOPE.length + 4

const NATURAL = 0
const NEGATIVE = 1
const BYTES = 2
const TEXT = 3
const LIST = Buffer.of(0x9f)
const RECORD = Buffer.of(0xbf)
const END = Buffer.of(0xff)
const FALSE = Buffer.of(0xf4)
const TRUE = Buffer.of(0xf5)
const NULL = Buffer.of(0xf6)
const DOUBLE = 0xfb
/** The tag before bytes that JSON would hold as base64. */
const BINARY = Buffer.of(0xd6)

/** How long the message is that begins here, with its envelope. */
export const messageSize = (start: Buffer): number =>
  ENVELOPE_SIZE + start.readUInt32BE(ENVELOPE.length)

/** Leaves out what is `undefined`, like JSON. */
export function writeMessage(message: object): Buffer {
  const parts: Buffer[] = []
  write(message, parts)
  return Buffer.concat(parts)
}

function write(value: unknown, parts: Buffer[]): void {
  if (typeof value === 'string') {
    const text = Buffer.from(value)
    parts.push(head(TEXT, text.length), text)
  } else if (typeof value === 'number') {
    parts.push(writeNumber(value))
  } else if (typeof value === 'boolean') {
    parts.push(value ? TRUE : FALSE)
  } else if (value instanceof Uint8Array) {
    parts.push(
      BINARY,
      head(BYTES, value.length),
      Buffer.from(value.buffer, value.byteOffset, value.length),
    )
  } else if (Array.isArray(value)) {
    writeEnvelope(parts, LIST, () => {
      for (const item of value) write(item, parts)
    })
  } else if (value) {
    writeEnvelope(parts, RECORD, () => {
      for (const [key, item] of Object.entries(value)) {
        if (item === undefined) continue
        write(key, parts)
        write(item, parts)
      }
    })
  } else {
    parts.push(NULL)
  }
}

function writeEnvelope(parts: Buffer[], start: Buffer, writeContent: () => void): void {
  const envelope = Buffer.from([...ENVELOPE, 0, 0, 0, 0])
  const first = parts.push(envelope)
  parts.push(start)
  writeContent()
  parts.push(END)
  let size = 0
  for (let index = first; index < parts.length; index += 1) size += parts[index]!.length
  envelope.writeUInt32BE(size, ENVELOPE.length)
}

function writeNumber(value: number): Buffer {
  if (value === (value | 0)) return value < 0 ? head(NEGATIVE, ~value) : head(NATURAL, value)
  const double = Buffer.alloc(9, DOUBLE)
  double.writeDoubleBE(value, 1)
  return double
}

/** The kind of a value in its first three bits, then its size, or itself where it is a number. */
function head(kind: number, size: number): Buffer {
  if (size < 24) return Buffer.of((kind << 5) | size)
  const long = Buffer.alloc(5, (kind << 5) | 26)
  long.writeUInt32BE(size, 1)
  return long
}

export function readMessage(bytes: Buffer): unknown {
  let position = 0

  function read(): unknown {
    if (position >= bytes.length) throw new Error('A message from Chromium ends too early.')
    const first = bytes[position++]!
    switch (first) {
      case ENVELOPE[0]:
        position += ENVELOPE_SIZE - 1
        return read()
      case RECORD[0]: {
        const record: Record<string, unknown> = {}
        while (bytes[position] !== END[0]) record[read() as string] = read()
        position += 1
        return record
      }
      case LIST[0]: {
        const list: unknown[] = []
        while (bytes[position] !== END[0]) list.push(read())
        position += 1
        return list
      }
      case FALSE[0]:
        return false
      case TRUE[0]:
        return true
      case NULL[0]:
        return null
      case DOUBLE:
        position += 8
        return bytes.readDoubleBE(position - 8)
      case BINARY[0]:
        return take(readSize(bytes[position++]!)).toString('base64')
    }
    const size = readSize(first)
    switch (first >> 5) {
      case NATURAL:
        return size
      case NEGATIVE:
        return -1 - size
      case BYTES:
        // Chromium sends texts with characters beyond ASCII as UTF-16.
        return take(size).toString('utf16le')
      case TEXT:
        return take(size).toString()
    }
    throw new Error(`Chromium sent a value of an unknown kind (${first}).`)
  }

  /** Reads a size, written in one, two, four or eight bytes or in the rest of the first one. */
  function readSize(first: number): number {
    const length = first & 31
    if (length < 24) return length
    const size = 1 << (length - 24)
    position += size
    return size === 8
      ? Number(bytes.readBigUInt64BE(position - 8))
      : bytes.readUIntBE(position - size, size)
  }

  function take(size: number): Buffer {
    position += size
    return bytes.subarray(position - size, position)
  }

  return read()
}
