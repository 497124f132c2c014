import type { ReactNode } from 'react'
import { APP_LOGO_URL } from '../styles/logo.ts'
import { Button } from '../widgets/Button.tsx'
import { GRID_PRESETS } from '../workbench/grid-presets.ts'
import type { TourStopId } from './tour-rules.ts'
import styles from './WelcomeTour.module.css'

/** The presets whose keys the tour shows: its one row has no room for all. */
const STARTS = GRID_PRESETS.filter(({ id }) => ['claude', 'codex', 'kimi', 'shell'].includes(id))

interface TourStopProps {
  id: TourStopId
  /** Draws a picture of what the stop is about, if nothing on the screen shows it. */
  drawsDiagram: boolean
  /** Given only while no folder of the operator's own is connected. */
  onConnectFolder?: () => void
}

export function TourStop({ id, drawsDiagram, onConnectFolder }: TourStopProps): ReactNode {
  switch (id) {
    case 'welcome':
      return (
        <>
          <div className={styles.orb}>
            <img src={APP_LOGO_URL} alt="" />
          </div>
          <p>
            Your agents run live on one canvas. Five stops, about a minute, and you'll know the
            whole map. The app stays live underneath; try everything as you go.
          </p>
        </>
      )
    case 'constellation':
      return (
        <>
          <p>
            Every coding agent is a live card on this canvas. Spawn one right now; the tour will
            wait.
          </p>
          <Keys
            row
            keys={[
              ...STARTS.map(({ digit, label }): [string, string] => [`${digit}`, label]),
              ['⌘D', 'Claude, from anywhere'],
            ]}
          />
        </>
      )
    case 'tree':
      return (
        <>
          {drawsDiagram && <SessionTreeDiagram />}
          <p>
            Right-click a running session to grow workers and monitors beneath it. A dot blinks only
            while an agent is actually producing output. Idle is honest silence.
          </p>
        </>
      )
    case 'mind':
      return (
        <>
          {drawsDiagram && <MindDiagram />}
          <p>
            The orb is this repo's hub. Click it for the session dashboard: who's working, who's
            idle. Spawn straight from a task.
          </p>
        </>
      )
    case 'yours':
      return (
        <>
          <Keys
            keys={[
              ['⌘A', 'flip to the Workspace: files and code'],
              ['⌘K', 'open anything'],
              ['?', 'help, and this tour again'],
            ]}
          />
          {onConnectFolder && (
            <div className={styles.connect}>
              <p>
                You're in the built-in demo core. Point Orrelin at a real project and the canvas,
                tasks, and agents become yours.
              </p>
              <Button onClick={onConnectFolder}>Connect your folder…</Button>
            </div>
          )}
        </>
      )
  }
}

function Keys({ keys, row = false }: { keys: [key: string, label: string][]; row?: boolean }) {
  return (
    <dl className={styles.keys} data-row={row}>
      {keys.map(([key, label]) => (
        <div key={key}>
          <dt>
            <kbd>{key}</kbd>
          </dt>
          <dd>{label}</dd>
        </div>
      ))}
    </dl>
  )
}

function SessionTreeDiagram() {
  return (
    <svg viewBox="0 0 220 96" className={styles.diagram} aria-hidden="true">
      <path d="M110 34C110 52 52 44 52 62M110 34C110 52 168 44 168 62" />
      <rect x="74" y="6" width="72" height="28" rx="6" />
      <rect x="16" y="62" width="72" height="28" rx="6" />
      <rect x="132" y="62" width="72" height="28" rx="6" />
      <circle cx="136" cy="15" r="3.5" className={styles.blink} />
    </svg>
  )
}

function MindDiagram() {
  return (
    <svg viewBox="0 0 220 96" className={styles.diagram} aria-hidden="true">
      <path d="M86 48C60 48 56 30 22 32M130 60C150 70 160 82 194 82M130 36C150 26 160 14 194 14" />
      <circle cx="110" cy="48" r="24" className={styles.ring} />
      <circle cx="110" cy="48" r="11" className={styles.core} />
    </svg>
  )
}
