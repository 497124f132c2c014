import { dequal } from 'dequal'
import { useEffect, useId, useRef, useState } from 'react'
import {
  type AutomationOwner,
  MAX_AUTOMATION_NAME_LENGTH,
  MAX_AUTOMATION_PROMPT_LENGTH,
  MAX_AUTOMATION_PURPOSE_LENGTH,
  type WorkspaceAutomation,
} from '../../../shared/automations/types.ts'
import { SCHEDULE_FORMATS } from '../../../shared/schedules/picker.ts'
import { errorMessage } from '../../../shared/values.ts'
import { Button } from '../../widgets/Button.tsx'
import { ConfirmDialog } from '../../widgets/ConfirmDialog.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { findPersonaById } from '../model/owner-routes.ts'
import type { DraftRequest } from '../state/monitor-state.ts'
import styles from './ComposerParts.module.css'
import { AgentChoice, ComposerField, ComposerHeader, ParseNote } from './ComposerParts.tsx'
import { describeDraftSchedule } from './composer-notes.ts'
import { checkDraft, type DraftForm, draftId, openDraftForm, saveDraft } from './draft-form.ts'
import type { KnownDraft } from './new-draft-id.ts'
import { SchedulePicker } from './SchedulePicker.tsx'
import { scheduleText } from './schedule-form.ts'

interface DraftComposerProps {
  request: DraftRequest
  existing: readonly KnownDraft[]
  folderId: string
  onClose: () => void
  onSaved: (draft: WorkspaceAutomation, mode: DraftRequest['mode']) => Promise<void>
}

/** Creates or edits an automation of the active folder. */
export function AutomationDraftComposer(props: DraftComposerProps) {
  const { request, existing, folderId, onClose } = props
  const [opened] = useState(() => openDraftForm(request))
  const [form, setForm] = useState(opened)
  const [isNameVisited, setIsNameVisited] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  const [isLeaving, setIsLeaving] = useState(false)
  const [saveError, setSaveError] = useState<string | null>(null)
  const nameField = useRef<HTMLInputElement>(null)
  const id = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: fields lose the focus during a save.
  useEffect(() => nameField.current?.focus(), [saveError])

  const change = (patch: Partial<DraftForm>) => setForm((current) => ({ ...current, ...patch }))
  const errors = checkDraft(form, request, existing)
  const isValid = Object.values(errors).every((error) => error === undefined)
  const nameError = isNameVisited && errors.name
  const newId = request.mode === 'create' && !errors.name && draftId(form, request, existing)
  const schedule = scheduleText(form.schedule)
  const parsed = describeDraftSchedule(schedule, new Date())
  const persona = findPersonaById(form.agent)

  async function save(): Promise<void> {
    if (isSaving) return
    setIsNameVisited(true)
    if (!isValid) return
    setIsSaving(true)
    setSaveError(null)
    try {
      await props.onSaved(await saveDraft(form, request, folderId), request.mode)
      onClose()
    } catch (error) {
      setSaveError(errorMessage(error))
      setIsSaving(false)
    }
  }

  /** Asks before it discards what was typed: a prompt may have taken a while to write. */
  const close = () => {
    if (isSaving) return
    if (dequal(form, opened)) onClose()
    else setIsLeaving(true)
  }
  const title = request.mode === 'create' ? 'New automation' : 'Edit automation'
  return (
    <Dialog label={title} width={680} onClose={close} onSubmit={save}>
      <ComposerHeader title={title} disabled={isSaving} onClose={close}>
        Saved to this workspace’s .orrelin/automations. It does not auto-run yet.
      </ComposerHeader>
      {saveError && <ErrorNote message={saveError} />}
      <ComposerField label="Name" hint="· required" error={nameError} htmlFor={`${id}-name`}>
        <input
          ref={nameField}
          type="text"
          id={`${id}-name`}
          placeholder="Morning brief"
          maxLength={MAX_AUTOMATION_NAME_LENGTH + 50}
          aria-invalid={!!nameError}
          aria-describedby={nameError ? `${id}-name-error` : undefined}
          value={form.name}
          disabled={isSaving}
          onBlur={() => setIsNameVisited(true)}
          onChange={(event) => change({ name: event.target.value })}
        />
        {newId && <ParseNote>Saved as {newId}.json</ParseNote>}
      </ComposerField>
      <ComposerField label="Agent" hint="· who runs it">
        <AgentChoice
          chosen={form.agent}
          disabled={isSaving}
          onChoose={(agent) => change({ agent: agent as AutomationOwner })}
        />
        <ParseNote>
          {persona
            ? `${persona.name} · ${persona.role}`
            : `Currently set to ${form.agent}, a retired option. Pick an agent above to reassign it.`}
        </ParseNote>
      </ComposerField>
      <ComposerField label="Schedule">
        <SchedulePicker
          schedule={form.schedule.picker}
          manualNote="No schedule; the value reads “manual”."
          disabled={isSaving}
          onChange={(picker) => change({ schedule: { picker, written: null } })}
        />
        {errors.schedule && schedule ? (
          <p className={styles.error}>{errors.schedule}</p>
        ) : (
          <ParseNote isWarning={parsed.isWarning}>
            <code title="Saved schedule value">{schedule || '‹empty›'}</code> {parsed.text}
          </ParseNote>
        )}
        <details className={styles.formats}>
          <summary>Schedule formats</summary>
          <ul>
            {SCHEDULE_FORMATS.map(({ example, meaning }) => (
              <li key={example}>
                <code>{example}</code> {meaning}
              </li>
            ))}
          </ul>
        </details>
      </ComposerField>
      <ComposerField label="Prompt" hint="· what the agent should do" htmlFor={`${id}-prompt`}>
        <textarea
          id={`${id}-prompt`}
          rows={5}
          placeholder="Summarize overnight changes and post the highlights to the boardroom."
          aria-invalid={!!errors.prompt}
          value={form.prompt}
          disabled={isSaving}
          onChange={(event) => change({ prompt: event.target.value })}
        />
        {errors.prompt ? (
          <p className={styles.error}>{errors.prompt}</p>
        ) : (
          <small>
            {form.prompt.length.toLocaleString()} / {MAX_AUTOMATION_PROMPT_LENGTH.toLocaleString()}{' '}
            characters
          </small>
        )}
      </ComposerField>
      <ComposerField label="Purpose" hint="· optional one-liner" htmlFor={`${id}-purpose`}>
        <input
          type="text"
          id={`${id}-purpose`}
          placeholder="Daily overnight digest"
          maxLength={MAX_AUTOMATION_PURPOSE_LENGTH + 20}
          aria-invalid={!!errors.purpose}
          value={form.purpose}
          disabled={isSaving}
          onChange={(event) => change({ purpose: event.target.value })}
        />
        {errors.purpose && <p className={styles.error}>{errors.purpose}</p>}
      </ComposerField>
      <footer className={styles.footer}>
        <Button
          look="primary"
          title="Save (Cmd+Enter)"
          disabled={!isValid || isSaving}
          onClick={save}
        >
          {isSaving ? 'Saving…' : request.mode === 'create' ? 'Create automation' : 'Save changes'}
        </Button>
        <Button disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <small>Stored locally; the scheduler is a later step.</small>
      </footer>
      {isLeaving && (
        <ConfirmDialog
          title="Discard what you entered?"
          confirmLabel="Discard"
          cancelLabel="Keep editing"
          isDanger
          onCancel={() => setIsLeaving(false)}
          onConfirm={onClose}
        />
      )}
    </Dialog>
  )
}
