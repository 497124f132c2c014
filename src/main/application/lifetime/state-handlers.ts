import { text } from '../../../shared/values.ts'
import type { Handlers } from '../handlers.ts'
import type { StateFiles } from './state-files.ts'

type StateChannel =
  | 'kelvo:getConsent'
  | 'kelvo:acceptConsent'
  | 'kelvo:getOnboardingState'
  | 'kelvo:setOnboardingState'
  | 'kelvo:logOnboardingEvent'

export function stateHandlers(state: StateFiles): Handlers<StateChannel> {
  return {
    'kelvo:getConsent': () => state.readConsent(),
    'kelvo:acceptConsent': (_page, termsVersion) => state.acceptConsent(text(termsVersion)),
    'kelvo:getOnboardingState': () => state.readOnboardingState(),
    'kelvo:setOnboardingState': (_page, patch) => succeeds(() => state.patchOnboardingState(patch)),
    'kelvo:logOnboardingEvent': (_page, event, meta) =>
      succeeds(() => state.logOnboardingEvent(text(event), meta)),
  }
}

/** Answers a failure, never throws it: the first run goes on whatever happens to its records. */
function succeeds(work: () => unknown): { ok: boolean } {
  try {
    return { ok: work() !== false }
  } catch {
    return { ok: false }
  }
}
