import { useState } from 'react'
import { counted } from '../../../shared/counted.ts'
import { Button } from '../../widgets/Button.tsx'
import { Chip } from '../../widgets/Chip.tsx'
import { useNow } from '../../workbench/use-now.ts'
import { formatAgeSince } from '../model/age.ts'
import { type PostureFingerprint, summarizePostureFingerprint } from '../model/fingerprint.ts'
import { journalChanges, type PostureJournal } from '../model/journal.ts'
import { SecurityDisclosure } from '../parts/Disclosure.tsx'
import { Example } from '../parts/Example.tsx'
import { SecurityExpandRow } from '../parts/ExpandRow.tsx'
import styles from './Panels.module.css'

const DAY_MS = 24 * 3_600_000
const CLOCK_MS = 10_000

interface PostureJournalPanelProps {
  journal: PostureJournal
  onClear: () => void
}

/** How the posture changed between loads on this machine. */
export function PostureJournalPanel({ journal, onClear }: PostureJournalPanelProps) {
  const now = useNow(CLOCK_MS)
  const [isOpen, setOpen] = useState(false)
  const { entries } = journal
  const recent = entries.filter(({ at }) => now - Date.parse(at) < DAY_MS).length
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
        <p>Baseline recorded {ageOf(entries[0]!, now)} — changes will appear here.</p>
      )}
      <div>
        {journalChanges(journal).map(({ entry, changes }) => (
          <SecurityExpandRow
            key={entry.at}
            summary={
              <>
                <b>{changes ? counted(changes.length, 'change') : 'baseline recorded'}</b>
                <span className={styles.muted}>{ageOf(entry, now)}</span>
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

function ageOf({ at }: PostureFingerprint, now: number): string {
  const time = Date.parse(at)
  return Number.isNaN(time) ? at : formatAgeSince(time, now)
}
