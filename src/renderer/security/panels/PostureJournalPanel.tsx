import { useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import { Button } from '../../widgets/Button.tsx'
import { Chip } from '../../widgets/Chip.tsx'
import { useClock } from '../../widgets/clock.ts'
import { formatAgeSince } from '../model/age.ts'
import { summarizePostureFingerprint } from '../model/fingerprint.ts'
import { journalChanges, type PostureJournal } from '../model/journal.ts'
import { SecurityDisclosure } from '../parts/Disclosure.tsx'
import { Example } from '../parts/Example.tsx'
import { SecurityExpandRow } from '../parts/ExpandRow.tsx'
import styles from './Panels.module.css'

const DAY_MS = 24 * 3_600_000

interface PostureJournalPanelProps {
  journal: PostureJournal
  onClear: () => void
}

/** How the posture changed between loads on this machine. */
export function PostureJournalPanel({ journal, onClear }: PostureJournalPanelProps) {
  const [isOpen, setOpen] = useState(false)
  const { entries } = journal
  const recent = useClock(
    () => entries.filter(({ at }) => Date.now() - Date.parse(at) < DAY_MS).length,
  )
  return (
    <SecurityDisclosure
      label="Posture changes"
      meta="local journal — not an audit log"
      isOpen={isOpen}
      onToggle={() => setOpen(!isOpen)}
      tools={
        recent > 0 && (
          <Chip title={`${recent} journal entries in the last 24 hours`}>{recent} in 24h</Chip>
        )
      }
    >
      <small className={styles.fine}>
        A local journal on this machine — a convenience record of when posture checks changed and
        how, not an audit log. Failed posture fetches are never recorded, so an IPC error cannot
        masquerade as a regression.
      </small>
      {entries.length === 0 && (
        <>
          <p>No entries — a baseline will be recorded at the next posture check.</p>
          <Example
            title="1 change"
            detail="Update Feed: missing → set"
            caption="Example entry — how a posture change is recorded. Illustration — not from your journal."
          />
        </>
      )}
      {entries.length === 1 && (
        <p>
          Baseline recorded <EntryAge at={entries[0]!.at} /> — changes will appear here.
        </p>
      )}
      <div>
        {journalChanges(journal).map(({ entry, changes }) => (
          <SecurityExpandRow
            key={entry.at}
            summary={
              <>
                <b>{changes ? counted(changes.length, 'change') : 'baseline recorded'}</b>
                <span className={styles.muted}>
                  <EntryAge at={entry.at} />
                </span>
              </>
            }
          >
            {changes ? (
              <>
                {changes.map(({ text, tone }) => (
                  <p key={text} className={styles[tone]}>
                    {text}
                  </p>
                ))}
                {changes.length === 0 && (
                  <p>No rendered differences (fields outside the journaled set changed).</p>
                )}
              </>
            ) : (
              <>
                {summarizePostureFingerprint(entry).map((line) => (
                  <p key={line}>{line}</p>
                ))}
                <small className={styles.fine}>
                  The first entry for this Core — later entries record only differences.
                </small>
              </>
            )}
          </SecurityExpandRow>
        ))}
      </div>
      {entries.length > 0 && (
        <footer className={styles.tools}>
          <Button onClick={onClear}>Clear journal</Button>
          <small className={styles.fine}>capped at 40 entries · stored only on this machine</small>
        </footer>
      )}
    </SecurityDisclosure>
  )
}

function EntryAge({ at }: { at: string }) {
  const time = Date.parse(at)
  return useClock(() => (Number.isNaN(time) ? at : formatAgeSince(time)))
}
