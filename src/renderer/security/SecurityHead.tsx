import { RotateCw } from 'lucide-react'
import { Button, IconButton } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import { useClock } from '../widgets/clock.ts'
import { formatAgeSince } from './model/age.ts'
import { useSecurityPage } from './page-context.ts'
import styles from './SecurityPage.module.css'

const POSTURE_STALE_MS = 5 * 60_000

interface SecurityHeadProps {
  loadedAt: number | null
  isRefreshing: boolean
  isCopied: boolean
  onRefresh: () => void
  onCopyReport: () => void
  onShowTour: () => void
  /** Missing while the checklist is shown. */
  onShowChecklist?: () => void
}

export function SecurityHead(props: SecurityHeadProps) {
  const { loadedAt, isRefreshing, isCopied, onRefresh, onCopyReport } = props
  const { posture, openSource } = useSecurityPage()
  const owner = posture && posture.owner.charAt(0).toUpperCase() + posture.owner.slice(1)
  return (
    <header className={styles.head}>
      <div>
        <h1>Security &amp; Compliance</h1>
        <p>
          {owner ? (
            <>
              <button
                type="button"
                title="Open the canon that declares this owner"
                onClick={() => openSource({ file: 'canon' })}
              >
                Owned by {owner}
              </button>
              {' — '}
            </>
          ) : (
            'Owner unknown — posture not loaded. '
          )}
          PHI, credentials, and compliance posture. Every status below is labeled by how it is
          known: measured this session, asserted by design, or not monitored on this Core.
          {posture?.lastReviewed && ` Canon last reviewed ${posture.lastReviewed}.`}
        </p>
      </div>
      <div className={styles.actions}>
        <Freshness loadedAt={loadedAt} />
        <IconButton
          label="Refresh security posture"
          disabled={isRefreshing}
          className={isRefreshing ? styles.spinning : undefined}
          onClick={onRefresh}
        >
          <RotateCw aria-hidden="true" />
        </IconButton>
        <Button
          disabled={!posture}
          title={
            posture
              ? 'Copy a provenance-grouped Markdown snapshot of exactly what is on screen'
              : 'posture not loaded — nothing truthful to report'
          }
          onClick={onCopyReport}
        >
          {isCopied ? 'Copied' : 'Copy posture report'}
        </Button>
        <Button onClick={props.onShowTour}>How this tab works</Button>
        {props.onShowChecklist && (
          <Button title="Reopen the setup checklist" onClick={props.onShowChecklist}>
            Setup checklist
          </Button>
        )}
      </div>
    </header>
  )
}

function Freshness({ loadedAt }: { loadedAt: number | null }) {
  const { isFirstLoad } = useSecurityPage()
  const age = useClock(() => formatAgeSince(loadedAt ?? 0))
  const isStale = useClock(() => Date.now() - (loadedAt ?? 0) > POSTURE_STALE_MS)
  if (loadedAt === null) {
    return <small>{isFirstLoad ? 'checking posture…' : 'posture not checked yet'}</small>
  }
  return <small className={classNames(isStale && styles.stale)}>posture checked {age}</small>
}
