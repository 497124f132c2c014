import { dequal } from 'dequal'
import { useEffect, useState } from 'react'
import type { TextFileRead } from '../../../shared/files/types.ts'
import { classifySchedule } from '../../../shared/schedules/classify.ts'
import { stripMd } from '../../../shared/schedules/inline-markdown.ts'
import { insertRegistryRow } from '../../../shared/schedules/registry-rows.ts'
import { errorMessage } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'
import { commitToCore } from '../../files/commit-to-core.ts'
import { useConfirm } from '../../widgets/use-confirm.tsx'
import type { MonitorSnapshot } from '../model/monitor-snapshot.ts'
import type { RowPrefill } from '../state/monitor-state.ts'
import { readRegistry } from '../state/registry-file.ts'
import { describeCommit } from './commit-words.ts'
import {
  forgetRowForm,
  isRowValid,
  keepRowForm,
  loadAutomationComposerDraft,
  openRowForm,
  type RowForm,
  registryRowOf,
} from './row-form.ts'

export interface RowComposerSources {
  snapshot: MonitorSnapshot
  prefill: RowPrefill | null
  /** Answers a snapshot that knows of the new row. */
  refreshSnapshot: () => Promise<MonitorSnapshot | null>
  /** Called with the name that the new job will have in the list. */
  onCreated: (name: string) => void
}

interface AddedRow {
  name: string
  appended: 'table' | 'eof'
  isManual: boolean
  /** How many rows there were before, and are now; null until that is known. */
  counts: string | null
}

/** One new row for the Core's registry: typed, kept, checked against the file, and written. */
export function useRowComposer({
  snapshot,
  prefill,
  refreshSnapshot,
  onCreated,
}: RowComposerSources) {
  const { coreRoot } = snapshot
  const [opened] = useState(() => {
    const restored = prefill ? null : loadAutomationComposerDraft()
    return { form: restored ?? openRowForm(prefill), isRestored: restored !== null }
  })
  const [form, setForm] = useState(opened.form)
  const [registry, setRegistry] = useState<TextFileRead | null>(null)
  const [loadError, setLoadError] = useState<Error | null>(null)
  const [warning, setWarning] = useState<string | null>(null)
  const [actionError, setActionError] = useState<string | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const [added, setAdded] = useState<AddedRow | null>(null)
  const [commitNote, setCommitNote] = useState<string | null>(null)
  const { confirm, question } = useConfirm()

  useEffect(() => {
    readRegistry(coreRoot).then(setRegistry, setLoadError)
  }, [coreRoot])

  async function attempt(work: () => Promise<void>): Promise<void> {
    setIsBusy(true)
    setActionError(null)
    try {
      await work()
    } catch (error) {
      setActionError(errorMessage(error))
    }
    setIsBusy(false)
  }

  async function write(onDisk: TextFileRead): Promise<void> {
    const row = registryRowOf(form)
    const { content, appended } = insertRegistryRow(onDisk.content, row)
    await kelvoOS.saveFile(onDisk.path, content)
    forgetRowForm()
    const isManual = classifySchedule(row.schedule).kind === 'manual'
    setAdded({ name: row.name, appended, isManual, counts: null })
    onCreated(stripMd(row.name))
    const fresh = await refreshSnapshot()
    if (!fresh) return
    const counts = `${snapshot.schedule.total} → ${fresh.schedule.total} rows parsed.`
    setAdded((known) => known && { ...known, counts })
  }

  const isChanged = !dequal(form, opened.form)
  const canAdd = isRowValid(form) && registry !== null && !isBusy && !added
  return {
    form,
    change(patch: Partial<RowForm>): void {
      const next = { ...form, ...patch }
      setForm(next)
      keepRowForm(next)
    },
    isChanged,
    isRestored: opened.isRestored && !isChanged,
    registry,
    loadError,
    warning,
    actionError,
    isBusy,
    added,
    commitNote,
    question,
    canAdd,
    async add(): Promise<void> {
      if (!canAdd) return
      setWarning(null)
      await attempt(async () => {
        const onDisk = await readRegistry(coreRoot).catch((error) => {
          setLoadError(error)
          return null
        })
        if (!onDisk) return
        setRegistry(onDisk)
        if (onDisk.path === registry.path && onDisk.content === registry.content) {
          await write(onDisk)
          return
        }
        setWarning(
          'Registry changed on disk since the composer opened — reloaded the latest version. Review your inputs and save again.',
        )
      })
    },
    commit: () =>
      attempt(async () => {
        if (!added || !registry) return
        const result = await commitToCore(
          registry.path,
          `orrelin-os: add automation "${added.name}"`,
          confirm,
        )
        setCommitNote(result.ok ? `${describeCommit(result)}.` : result.error || 'Commit failed')
      }),
    discard: forgetRowForm,
  }
}
