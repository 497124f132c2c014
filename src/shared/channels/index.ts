import { agentWorkChannels } from './agent-work.ts'
import { agentChannels } from './agents.ts'
import { applicationChannels } from './application.ts'
import { automationChannels } from './automations.ts'
import { boardroomChannels } from './boardroom.ts'
import { constellationChannels } from './constellation.ts'
import { conversationChannels } from './conversations.ts'
import type { OneWay, Push, Request } from './define.ts'
import { fileChannels } from './files.ts'
import { gridChannels } from './grid.ts'
import { mailChannels } from './mail.ts'
import { notificationChannels } from './notifications.ts'
import { onboardingChannels } from './onboarding.ts'
import { operationChannels } from './operations.ts'
import { pageStateChannels } from './page-state.ts'
import { runnerChannels } from './runner.ts'
import { securityChannels } from './security.ts'
import { skillChannels } from './skills.ts'
import { taskChannels } from './tasks.ts'
import { teamChannels } from './team.ts'
import { terminalChannels } from './terminals.ts'
import { updateChannels } from './updates.ts'
import { workspaceChannels } from './workspaces.ts'

/** Every way a page and the main process can reach each other. */
export const channels = {
  ...applicationChannels,
  ...updateChannels,
  ...onboardingChannels,
  ...pageStateChannels,
  ...workspaceChannels,
  ...fileChannels,
  ...operationChannels,
  ...constellationChannels,
  ...terminalChannels,
  ...gridChannels,
  ...agentChannels,
  ...skillChannels,
  ...agentWorkChannels,
  ...conversationChannels,
  ...boardroomChannels,
  ...automationChannels,
  ...runnerChannels,
  ...taskChannels,
  ...teamChannels,
  ...mailChannels,
  ...notificationChannels,
  ...securityChannels,
}

export type Channels = typeof channels
type ChannelsOf<Kind> = {
  [Name in keyof Channels]: Channels[Name] extends Kind ? Name : never
}[keyof Channels]

export type RequestChannel = ChannelsOf<Request>
export type OneWayChannel = ChannelsOf<OneWay>
export type PushChannel = ChannelsOf<Push>

export type RequestSignature<C extends RequestChannel> =
  Channels[C] extends Request<infer F> ? F : never
export type OneWaySignature<C extends OneWayChannel> =
  Channels[C] extends OneWay<infer F> ? F : never
export type PushPayload<C extends PushChannel> =
  Channels[C] extends Push<infer Payload> ? Payload : never
export type Reply<C extends RequestChannel> = ReturnType<RequestSignature<C>>
