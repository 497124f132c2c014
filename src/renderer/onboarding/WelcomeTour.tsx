import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '../widgets/Button.tsx'
import { useFocusReturn } from '../widgets/focus-return.ts'
import type { ViewId } from '../workbench/view-ids.ts'
import { TourStop } from './TourStop.tsx'
import {
  type Box,
  highlightBox,
  placeCard,
  stopAfter,
  tourMoveOf,
  WELCOME_TOUR_STEPS,
} from './tour-rules.ts'
import styles from './WelcomeTour.module.css'

const MEASURE_MS = 600
const LAST_STOP = WELCOME_TOUR_STEPS.length - 1

interface WelcomeTourProps {
  onOpenView: (viewId: ViewId) => void
  onConnectFolder?: () => void
  showConnectPrompt: boolean
  onClose: () => void
}

/** A spotlight over the live app: only the card takes the pointer. */
export function WelcomeTour(props: WelcomeTourProps) {
  const { onOpenView, onConnectFolder, showConnectPrompt, onClose } = props
  const [stop, setStop] = useState(0)
  const { box, view } = useHighlight(WELCOME_TOUR_STEPS[stop]!.anchor)
  const card = useRef<HTMLDivElement>(null)
  const { id, title } = WELCOME_TOUR_STEPS[stop]!
  useFocusReturn(card)

  function move(direction: 'next' | 'back') {
    const next = stopAfter(stop, direction)
    if (next !== null) {
      setStop(next)
      return
    }
    onOpenView('grid')
    onClose()
  }

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const target = event.target as Element
    // The app beneath can be tried meanwhile: whatever has the focus there gets the keys.
    if (!card.current?.contains(target) && target !== document.body) return
    const action = tourMoveOf(event, target.matches('button'))
    if (!action) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (action === 'close') onClose()
    else move(action)
  })

  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listener, { capture: true })
    return () => window.removeEventListener('keydown', listener, { capture: true })
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: each stop takes the focus anew.
  useEffect(() => card.current?.focus({ preventScroll: true }), [stop])

  return (
    <div className={styles.tour}>
      <div className={styles.hole} data-lit={box !== null} style={holeStyle(box, view)} />
      <div
        ref={card}
        role="dialog"
        aria-label={title}
        tabIndex={-1}
        className={styles.card}
        style={placeCard(box, view)}
      >
        <h2>{title}</h2>
        <TourStop
          id={id}
          drawsDiagram={box === null}
          onConnectFolder={
            showConnectPrompt && onConnectFolder
              ? () => {
                  onClose()
                  onConnectFolder()
                }
              : undefined
          }
        />
        <footer>
          <Button look="quiet" onClick={onClose}>
            {stop === LAST_STOP ? 'Close' : 'Skip tour'}
          </Button>
          <Trail stop={stop} onSelect={setStop} />
          <Button look="primary" onClick={() => move('next')}>
            {stop === 0 ? 'Take the tour' : stop === LAST_STOP ? 'Start building' : 'Next'}
          </Button>
        </footer>
      </div>
    </div>
  )
}

function Trail({ stop, onSelect }: { stop: number; onSelect: (stop: number) => void }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
    <div
      role="group"
      aria-label={`Stop ${stop + 1} of ${WELCOME_TOUR_STEPS.length}`}
      className={styles.trail}
    >
      {WELCOME_TOUR_STEPS.map(({ id, title }, index) => (
        <button
          key={id}
          type="button"
          aria-label={title}
          aria-current={index === stop ? 'step' : undefined}
          data-passed={index < stop}
          onClick={() => onSelect(index)}
        />
      ))}
    </div>
  )
}

function windowSize() {
  return { width: window.innerWidth, height: window.innerHeight }
}

/** Follows the element that a stop highlights: while the app is in use, it may move, come or go. */
function useHighlight(selector: string | null) {
  const [state, setState] = useState({ box: null as Box | null, view: windowSize() })
  useEffect(() => {
    const measure = () => {
      const view = windowSize()
      const anchor = selector ? document.querySelector(selector) : null
      const next = { box: anchor && highlightBox(seenBox(anchor), view), view }
      setState((last) => (JSON.stringify(last) === JSON.stringify(next) ? last : next))
    }
    measure()
    const timer = setInterval(measure, MEASURE_MS)
    window.addEventListener('resize', measure)
    return () => {
      clearInterval(timer)
      window.removeEventListener('resize', measure)
    }
  }, [selector])
  return state
}

/** The visible part of an element: without what the elements around it cut off. */
function seenBox(element: Element): Box {
  let { left, top, right, bottom } = element.getBoundingClientRect()
  for (let around = element.parentElement; around; around = around.parentElement) {
    if (getComputedStyle(around).overflow === 'visible') continue
    const frame = around.getBoundingClientRect()
    left = Math.max(left, frame.left)
    top = Math.max(top, frame.top)
    right = Math.min(right, frame.right)
    bottom = Math.min(bottom, frame.bottom)
  }
  return { left, top, width: right - left, height: bottom - top }
}

function holeStyle(box: Box | null, view: { width: number; height: number }): CSSProperties {
  return box ?? { left: view.width / 2, top: view.height / 2, width: 0, height: 0 }
}
