import type {
  RunnerApprovals,
  RunnerConnectors,
  RunnerDecided,
  RunnerDecision,
  RunnerRuns,
} from '../runner/types.ts'
import { request } from './define.ts'

export const runnerChannels = {
  'kelvo:getRunnerRuns': request<(limit?: number) => RunnerRuns>(1),
  'kelvo:getRunnerApprovals': request<() => RunnerApprovals>(0),
  'kelvo:getRunnerConnectors': request<() => RunnerConnectors>(0),
  'kelvo:decideRunnerApproval':
    request<(approvalId: string, decision: RunnerDecision, revision?: string) => RunnerDecided>(3),
}
