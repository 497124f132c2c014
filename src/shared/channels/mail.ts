import { request, type Unbuilt } from './define.ts'

export const mailChannels = {
  'kelvo:mailStatus': request<() => Unbuilt>(0),
  'kelvo:mailList': request<(opts?: unknown) => Unbuilt>(1),
  'kelvo:mailThread': request<(id: string) => Unbuilt>(1),
  'kelvo:mailAction': request<(action: string, args?: unknown) => Unbuilt>(2),
  'kelvo:mailSync': request<(opts?: unknown) => Unbuilt>(1),
}
