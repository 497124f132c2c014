import type { CommandLogRow, InvalidRow } from '../application/command-log.ts'
import type { CoreChoice, CoreConnectionStatus } from '../application/core-connection.ts'
import type { HotkeyAction } from '../application/hotkeys.ts'
import type { RunningWork } from '../application/running-work.ts'
import type { ConsentRecord, OnboardingState } from '../application/state.ts'
import { oneWay, push, request } from './define.ts'

export const applicationChannels = {
  'kelvo:getCoreConnection': request<() => CoreConnectionStatus>(0),
  'kelvo:chooseCoreRoot': request<() => CoreChoice>(0),
  'kelvo:relaunchApp': request<() => { ok: true }>(0),
  'kelvo:getCommandLog': request<() => (CommandLogRow | InvalidRow)[]>(0),
  'kelvo:getConsent': request<() => ConsentRecord | null>(0),
  'kelvo:acceptConsent': request<(termsVersion?: string) => ConsentRecord>(1),
  'kelvo:getOnboardingState': request<() => OnboardingState | null>(0),
  'kelvo:setOnboardingState': request<(patch: Partial<OnboardingState>) => { ok: boolean }>(1),
  'kelvo:logOnboardingEvent':
    request<(event: string, meta?: Record<string, unknown>) => { ok: boolean }>(2),
  'kelvo:hotkey': push<HotkeyAction>(),
  /** Opens another main window. */
  'kelvo:openWindow': oneWay<() => void>(0),
  /** Asked before a reload: the page answers by `tellRunningWork` what runs in it. */
  'kelvo:runningWorkAsked': push(),
  'kelvo:tellRunningWork': oneWay<(work: RunningWork[]) => void>(1),
}
