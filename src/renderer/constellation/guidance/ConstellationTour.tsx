import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '../../widgets/Button.tsx'
import { classNames } from '../../widgets/class-names.ts'
import { trapDialogFocus } from '../../widgets/dialog-focus.ts'
import { usePrintedKeys } from '../../workbench/printed-keys.ts'
import overlay from '../Overlay.module.css'
import styles from './ConstellationTour.module.css'
import { CONSTELLATION_TOUR_STEPS, CONSTELLATION_TOUR_STEPS_WITH_FOLDER } from './guidance-texts.ts'

interface ConstellationTourProps {
  step: number
  /** Counts what the operator has clicked in the graph. */
  interactions: number
  isFolderGraph: boolean
  onStep: (index: number) => void
  onSkip: () => void
  onFinish: () => void
  onConnectFolder: () => void
}

const NODE_STEP = 1

/** A card beside the graph, which stays in use meanwhile. */
export function ConstellationTour(props: ConstellationTourProps) {
  const { interactions, onStep, onSkip, onFinish } = props
  const steps = props.isFolderGraph
    ? CONSTELLATION_TOUR_STEPS_WITH_FOLDER
    : CONSTELLATION_TOUR_STEPS
  const shown = Math.min(Math.max(props.step, 0), steps.length - 1)
  const { anchor, body, hint, connect } = steps[shown]!
  const isLast = shown === steps.length - 1
  const card = useRef<HTMLDivElement>(null)
  /** `interactions` when the step began: only a click made since then moves the tour on. */
  const before = useRef(interactions)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins anew.
  useEffect(() => {
    before.current = interactions
    card.current?.focus({ preventScroll: true })
  }, [shown])
  useEffect(() => {
    if (shown === NODE_STEP && interactions > before.current) onStep(NODE_STEP + 1)
  }, [shown, interactions, onStep])

  const goOn = () => (isLast ? onFinish() : onStep(shown + 1))
  const goBack = () => shown > 0 && onStep(shown - 1)

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Tab') {
      trapDialogFocus(event.nativeEvent, card.current)
      return
    }
    if (event.key === 'Escape') onSkip()
    else if (event.key === 'ArrowRight') goOn()
    else if (event.key === 'ArrowLeft') goBack()
    else if (event.key === 'Enter' && event.target === card.current) goOn()
    else return
    event.preventDefault()
  }

  const print = usePrintedKeys()
  return (
    <div
      ref={card}
      role="dialog"
      aria-label={`Constellation tour — step ${shown + 1} of ${steps.length}`}
      tabIndex={-1}
      className={classNames(`at-${anchor}`, overlay.panel, styles.card, styles[anchor])}
      onKeyDown={onKeyDown}
    >
      <p>{print(body)}</p>
      {hint && <p className={styles.hint}>{hint}</p>}
      <div className={styles.dots} aria-hidden="true">
        {steps.map((step, index) => (
          <span key={step.body} data-current={index === shown} />
        ))}
      </div>
      <div className={styles.actions}>
        {connect && (
          <Button className={styles.connect} onClick={props.onConnectFolder}>
            Connect a folder…
          </Button>
        )}
        {shown > 0 && <Button onClick={goBack}>Back</Button>}
        <Button look="primary" onClick={goOn}>
          {isLast ? 'Done' : 'Next'}
        </Button>
        <Button look="quiet" onClick={onSkip}>
          Skip tour
        </Button>
      </div>
    </div>
  )
}
