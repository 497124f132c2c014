/**
 * The form of messages between a page and its host. Everything travels as JSON, which knows no
 * `undefined`; where it stands alone (an argument, a result, a payload) it is kept by leaving the
 * value out. Inside records an absent key stays absent, inside lists `undefined` becomes null.
 */

import type { ZoomSign } from './page/zoom-keys.ts'

export const BINDING_NAME = '__hostSend'
/** The page's receiver is found by the host as a listener of this event, which nobody fires. */
export const RECEIVER_EVENT = 'host-receiver'

/** Frames that have a process of their own report clicks and key presses to the host through this. */
export const FRAME_BINDING_NAME = 'hostFramePressed'
export type FramePress = ['pointerdown', PointerEventInit] | ['keydown', KeyboardEventInit]

/** Channel, arguments, then the places of arguments that are `undefined`. */
export type ArgumentParts = [channel: string, args: unknown[], ...absent: number[]]

export type FromPage =
  | ['ready']
  | ['request', id: number, ...ArgumentParts]
  | ['message', ...ArgumentParts]
  | ['file', id: number]
  | ['zoom', sign: ZoomSign]

export type ToPage =
  | ['result', id: number, value?: unknown]
  | ['failure', id: number, message: string, kind?: string]
  | ['push', channel: string, payload?: unknown]

/** In characters. Attachments of 25 MB, the largest that the app sends, need three quarters of it. */
export const MAX_MESSAGE = 128 * 1024 * 1024

export const tooLarge = (size: number) =>
  `This is too large to pass between a window and the app (${Math.ceil(size / 1e6)} MB).`

/** Long texts travel from the page in pieces, each told apart by its first character. */
const PIECE_SIZE = 1024 * 1024
const MORE = '+'
const LAST = '.'

export function* cut(text: string): Generator<string> {
  if (text.length <= PIECE_SIZE) {
    yield text
    return
  }
  for (let start = 0; start < text.length; start += PIECE_SIZE) {
    const end = start + PIECE_SIZE
    yield (end < text.length ? MORE : LAST) + text.slice(start, end)
  }
}

/** Answers the whole text with its last piece. */
export function createJoiner(): (piece: string) => string | undefined {
  let pieces: string[] = []
  return (piece) => {
    if (piece[0] !== MORE && piece[0] !== LAST) return piece
    pieces.push(piece.slice(1))
    if (piece[0] === MORE) return undefined
    const text = pieces.join('')
    pieces = []
    return text
  }
}

export function packArguments(channel: string, args: unknown[]): ArgumentParts {
  const absent: number[] = []
  for (let index = 0; index < args.length; index += 1)
    if (args[index] === undefined) absent.push(index)
  return [channel, args, ...absent]
}

export function unpackArguments([channel, args, ...absent]: ArgumentParts): {
  channel: string
  args: unknown[]
} {
  if (typeof channel !== 'string' || !Array.isArray(args)) throw new Error('Malformed message.')
  for (const index of absent) if (index in args) args[index] = undefined
  return { channel, args }
}
