import type { AgentCensus, CliUsageReport } from '../grid/types.ts'
import { type Envelope, request } from './define.ts'

export const gridChannels = {
  'kelvo:cliUsage': request<() => Envelope<CliUsageReport, CliUsageReport>>(0),
  'kelvo:agentCensus':
    request<() => Envelope<AgentCensus, Pick<AgentCensus, 'children' | 'adopted' | 'socks'>>>(0),
}
