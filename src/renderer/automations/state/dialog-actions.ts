import type { WorkspaceAutomation } from '../../../shared/automations/types.ts'
import { wordForRegistry } from '../../../shared/schedules/classify.ts'
import type { AutomationRow } from '../model/rows.ts'
import type { MonitorParts } from './monitor-parts.ts'
import type { DraftRequest, RowPrefill } from './monitor-state.ts'
import { findWrittenPurpose } from './registry-file.ts'
import type { createRowActions } from './row-actions.ts'

type Rows = Pick<ReturnType<typeof createRowActions>, 'revealRow' | 'showDraft'>

/** Opens and closes dialogs: one at a time, but for a run's log. */
export function createDialogActions(
  { store, now, say }: MonitorParts,
  { revealRow, showDraft }: Rows,
) {
  const { get, set } = store

  const openRegistryEditor = (jumpTo: string | null = null) =>
    set({ dialog: { kind: 'registry', jumpTo }, openedRegistry: true })
  const openRowComposer = (prefill: RowPrefill | null = null) =>
    set({ dialog: { kind: 'row', prefill } })
  const openDraftComposer = (request: DraftRequest) => {
    const { folderId } = now().drafts
    if (folderId) set({ dialog: { kind: 'draft', folderId, ...request } })
  }

  return {
    openRegistryEditor,
    openRowComposer,
    openHelp: () => set({ dialog: { kind: 'help' } }),
    /** Begins a draft while a connected folder is active, else a row of the Core's registry. */
    newAutomation() {
      if (now().drafts.isFolderWorkspace) openDraftComposer({ mode: 'create', seed: {} })
      else openRowComposer()
    },
    editDraft: (draft: WorkspaceAutomation) => openDraftComposer({ mode: 'edit', seed: draft }),
    async duplicate(row: AutomationRow) {
      const { purpose, agentId, draft } = row
      const schedule = wordForRegistry(row.schedule, row)
      const name = `${row.name} (copy)`
      if (draft) {
        const { agent, prompt } = draft
        const seed = { name, agent, schedule: draft.schedule, prompt, purpose: draft.purpose }
        openDraftComposer({ mode: 'create', seed })
      } else if (now().drafts.isFolderWorkspace) {
        const agent = agentId as WorkspaceAutomation['agent']
        openDraftComposer({ mode: 'create', seed: { name, agent, schedule, purpose } })
      } else {
        const { coreRoot } = now().snapshot
        const written = await findWrittenPurpose(coreRoot, purpose)
        openRowComposer({ name, schedule, agentId, purpose: written })
      }
    },
    async draftSaved({ id, name }: WorkspaceAutomation, mode: DraftRequest['mode']) {
      await now().drafts.reload()
      if (mode === 'create') showDraft(id)
      say(`${mode === 'create' ? 'Saved' : 'Updated'} draft ${name}.`)
    },
    rowCreated: (name: string) => set({ createdRowName: name }),
    /** Closes the dialog. A job that was added in it is then shown in the list. */
    closeDialog() {
      const { createdRowName } = get()
      set({ dialog: null, createdRowName: null })
      const created = now().core.rows.find(({ name }) => name === createdRowName)
      if (!created) return
      revealRow(created)
      say(`Added ${created.displayName} — showing its row`)
    },
    toggleDraft: (draft: WorkspaceAutomation) => now().drafts.toggleEnabled(draft),
    deleteDraft: (draft: WorkspaceAutomation) => now().drafts.deleteDraft(draft),
    viewLog: (path: string, label: string) => set({ log: { path, label } }),
    closeLog: () => set({ log: null }),
  }
}
