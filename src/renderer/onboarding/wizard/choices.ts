import type { OnboardingAnswers } from '../../../shared/application/state.ts'

interface Choice<Id extends string> {
  id: Id
  label: string
}

export const ONBOARDING_STEP_TITLES = [
  'Meet Oskin',
  'Your workspace',
  'Claude Code',
  'First light',
] as const

const LAST_STEP = ONBOARDING_STEP_TITLES.length - 1

export const ONBOARDING_WORKSPACE_KINDS: readonly Choice<
  NonNullable<OnboardingAnswers['focus']>
>[] = [
  { id: 'client-work', label: 'Client work' },
  { id: 'product', label: 'A product' },
  { id: 'agency-ops', label: 'Agency operations' },
  { id: 'mixed', label: 'A mix of everything' },
]

export const ONBOARDING_FIRST_GOALS: readonly (Choice<
  NonNullable<OnboardingAnswers['firstTask']>
> & { enter: string })[] = [
  {
    id: 'research',
    label: 'Research a topic',
    enter: 'Enter Orrelin OS and start the research',
  },
  {
    id: 'tasks',
    label: 'Set up my tasks',
    enter: 'Enter Orrelin OS and open your task board',
  },
  { id: 'repo-audit', label: 'Audit this repo', enter: 'Enter Orrelin OS and read the audit' },
  { id: 'content', label: 'Draft content', enter: 'Enter Orrelin OS and draft the first piece' },
]

/** The stored step may come from another release, or from a file edited by hand. */
export function clampOnboardingStep(value: unknown): number {
  const step = Number(value)
  return Number.isFinite(step) ? Math.max(0, Math.min(Math.floor(step), LAST_STEP)) : 0
}

/** The label of a stored answer, or the answer itself if it is none of the choices. */
export function labelOf(choices: readonly Choice<string>[], answer: string): string {
  return choices.find(({ id }) => id === answer)?.label ?? answer
}

export function enterLabel(firstTask: string | undefined): string {
  return ONBOARDING_FIRST_GOALS.find(({ id }) => id === firstTask)?.enter ?? 'Enter Orrelin OS'
}
