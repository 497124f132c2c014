import { request, type Unbuilt } from './define.ts'

export const automationChannels = {
  'kelvo:listAutomations': request<(workspaceId?: string) => Unbuilt>(1),
  'kelvo:saveAutomation': request<(automation: unknown, workspaceId?: string) => Unbuilt>(2),
  'kelvo:deleteAutomation': request<(id: string, workspaceId?: string) => Unbuilt>(2),
  'kelvo:setAutomationEnabled':
    request<(id: string, enabled: boolean, workspaceId?: string) => Unbuilt>(3),
  'kelvo:importAutomations': request<(workspaceId?: string) => Unbuilt>(1),
}
