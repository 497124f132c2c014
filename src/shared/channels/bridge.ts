import type {
  OneWayChannel,
  OneWaySignature,
  PushChannel,
  PushPayload,
  RequestChannel,
  RequestSignature,
} from './index.ts'

/** A channel's member of `window.kelvoOS`: `chat:send` is `chatSend`, but `kelvo:getMind` `getMind`. */
type MemberName<Name extends string> = Name extends `kelvo:${infer Rest}`
  ? Rest
  : Name extends `${infer Space}:${infer Rest}`
    ? `${Space}${Capitalize<Rest>}`
    : never

type ListenerName<Name extends string> = Name extends 'chat:teamEvent'
  ? 'onTeamChatEvent'
  : Name extends 'chat:teamStatus'
    ? 'onTeamChatStatus'
    : Name extends `kelvo:${infer Rest}`
      ? `on${Capitalize<Rest>}`
      : Name extends `${infer Space}:${infer Rest}`
        ? `on${Capitalize<Space>}${Capitalize<Rest>}`
        : never

/** These two are counted by `onWorkspaceFilesChanged` and have no member of their own. */
type CountedChannel = 'kelvo:workspaceFilesSubscribe' | 'kelvo:workspaceFilesUnsubscribe'

/** The whole of what a page can ask of the main process, published as `window.kelvoOS`. */
export type KelvoOS = {
  readonly [C in RequestChannel as MemberName<C>]: (
    ...args: Parameters<RequestSignature<C>>
  ) => Promise<Awaited<ReturnType<RequestSignature<C>>>>
} & {
  readonly [C in Exclude<OneWayChannel, CountedChannel> as MemberName<C>]: (
    ...args: Parameters<OneWaySignature<C>>
  ) => void
} & {
  readonly [C in PushChannel as ListenerName<C>]: (
    handler: (payload: PushPayload<C>) => void,
  ) => () => void
} & {
  /** The path behind a dropped or pasted file; empty when no file stands behind it. */
  readonly droppedFilePath: (file: File) => Promise<string>
}

function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

function split(channel: string): [space: string, name: string] {
  const colon = channel.indexOf(':')
  return [channel.slice(0, colon), channel.slice(colon + 1)]
}

export function memberName(channel: string): string {
  const [space, name] = split(channel)
  return space === 'kelvo' ? name : space + capitalized(name)
}

export function listenerName(channel: string): string {
  if (channel === 'chat:teamEvent') return 'onTeamChatEvent'
  if (channel === 'chat:teamStatus') return 'onTeamChatStatus'
  const [space, name] = split(channel)
  return `on${space === 'kelvo' ? '' : capitalized(space)}${capitalized(name)}`
}
