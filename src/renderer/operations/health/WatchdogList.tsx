import type { MonitorFeed } from '../../../shared/operations/types.ts'
import { classNames } from '../../widgets/class-names.ts'
import { formatRelativeAge } from '../../widgets/formatters.ts'
import { Note } from '../../widgets/Note.tsx'
import styles from './Health.module.css'
import { describeFeedHeartbeat } from './verdict.ts'

interface WatchdogListProps {
  /** `now` is when it was asked for, against which the heartbeats are judged. */
  report: { now: number; feeds: readonly MonitorFeed[] } | undefined
  error: string | undefined
}

/** The Core's programs that watch the machine, and whether they still do. */
export function WatchdogList({ report, error }: WatchdogListProps) {
  const { now = 0, feeds: known = [] } = report ?? {}
  // Where no watchdog ever ran, none is listed as missing.
  const feeds = known.some(({ present, heartbeat }) => present || heartbeat) ? known : []
  return (
    <>
      {error && <Note tone="warning">Watchdog telemetry unavailable ({error}).</Note>}
      {report && !error && feeds.length === 0 && (
        <p className={styles.muted}>No watchdog telemetry found for this machine yet.</p>
      )}
      <ul className={styles.watchdogs}>
        {feeds.map((feed) => {
          const heartbeat = describeFeedHeartbeat(feed, now)
          return (
            <li key={feed.name} className={styles[heartbeat.state]}>
              <i aria-hidden="true" />
              <strong>{feed.name}</strong>
              <span className={classNames(!feed.status && styles.missing)}>
                {feed.status || 'no status reported'}
              </span>
              <small>
                {heartbeat.label}
                {feed.heartbeatMs && ` · ${formatRelativeAge(feed.heartbeatMs, now)}`}
              </small>
            </li>
          )
        })}
      </ul>
    </>
  )
}
