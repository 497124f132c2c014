import { Button } from '../widgets/Button.tsx'
import { useClock } from '../widgets/clock.ts'
import { Note } from '../widgets/Note.tsx'
import { formatAgeSince } from './model/age.ts'
import { useSecurityPage } from './page-context.ts'

interface LoadFailureProps {
  error: string
  loadedAt: number | null
  isRefreshing: boolean
  onRetry: () => void
}

export function LoadFailure({ error, loadedAt, isRefreshing, onRetry }: LoadFailureProps) {
  const { posture } = useSecurityPage()
  const age = useClock(() => (loadedAt === null ? '' : ` from ${formatAgeSince(loadedAt)}`))
  return (
    <div role="alert">
      <Note
        tone="warning"
        action={
          <Button disabled={isRefreshing} onClick={onRetry}>
            Retry
          </Button>
        }
      >
        {posture ? (
          <>
            Security refresh failed ({error}) — showing the last good posture
            {/* Screen readers read the age out with the alert, not each time it rises. */}
            <span aria-live="off">{age}</span>.
          </>
        ) : (
          `Security canon unavailable (${error}) — showing app posture only.`
        )}
      </Note>
    </div>
  )
}
