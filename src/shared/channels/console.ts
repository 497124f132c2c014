import type {
  NotificationDecision,
  NotificationList,
  NotificationResolved,
} from '../notifications/types.ts'
import { request, type Unbuilt } from './define.ts'

export const consoleChannels = {
  'kelvo:getSecurity': request<() => Unbuilt>(0),
  'kelvo:getRunnerRuns': request<(limit?: number) => Unbuilt>(1),
  'kelvo:getRunnerApprovals': request<() => Unbuilt>(0),
  'kelvo:getRunnerConnectors': request<() => Unbuilt>(0),
  'kelvo:decideRunnerApproval': request<(approvalId: string, decision: string) => Unbuilt>(2),
  'kelvo:getWorkspaceNotifications': request<(limit?: number) => NotificationList>(1),
  'kelvo:resolveNotification': request<(input: NotificationDecision) => NotificationResolved>(1),
}
