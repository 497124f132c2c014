import { useEffect, useId, useRef, useState } from 'react'
import {
  findRegistryTableLayout,
  formatRegistryRow,
  STANDARD_LAYOUT,
} from '../../../shared/schedules/registry-rows.ts'
import { Button } from '../../widgets/Button.tsx'
import { ErrorNote, Note } from '../../widgets/Note.tsx'
import styles from './ComposerParts.module.css'
import { AgentChoice, ComposerField, ParseNote } from './ComposerParts.tsx'
import { describeRowRoute, describeRowSchedule } from './composer-notes.ts'
import { registryRowOf } from './row-form.ts'
import { SchedulePicker } from './SchedulePicker.tsx'
import { intervalProblem } from './schedule-form.ts'
import type { useRowComposer } from './use-row-composer.ts'

interface RowComposerFormProps {
  composer: ReturnType<typeof useRowComposer>
  /** The operator is asked whether to close the form. Until that is answered, it takes no focus. */
  isLeaving: boolean
  onClose: () => void
}

export function RowComposerForm({ composer, isLeaving, onClose }: RowComposerFormProps) {
  const { form, change, registry, isBusy, warning, actionError } = composer
  const [isNameVisited, setIsNameVisited] = useState(false)
  const nameField = useRef<HTMLInputElement>(null)
  const id = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: fields lose the focus during a save.
  useEffect(() => {
    if (!isLeaving) nameField.current?.focus()
  }, [warning, actionError, isLeaving])

  const row = registryRowOf(form)
  const nameError = isNameVisited && row.name === '' && 'Name is required.'
  const table = registry && findRegistryTableLayout(registry.content)
  const schedule = describeRowSchedule(row.schedule, new Date())
  const problem = intervalProblem(form.schedule)
  const shown = { ...row, name: row.name || '‹name›', schedule: row.schedule || '‹schedule›' }

  return (
    <>
      {warning && (
        <div role="alert">
          <Note tone="warning">{warning}</Note>
        </div>
      )}
      {actionError && <ErrorNote message={actionError} />}
      <ComposerField
        label="Name"
        hint="— required, becomes the row's Name cell"
        error={nameError}
        htmlFor={`${id}-name`}
      >
        <input
          ref={nameField}
          type="text"
          id={`${id}-name`}
          placeholder="Morning briefing"
          value={form.name}
          disabled={isBusy}
          aria-invalid={!!nameError}
          aria-describedby={nameError ? `${id}-name-error` : undefined}
          onBlur={() => setIsNameVisited(true)}
          onChange={(event) => change({ name: event.target.value })}
        />
      </ComposerField>
      <ComposerField label="Schedule">
        <SchedulePicker
          schedule={form.schedule.picker}
          manualNote="No schedule — the row reads “manual”."
          disabled={isBusy}
          onChange={(picker) => change({ schedule: { picker, written: null } })}
        />
        {problem ? (
          <p className={styles.error}>{problem}</p>
        ) : (
          <ParseNote isWarning={schedule.isWarning}>
            <code title="Raw Schedule cell">{row.schedule || '‹empty›'}</code> {schedule.text}
          </ParseNote>
        )}
      </ComposerField>
      <ComposerField label="Agent" hint="— writes the Agent cell for routing">
        <AgentChoice
          chosen={form.agentId}
          noneLabel="None — route by name"
          disabled={isBusy}
          onChoose={(agentId) => change({ agentId })}
        />
        <ParseNote>{describeRowRoute(row.agent, row.name).text}</ParseNote>
      </ComposerField>
      <ComposerField label="Purpose" hint="— optional" htmlFor={`${id}-purpose`}>
        <textarea
          id={`${id}-purpose`}
          rows={3}
          placeholder="What this job does, and which script runs it."
          value={form.purpose}
          disabled={isBusy}
          onChange={(event) => change({ purpose: event.target.value })}
        />
        <small>
          Tip: reference the script in backticks (e.g. `scripts/daily-brief.sh`) — that powers
          jump-to-source and run-event matching.
        </small>
      </ComposerField>
      {registry && !table && (
        <ParseNote isWarning>
          No Name+Schedule table found in the registry — saving appends a fresh table at the end of
          the file.
        </ParseNote>
      )}
      {table && table.layout.agent < 0 && row.agent && (
        <ParseNote isWarning>
          The target table has no Agent column, so the agent cannot be written — routing will fall
          back to the name and keyword rules.
        </ParseNote>
      )}
      {table && table.layout.purpose < 0 && row.purpose && (
        <ParseNote isWarning>
          The target table has no Purpose column — the purpose text will not be saved.
        </ParseNote>
      )}
      <ComposerField label="Row to append">
        <code className={styles.preview}>
          {formatRegistryRow(table?.layout ?? STANDARD_LAYOUT, shown)}
        </code>
      </ComposerField>
      <footer className={styles.footer}>
        <Button
          look="primary"
          title="Add to registry (Cmd+Enter)"
          disabled={!composer.canAdd}
          onClick={composer.add}
        >
          {isBusy ? 'Saving…' : 'Add to registry'}
        </Button>
        <Button disabled={isBusy} onClick={onClose}>
          Cancel
        </Button>
        <small role="status">{statusOf(composer)}</small>
      </footer>
    </>
  )
}

function statusOf(composer: RowComposerFormProps['composer']): string {
  if (!composer.registry) return 'Loading registry…'
  if (composer.isRestored) return 'Draft restored from your last session'
  return composer.isChanged ? 'Draft saved locally' : ''
}
