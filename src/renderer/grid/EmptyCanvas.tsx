import { Fragment } from 'react'
import { GRID_PRESETS } from '../workbench/grid-presets.ts'
import { usePrintedKeys } from '../workbench/printed-keys.ts'
import styles from './EmptyCanvas.module.css'
import { Orrery } from './Orrery.tsx'
import { useGrid } from './use-grid.ts'

const KEYS = [
  ...GRID_PRESETS.map(({ digit, label }) => `⌘${digit} ${label}`),
  '⌘[ ⌘] Cycle · ⌘T From task · ⌘0 Fit · ⌘O Organize · ⌘W Close · ? Help',
].join(' · ')

/** The first thing a new operator sees: every way to begin can be pressed as well as typed. */
export function EmptyCanvas() {
  const { sessions, work } = useGrid()
  const print = usePrintedKeys()
  return (
    <div className={styles.empty}>
      <div className={styles.hint}>
        <Orrery />
        <h2>No live sessions.</h2>
        <p className={styles.starts}>
          Press{' '}
          {GRID_PRESETS.map(({ id, label, digit }) => (
            <Start key={id} keys={`${digit}`} label={label} onClick={() => sessions.spawn(id)} />
          ))}
          <Start keys="⌘D" label="Claude" onClick={() => sessions.spawn('claude')} />
          <Start keys="T" label="from task" isLast onClick={() => void work.pickTask()} />
        </p>
        <p>
          Sessions started anywhere else in the app pop up here automatically. Pan with Space or
          Option, zoom with ⌘+scroll.
        </p>
      </div>
      <p aria-hidden="true" className={styles.keys}>
        {print(KEYS)
          .split(' · ')
          .map((key, index) => (
            <Fragment key={key}>
              {index > 0 && ' · '}
              <span>{key}</span>
            </Fragment>
          ))}
      </p>
    </div>
  )
}

interface StartProps {
  keys: string
  label: string
  isLast?: boolean
  onClick: () => void
}

function Start({ keys, label, isLast, onClick }: StartProps) {
  return (
    <>
      <button type="button" onClick={onClick}>
        <kbd>{keys}</kbd> {label}
      </button>
      {isLast ? '.' : ' · '}
    </>
  )
}
