import { useEffect, useMemo, useRef, useState } from 'react'
import {
  type AutomationImportResult,
  IMPORT_SOURCES,
  type ImportSource,
  type WorkspaceAutomation,
} from '../../../shared/automations/types.ts'
import type { Envelope } from '../../../shared/channels/define.ts'
import { errorMessage } from '../../../shared/values.ts'
import type { WorkspaceRecord } from '../../../shared/workspaces/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { isPathWithinRoot } from '../../widgets/paths.ts'
import type { Say } from '../../workbench/toaster.ts'
import { useRequest } from '../../workbench/use-request.ts'

interface ImportNote {
  tone: 'ok' | 'empty'
  text: string
}

/** What is being done about the drafts of one folder, and what came of it. */
interface DraftWork {
  folderId: string | null
  /** The draft that is being changed; `enabled` is what its switch already shows. */
  busy: { id: string; enabled?: boolean } | null
  actionError: string | null
  importing: boolean
  importError: string | null
  importNote: ImportNote | null
}

const idle = (folderId: string | null): DraftWork => ({
  folderId,
  busy: null,
  actionError: null,
  importing: false,
  importError: null,
  importNote: null,
})

export type WorkspaceAutomationDrafts = ReturnType<typeof useWorkspaceAutomationDrafts>

/** The automations that the active folder defines. Nothing runs them yet, hence drafts. */
export function useWorkspaceAutomationDrafts(
  workspace: WorkspaceRecord | null,
  active: boolean,
  say: Say,
) {
  const folderId = workspace?.builtin === false ? workspace.id : null
  const list = useRequest(folderId && ['automation-drafts', folderId], () =>
    kelvoOS.listAutomations(folderId!),
  )
  const [work, setWork] = useState(() => idle(folderId))
  if (work.folderId !== folderId) setWork(idle(folderId))

  const wasActive = useRef(true)
  const { refresh } = list
  useEffect(() => {
    if (active && !wasActive.current) void refresh()
    wasActive.current = active
  }, [active, refresh])

  /** Agents write definitions too, while the operator looks on. */
  const root = list.value?.root
  useEffect(() => {
    if (!root) return
    const folder = `${root}/.orrelin/automations`
    return kelvoOS.onWorkspaceFilesChanged(({ folder: changed }) => {
      if (isPathWithinRoot(folder, changed) || isPathWithinRoot(changed, folder)) void refresh()
    })
  }, [root, refresh])

  /** What comes of an action counts only as long as its folder is the active one. */
  const report = (patch: Partial<DraftWork>) =>
    setWork((current) => (current.folderId === folderId ? { ...current, ...patch } : current))

  const shownId = useRef(folderId)
  useEffect(() => {
    shownId.current = folderId
  }, [folderId])
  const sayOfFolder = (text: string) => {
    if (shownId.current === folderId) say(text)
  }

  async function change(
    busy: NonNullable<DraftWork['busy']>,
    request: () => Promise<Envelope<object>>,
    said: { done: string; failed: string },
  ): Promise<void> {
    if (work.busy) return
    report({ busy, actionError: null })
    try {
      const answer = await request()
      if (!answer.ok) throw new Error(answer.error || said.failed)
      sayOfFolder(said.done)
    } catch (error) {
      report({ actionError: errorMessage(error) })
    }
    await list.refresh()
    report({ busy: null })
  }

  const { busy } = work
  const stored = list.error ? undefined : list.value?.automations
  const items = useMemo(
    () => (stored ?? []).map((draft) => (draft.id === busy?.id ? { ...draft, ...busy } : draft)),
    [stored, busy],
  )
  return {
    isFolderWorkspace: folderId !== null,
    folderId,
    items,
    damagedFiles: list.value?.damagedFiles ?? [],
    unusableFiles: list.value?.unusableFiles ?? [],
    loaded: !list.isLoading,
    loadError: list.error ? list.error.message : null,
    actionError: work.actionError,
    clearActionError: () => report({ actionError: null }),
    busyId: busy?.id ?? null,
    reload: list.refresh,
    toggleEnabled({ id, name, enabled }: WorkspaceAutomation): Promise<void> {
      const word = enabled ? 'disable' : 'enable'
      return change(
        { id, enabled: !enabled },
        () => kelvoOS.setAutomationEnabled(id, !enabled, folderId!),
        {
          done: `${name} ${word}d. Saved definition; it does not auto-run yet.`,
          failed: `Could not ${word} ${name}.`,
        },
      )
    },
    deleteDraft({ id, name }: WorkspaceAutomation): Promise<void> {
      return change({ id }, () => kelvoOS.deleteAutomation(id, folderId!), {
        done: `Deleted ${name}.`,
        failed: `Could not delete ${name}.`,
      })
    },
    importing: work.importing,
    importError: work.importError,
    clearImportError: () => report({ importError: null }),
    importNote: work.importNote,
    clearImportNote: () => report({ importNote: null }),
    async runImport(): Promise<void> {
      if (work.importing || !folderId) return
      report({ importing: true, importError: null, importNote: null })
      say('Importing existing automations from this folder…')
      try {
        const answer = await kelvoOS.importAutomations(folderId)
        if (!answer.ok) {
          throw new Error(answer.error || 'Could not import automations from this folder.')
        }
        await list.refresh()
        const importNote = describeImportResult(answer)
        report({ importNote })
        sayOfFolder(importNote.text)
      } catch (error) {
        report({ importError: errorMessage(error) })
      }
      report({ importing: false })
    },
  }
}

const IMPORT_SOURCE_LABELS: Record<ImportSource, string> = {
  automationsMd: 'your registry',
  plist: 'launchd',
  githubActions: 'GitHub Actions',
  crontab: 'crontab',
  packageJson: 'package.json',
}

type ImportCounts = Extract<AutomationImportResult, { ok: true }>

export function describeImportResult({
  imported,
  skipped,
  left,
  bySource,
}: ImportCounts): ImportNote {
  if (imported === 0) {
    const known = skipped > 0 && `${skipped} already in this workspace were left as they are.`
    const sentences = [
      'No new automations found in this folder.',
      known,
      'Ask Oskin to suggest some, or add one yourself.',
    ]
    return { tone: 'empty', text: sentences.filter(Boolean).join(' ') }
  }
  const parts = IMPORT_SOURCES.filter((source) => bySource[source] > 0)
    .sort((a, b) => bySource[b] - bySource[a])
    .map((source) => `${bySource[source]} from ${IMPORT_SOURCE_LABELS[source]}`)
  const head = `Imported ${imported} ${imported === 1 ? 'automation' : 'automations'}`
  const found = parts.length > 0 ? `${head}: ${parts.join(', ')}.` : `${head}.`
  const more = left > 0 ? ` ${left} more were found; import again to go on with them.` : ''
  return { tone: 'ok', text: `${found} All disabled. Review and enable the ones you want.${more}` }
}
