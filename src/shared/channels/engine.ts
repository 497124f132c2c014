import { request, type Unbuilt } from './define.ts'

export const engineChannels = {
  'kelvo:getSnapshot': request<() => Unbuilt>(0),
  'kelvo:runCommand': request<(commandId: string) => Unbuilt>(1),
  'kelvo:getCommandLogStats': request<() => Unbuilt>(0),
  'kelvo:getMonitorStatus': request<() => Unbuilt>(0),
}
