export interface ConsentRecord {
  version: 1
  acceptedAt: string
  termsVersion: string
}

export interface OnboardingAnswers {
  focus?: 'client-work' | 'product' | 'agency-ops' | 'mixed'
  firstTask?: 'research' | 'tasks' | 'repo-audit' | 'content'
  name?: string
}

export interface OnboardingState {
  version: 2
  completed: boolean
  step: number
  answers: OnboardingAnswers
  workspaceRoot?: string
  updatedAt?: string
}
