import { Check } from 'lucide-react'
import { Button } from '../../widgets/Button.tsx'
import { useStore } from '../../workbench/store.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import { RAIL_ID } from '../state/screen-elements.ts'
import styles from './Guidance.module.css'
import {
  AGENTS_TOUR_STEPS,
  countAgentsTourSteps,
  isTourVisible,
  storedNextSteps,
  storedTour,
} from './tour-state.ts'

/** The tour while it lasts, then what to do next. */
export function AgentsGuidance() {
  const tour = useStore(storedTour)
  const isDismissed = useStore(storedNextSteps, (next) => next.dismissedAt !== '')
  if (isTourVisible(tour)) return <AgentsTourStrip />
  return tour.completedAt && !isDismissed ? <AgentsNextStepsStrip /> : null
}

function AgentsTourStrip() {
  const tour = useStore(storedTour)
  const target = useAgentsState((state) => state.tourTarget)
  const steps = AGENTS_TOUR_STEPS.map(({ id, title, hint }) => ({
    id,
    hint,
    label: id === 'install' && target ? target.stepLabel : title,
    isDone: tour.steps[id],
  }))
  const next = steps.find(({ isDone }) => !isDone)
  if (tour.interacted) {
    return (
      <section aria-label="Agents onboarding" className={styles.slim}>
        <span role="status">Getting started · {countAgentsTourSteps(tour)}/3</span>
        {next && <span>next: {next.label}</span>}
        <TourButtons />
      </section>
    )
  }
  return (
    <section aria-label="Agents onboarding" className={styles.strip}>
      <div>
        <h2>Meet the Order</h2>
        <p>
          Eight officers, one Core. Three steps to a first real win — every checkmark is an observed
          action, never a claim.
        </p>
      </div>
      <ol>
        {steps.map((step, index) => (
          <li key={step.id} aria-current={step === next ? 'step' : undefined}>
            <span>{step.isDone ? <Check aria-label="complete" /> : index + 1}</span>
            <div>
              <strong>{step.label}</strong>
              <p>{step.hint}</p>
            </div>
          </li>
        ))}
      </ol>
      <TourButtons />
    </section>
  )
}

function TourButtons() {
  const { tour, navigation } = useAgents()
  const target = useAgentsState((state) => state.tourTarget)
  return (
    <div className={styles.buttons}>
      <Button
        look="primary"
        disabled={!target}
        onClick={() => {
          if (!target) return
          tour.begin()
          const skillId = 'skillId' in target ? target.skillId : undefined
          navigation.openProfile(target.agentId, { skillId })
        }}
      >
        {target?.cta ?? 'Checking Core…'}
      </Button>
      <Button look="quiet" onClick={tour.skip}>
        Skip tour
      </Button>
    </div>
  )
}

function AgentsNextStepsStrip() {
  const { state, tour, elements } = useAgents()
  const isCoreFull = useAgentsState(({ probe }) => probe.coreChat === 'ok')
  return (
    <section aria-label="Next steps" className={styles.slim}>
      <strong>You're set — the Order is yours.</strong>
      <span>Tour complete. Pick up where the momentum is.</span>
      <div className={styles.buttons}>
        {!isCoreFull && (
          <Button onClick={() => state.set({ helpOpen: true })}>Connect a full Core</Button>
        )}
        <Button onClick={() => elements.reveal(RAIL_ID, 'start')}>See the Order's work</Button>
        <Button look="quiet" onClick={tour.dismissNextSteps}>
          Dismiss
        </Button>
      </div>
    </section>
  )
}
