import { record, text } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

const AGENTS_TOUR_KEY = 'orrelin.agents.tour.v1'
const AGENTS_NEXT_STEPS_KEY = 'orrelin.agents.next.v1'

export const AGENTS_TOUR_STEPS = [
  {
    id: 'profile',
    title: 'Meet an officer',
    hint: 'Open any profile — each officer is a persona over your Core’s agents/ folder.',
  },
  {
    id: 'install',
    title: 'Install your first skill',
    hint: 'Skills are real files copied from your Core — personalization stays local.',
  },
  {
    id: 'personalize',
    title: 'Make it yours',
    hint: 'Save a personalization note on an installed skill.',
  },
] as const
export type TourStep = (typeof AGENTS_TOUR_STEPS)[number]['id']

export interface AgentsTourState {
  steps: Record<TourStep, boolean>
  dismissed: boolean
  /** The operator has begun: the strip then takes less room. */
  interacted: boolean
  completedAt?: string
}

export const FRESH_TOUR: AgentsTourState = {
  steps: { profile: false, install: false, personalize: false },
  dismissed: false,
  interacted: false,
}

export const storedTour = createStoredRecord(AGENTS_TOUR_KEY, (stored): AgentsTourState => {
  const { steps, dismissed, interacted, completedAt } = record(stored)
  const done = record(steps)
  return {
    steps: {
      profile: done.profile === true,
      install: done.install === true,
      personalize: done.personalize === true,
    },
    dismissed: dismissed === true,
    interacted: interacted === true,
    ...(typeof completedAt === 'string' && { completedAt }),
  }
})

/** When the operator hid the next steps; empty until then. */
export const storedNextSteps = createStoredRecord(AGENTS_NEXT_STEPS_KEY, (stored) => ({
  dismissedAt: text(record(stored).dismissedAt),
}))

export function isTourVisible({ dismissed, completedAt }: AgentsTourState): boolean {
  return !dismissed && !completedAt
}

export function countAgentsTourSteps({ steps }: AgentsTourState): number {
  return Object.values(steps).filter(Boolean).length
}

/** The same state when the step was done already. */
export function withStepDone(tour: AgentsTourState, step: TourStep): AgentsTourState {
  if (tour.steps[step]) return tour
  const steps = { ...tour.steps, [step]: true }
  const isComplete = Object.values(steps).every(Boolean) && !tour.completedAt
  return {
    ...tour,
    steps,
    interacted: true,
    ...(isComplete && { completedAt: new Date().toISOString() }),
  }
}
