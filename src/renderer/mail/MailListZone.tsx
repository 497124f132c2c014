import { Sparkles } from 'lucide-react'
import { Button } from '../widgets/Button.tsx'
import { useStore } from '../workbench/store.ts'
import styles from './MailHub.module.css'
import { MailThreadList } from './MailThreadList.tsx'
import { MAIL_SPLITS } from './splits.ts'
import { TriageStrip } from './TriageStrip.tsx'
import type { MailHubState } from './use-mail-hub.ts'

const LOCAL_ONLY = 'Local store only. Full Gmail archive search is v2.'

export function MailListZone({ hub }: { hub: MailHubState }) {
  const { rows, isSearching, selection, assistant, actions } = hub
  const searching = useStore(hub.mailbox.state, (state) => state.searching)
  const triage = useStore(assistant.state, (state) => state.triage)
  const selected = rows.filter(({ id }) => selection.has(id)).length
  const unlisted = useStore(hub.mailbox.state, (state) => state.unlisted)
  const { label } = MAIL_SPLITS.find(({ id }) => id === hub.split)!

  return (
    <section aria-label="Thread list" className={styles.list}>
      {isSearching ? (
        <div role="status" className={styles.listHead}>
          <strong>
            {searching ? 'Searching…' : `${rows.length} match${rows.length === 1 ? '' : 'es'}`}
          </strong>
          <small>{LOCAL_ONLY}</small>
        </div>
      ) : (
        <div className={styles.listHead}>
          <strong>
            {label} · {rows.length}
            {unlisted > 0 && '+'} thread{rows.length === 1 && unlisted === 0 ? '' : 's'}
          </strong>
          <Button
            look="quiet"
            icon={<Sparkles aria-hidden="true" />}
            disabled={!hub.canSuggestTriage || triage.status === 'loading'}
            title={
              hub.canSuggestTriage
                ? 'Oskin suggests up to 5 triage moves for this split (Shift+T). You approve each one.'
                : 'Needs at least 5 threads in this split'
            }
            onClick={actions.onTriageSuggest}
          >
            {triage.status === 'loading' ? 'Reading the split…' : 'Suggest triage'}
          </Button>
        </div>
      )}
      {selected > 0 && (
        <div className={styles.selected}>
          <span>{selected} selected · e archive, # trash, u read, s star</span>
          <Button look="quiet" onClick={hub.clearSelection}>
            Clear
          </Button>
        </div>
      )}
      {!isSearching && (
        <TriageStrip
          triage={triage}
          onRetry={actions.onTriageSuggest}
          onApply={hub.applySuggestion}
          onDrop={assistant.dropSuggestion}
          onClear={assistant.clearTriage}
        />
      )}
      {rows.length > 0 ? (
        <MailThreadList
          key={isSearching ? 'search' : hub.split}
          threads={rows}
          selectedId={hub.cursor}
          checkedIds={selection}
          selfEmail={hub.owner}
          onSelect={hub.selectThread}
          onToggleCheck={hub.toggleCheck}
        />
      ) : (
        !searching && (isSearching ? <NoMatches /> : <NoThreads hub={hub} splitLabel={label} />)
      )}
    </section>
  )
}

function NoMatches() {
  return (
    <div className={styles.zero}>
      <strong>No matches.</strong>
      <p>{LOCAL_ONLY}</p>
    </div>
  )
}

/** An empty list. It is called "zero" only when no more mail is known to wait. */
function NoThreads({ hub, splitLabel }: { hub: MailHubState; splitLabel: string }) {
  const waiting = useStore(hub.mailbox.state, ({ status }) => status?.waiting ?? 0)
  const unlisted = useStore(hub.mailbox.state, (state) => state.unlisted)
  const syncing = useStore(hub.mailbox.state, (state) => state.syncing)
  if (waiting > 0 || syncing) {
    return (
      <div className={styles.zero}>
        <strong>Nothing here yet.</strong>
        <p>
          {waiting > 0 ? `Still on the way: ${countThreads(waiting)}.` : 'More mail is coming in.'}
        </p>
      </div>
    )
  }
  if (unlisted > 0) {
    return (
      <div className={styles.zero}>
        <strong>None among the newest.</strong>
        <p>Archive some in the other splits to see {countThreads(unlisted)} from before.</p>
      </div>
    )
  }
  return (
    <div className={styles.zero}>
      <span aria-hidden="true">✦</span>
      <strong>{splitLabel} zero.</strong>
      <p>Nothing needs you here.</p>
    </div>
  )
}

function countThreads(count: number): string {
  return `${count.toLocaleString('en-US')} thread${count === 1 ? '' : 's'}`
}
