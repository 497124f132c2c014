// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type {
  AutomationImportResult,
  WorkspaceAutomation,
} from '../../../shared/automations/types.ts'
import type { WorkspaceRecord } from '../../../shared/workspaces/types.ts'
import type { DraftRequest } from '../state/monitor-state.ts'
import {
  describeImportResult,
  useWorkspaceAutomationDrafts,
  type WorkspaceAutomationDrafts,
} from '../state/use-drafts.ts'
import { checkDraft, openDraftForm, saveDraft } from './draft-form.ts'
import { newDraftId } from './new-draft-id.ts'
import { openSchedule } from './schedule-form.ts'

const os = vi.hoisted(() => ({
  listAutomations: vi.fn(),
  setAutomationEnabled: vi.fn(),
  saveAutomation: vi.fn(),
  importAutomations: vi.fn(),
  onWorkspaceFilesChanged: vi.fn(),
}))
vi.mock('../../bridge.ts', () => ({ kelvoOS: os }))

const DRAFT = { id: 'brief', name: 'Brief', enabled: false } as WorkspaceAutomation
const IMPORTED: AutomationImportResult = {
  ok: true,
  imported: 3,
  total: 3,
  skipped: 0,
  left: 0,
  bySource: { automationsMd: 1, plist: 0, githubActions: 0, crontab: 2, packageJson: 0 },
  written: [],
}

let root: Root
let drafts: WorkspaceAutomationDrafts
const say = vi.fn()

function Holder({ id }: { id: string }) {
  const workspace = { id, path: `/business/${id}`, builtin: false } as WorkspaceRecord
  drafts = useWorkspaceAutomationDrafts(workspace, true, say)
  return null
}

const show = (id: string) => act(async () => root.render(<Holder id={id} />))

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  os.listAutomations.mockImplementation(async (id: string) => ({
    ok: true,
    automations: [{ ...DRAFT, purpose: id }],
  }))
  root = createRoot(document.createElement('div'))
})
afterEach(() => {
  act(() => root.unmount())
  vi.clearAllMocks()
})

test('what comes late of one folder says nothing in the next', async () => {
  let answer = (_result: AutomationImportResult) => {}
  os.importAutomations.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await show('shop')
  await act(async () => void drafts.runImport())
  expect(drafts.importing).toBe(true)
  await show('studio')
  await act(async () => answer(IMPORTED))
  expect(drafts).toMatchObject({
    importing: false,
    importNote: null,
    items: [{ purpose: 'studio' }],
  })
  expect(say.mock.calls).toEqual([[expect.stringContaining('Importing')]])
})

test('a switch shows its new state at once, and what is stored when that failed', async () => {
  let answer = (_result: object) => {}
  os.setAutomationEnabled.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await show('kiln')
  await act(async () => void drafts.toggleEnabled(drafts.items[0]!))
  await act(async () => void drafts.toggleEnabled(drafts.items[0]!))
  expect(drafts).toMatchObject({ busyId: 'brief', items: [{ enabled: true }] })
  await act(async () => answer({ ok: false, error: 'disk is full' }))
  expect(drafts).toMatchObject({
    busyId: null,
    items: [{ enabled: false }],
    actionError: 'disk is full',
  })
  expect(os.setAutomationEnabled).toHaveBeenCalledOnce()
})

test.each([
  ['/shop/.orrelin/automations', 2],
  ['/shop', 2],
  ['/shop/src', 1],
])('a draft that an agent writes shows at once: a change in %s', async (folder, times) => {
  os.listAutomations.mockResolvedValue({ ok: true, automations: [], root: '/shop' })
  await show(`agents${folder}`)
  await act(async () => os.onWorkspaceFilesChanged.mock.lastCall?.[0]({ folder }))
  expect(os.listAutomations).toHaveBeenCalledTimes(times)
})

test('an import says what it found', () => {
  expect(describeImportResult(IMPORTED).text).toBe(
    'Imported 3 automations: 2 from crontab, 1 from your registry. All disabled. Review and enable the ones you want.',
  )
  expect(describeImportResult({ ...IMPORTED, imported: 0, skipped: 2 }).text).toBe(
    'No new automations found in this folder. 2 already in this workspace were left as they are. Ask Oskin to suggest some, or add one yourself.',
  )
})

const CREATE: DraftRequest = { mode: 'create', seed: { schedule: 'manual, on Mondays' } }
const form = (name: string, request = CREATE) => ({ ...openDraftForm(request), name })

test.each([
  ['  ', 'Name is required.'],
  ['!?', 'Name needs at least one letter or number to form a valid id.'],
  ['Brief!', 'An automation with the id "brief" already exists. Pick a different name.'],
  ['a'.repeat(201), 'Name must be 200 characters or fewer.'],
  [` ${'a'.repeat(200)} `, undefined],
])('the name %j of a new draft', (name, error) => {
  expect(checkDraft(form(name), CREATE, [DRAFT]).name).toBe(error)
})

test.each([
  ['請求書を送る', 'automation-2'],
  ['日次レポート', 'automation'],
  ['Automation', 'automation-2'],
  ['Rechnungen Möller', 'rechnungen-m-ller-2'],
  ['Rechnungen Mu\u0308ller!', 'rechnungen-m-ller'],
  ['Öl', 'l'],
])('the name "%s" beside those of other scripts gives the id %s', (name, id) => {
  const drafts = [
    { id: 'automation', name: '日次レポート' },
    { id: 'rechnungen-m-ller', name: 'Rechnungen Müller' },
  ]
  expect(newDraftId(name, drafts)).toBe(id)
  const isTaken = drafts.some((draft) => draft.id === id)
  expect(checkDraft(form(name), CREATE, drafts).name !== undefined).toBe(isTaken)
})

test('an emptied interval is the usual one, and 0 minutes are none', async () => {
  os.saveAutomation.mockImplementation(async (automation) => ({ ok: true, automation }))
  const every = (minutes: string) => {
    const { picker } = openSchedule('', 'interval')
    return { ...form('New'), schedule: { picker: { ...picker, minutes }, written: null } }
  }
  expect(checkDraft(every('0'), CREATE, []).schedule).toBeDefined()
  expect(checkDraft(every(''), CREATE, []).schedule).toBeUndefined()
  expect(await saveDraft(every(''), CREATE, 'shop')).toMatchObject({ schedule: 'every 15 min' })
})

test('a new draft never takes the place of another, and keeps the words it came with', async () => {
  os.saveAutomation.mockImplementation(async (automation) => ({ ok: true, automation }))
  await expect(saveDraft(form('Brief'), CREATE, 'shop')).rejects.toThrow('already exists')
  os.listAutomations.mockResolvedValueOnce({ ok: false, error: 'no right' })
  await expect(saveDraft(form('New'), CREATE, 'shop')).rejects.toThrow('no right')
  expect(os.saveAutomation).not.toHaveBeenCalled()
  expect(await saveDraft(form(' New '), CREATE, 'shop')).toMatchObject({
    id: 'new',
    name: 'New',
    enabled: true,
    schedule: 'manual, on Mondays',
  })
  const edit: DraftRequest = { mode: 'edit', seed: DRAFT }
  expect(await saveDraft(form('Renamed', edit), edit, 'shop')).toMatchObject({
    id: 'brief',
    enabled: false,
  })
})

test('what another window changed in a draft outlives that this one saves it', async () => {
  os.saveAutomation.mockImplementation(async (automation) => ({ ok: true, automation }))
  const seed = { ...DRAFT, schedule: 'manual', prompt: 'Read the mail.', purpose: '' }
  const theirs = {
    ...seed,
    enabled: true,
    purpose: 'Mornings',
    prompt: 'Read the mail.\nBe brief.',
  }
  os.listAutomations.mockResolvedValueOnce({ ok: true, automations: [theirs] })
  const edit: DraftRequest = { mode: 'edit', seed }
  const own = { ...form('Renamed', edit), prompt: 'Then read the mail.' }
  expect(await saveDraft(own, edit, 'shop')).toMatchObject({
    name: 'Renamed',
    enabled: true,
    purpose: 'Mornings',
    prompt: 'Then read the mail.\nBe brief.',
  })
})
