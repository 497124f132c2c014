import { type FocusEvent, type PointerEvent, useState } from 'react'
import { usePrintedKeys } from '../workbench/printed-keys.ts'
import styles from './top-bar-tip.module.css'

export interface TipText {
  title: string
  description?: string
  hint?: string
}

interface Tip extends TipText {
  x: number
  y: number
}

const EDGE = 140

/** One floating tip for all buttons of the bar. Screen readers have the buttons' own labels. */
export function useTip() {
  const [tip, setTip] = useState<Tip | null>(null)
  const print = usePrintedKeys()
  const hide = () => setTip(null)

  function tipFor(text: TipText) {
    const show = (button: Element) => {
      const box = button.getBoundingClientRect()
      const centre = box.left + box.width / 2
      const x = Math.max(EDGE, Math.min(centre, window.innerWidth - EDGE))
      setTip({ ...text, x, y: box.bottom + 8 })
    }
    return {
      onPointerEnter: (event: PointerEvent) => show(event.currentTarget),
      onPointerLeave: hide,
      onPointerDown: hide,
      onFocus: (event: FocusEvent) =>
        event.currentTarget.matches(':focus-visible') && show(event.currentTarget),
      onBlur: hide,
    }
  }

  const floatingTip = tip && (
    <div aria-hidden="true" className={styles.tip} style={{ left: tip.x, top: tip.y }}>
      <strong>
        {tip.title}
        {tip.hint && <kbd>{print(tip.hint)}</kbd>}
      </strong>
      {tip.description && <span>{tip.description}</span>}
    </div>
  )
  return { tipFor, floatingTip }
}
