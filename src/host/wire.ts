/**
 * The form of messages between a page and its host. Everything travels as JSON, which knows no
 * `undefined`; where it stands alone (an argument, a result, a payload) it is kept by leaving the
 * value out. Inside records an absent key stays absent, inside lists `undefined` becomes null.
 */

export const bindingName = '__hostSend'
/** The page's receiver is found by the host as a listener of this event, which nobody fires. */
export const receiverEvent = 'host-receiver'

/** Channel, arguments, then the places of arguments that are `undefined`. */
export type ArgumentParts = [channel: string, args: unknown[], ...absent: number[]]

export type FromPage =
  | ['ready']
  | ['request', id: number, ...ArgumentParts]
  | ['message', ...ArgumentParts]
  | ['file', id: number]

export type ToPage =
  | ['result', id: number, value?: unknown]
  | ['failure', id: number, message: string]
  | ['push', channel: string, payload?: unknown]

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
