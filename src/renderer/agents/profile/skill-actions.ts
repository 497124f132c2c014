import type { ItemKey } from '../../../shared/page-state/types.ts'
import type { SkillCatalogItem } from '../../../shared/skills/catalog.ts'
import type { PackInstallResult, SkillInstallResult } from '../../../shared/skills/installs.ts'
import { mergeTexts } from '../../../shared/text-difference.ts'
import { errorMessage } from '../../../shared/values.ts'
import type { Store } from '../../workbench/store.ts'
import { sendWindowEvent } from '../../workbench/window-events.ts'
import type { AgentsScreen } from '../agents-screen.ts'
import type { RosterAgent } from '../core-link/registry-persona.ts'
import type { ProfileState } from './profile-state.ts'
import type { PlannedSkillRow, SkillRow } from './skill-rows.ts'

const FAILURE_MS = 6000

interface SkillParts {
  screen: AgentsScreen
  state: Store<ProfileState>
  agent: RosterAgent
  loadCatalog: () => Promise<void>
}

/** Names the place of unsaved notes in the page state, where they outlive the profile. */
const notesKey = (agentId: string, skillId: string): ItemKey =>
  `orrelin.agents.skillNotes.v1:${agentId}/${skillId}`

/** Installs an agent's skills and keeps the operator's notes on them. */
export function createSkillActions({ screen, state, agent, loadCatalog }: SkillParts) {
  const { bridge, storage, notify, tour, navigation } = screen

  async function workOn(row: SkillRow, work: () => Promise<void>, what: string): Promise<void> {
    if (state.get().busyRowId !== null) return
    state.set({ busyRowId: row.id })
    try {
      await work()
    } catch (error) {
      notify(`${what} failed: ${errorMessage(error)}`, FAILURE_MS)
    }
    state.set({ busyRowId: null })
  }

  function togglePlanned({ id, label }: PlannedSkillRow): void {
    let isPlanned = false
    navigation.changeAgent(agent.id, (setup) => {
      isPlanned = !setup.installed.includes(id)
      const others = setup.installed.filter((other) => other !== id)
      return { ...setup, installed: isPlanned ? [...others, id] : others }
    })
    const what = isPlanned ? 'marked as planned' : 'unmarked'
    navigation.addActivity(agent.id, 'configured', `${label} ${what} (preview)`)
    notify(
      `${label} ${what} — nothing was installed; this Core has no skill files for ${agent.name}`,
    )
  }

  async function readInstalled(skill: SkillCatalogItem) {
    const view = await bridge.openInstalledSkill(skill.agent, skill.id)
    if (!view.ok) throw new Error(view.error || 'Skill is not installed')
    return view
  }

  async function openEditor(skill: SkillCatalogItem): Promise<void> {
    const view = await readInstalled(skill)
    const unsaved = await storage.load(notesKey(skill.agent, skill.id))
    state.set({ editor: { skill, view }, notes: unsaved ?? view.personalization })
  }

  async function install(row: SkillCatalogItem): Promise<void> {
    const answer = await bridge.installAgentSkill(agent.id, row.id)
    if (!answer.ok) throw new Error(answer.error || 'Install failed')
    const children = 'children' in answer ? answer.children.map(({ id }) => id) : []
    navigation.changeAgent(agent.id, (setup) => ({
      ...setup,
      installed: [...new Set([...setup.installed, row.id, ...children])],
    }))
    const told = describeInstall(row, answer)
    navigation.addActivity(agent.id, 'configured', told.activity)
    tour.report('install')
    notify(told.notice)
    await loadCatalog()
    // The skill is installed, whether its notes can be read or not.
    await openEditor({ ...answer.skill, installed: true }).catch(() => {})
  }

  return {
    toggleDetails: (id: string) =>
      state.set({ openRowId: state.get().openRowId === id ? null : id }),

    /** Installs, updates or opens the notes, whichever comes next for the skill. */
    async act(row: SkillRow): Promise<void> {
      if (row.isPlanned) togglePlanned(row)
      else if (row.installed && !row.updateAvailable) {
        await workOn(row, () => openEditor(row), 'Skill open')
      } else await workOn(row, () => install(row), 'Install')
    },

    write(notes: string): void {
      const { skill, view } = state.get().editor!
      state.set({ notes })
      const key = notesKey(skill.agent, skill.id)
      if (notes === view.personalization) storage.remove(key)
      else storage.write(key, notes)
    },

    closeEditor: () => state.set({ editor: null }),

    async save(): Promise<void> {
      const { editor, notes, isSaving } = state.get()
      if (!editor || isSaving) return
      const { skill, view: opened } = editor
      state.set({ isSaving: true })
      try {
        // Another window may have saved notes of its own since.
        const { personalization } = await readInstalled(skill)
        const merged = mergeTexts(opened.personalization, personalization, notes)
        const answer = await bridge.saveSkillPersonalization(skill.agent, skill.id, merged)
        if (!answer.ok) throw new Error(answer.error || 'Save failed')
        const now = state.get()
        if (now.notes === notes) storage.remove(notesKey(skill.agent, skill.id))
        if (now.editor?.skill === skill) state.set({ notes: mergeTexts(notes, merged, now.notes) })
        const activity = `${skill.label} personalization updated`
        navigation.addActivity(agent.id, 'configured', activity)
        tour.report('personalize')
        notify(`${skill.label} personalization saved locally`)
        const view = await readInstalled(skill).catch(() => null)
        if (view && state.get().editor?.skill === skill) state.set({ editor: { skill, view } })
      } catch (error) {
        notify(`Personalization save failed: ${errorMessage(error)}`, FAILURE_MS)
      }
      state.set({ isSaving: false })
    },

    async viewSource({ agent: owner, id, sourceRel }: SkillCatalogItem): Promise<void> {
      const source = await bridge.openAgentSkillSource(owner, id).catch(() => null)
      if (!source?.ok) {
        notify(source?.error || 'Could not open the skill source.', FAILURE_MS)
        return
      }
      const { path, rel, readOnly } = source
      const name = `${id} · ${path.split(/[/\\]/).findLast(Boolean) ?? 'SKILL.md'}`
      sendWindowEvent('orrelin:open-workspace-file', {
        path,
        name,
        rel: rel || sourceRel,
        readOnly,
      })
    },

    /** `what` names the file or folder. */
    async reveal(path: string, what: string): Promise<void> {
      try {
        await bridge.revealPath(path)
        notify(`Revealed ${what} in your file manager`)
      } catch (error) {
        notify(`Reveal failed — ${errorMessage(error)}`, FAILURE_MS)
      }
    },

    async open(path: string, what: string): Promise<void> {
      try {
        // The operator is asked before a program is opened, and may decline.
        const { ok } = await bridge.openPath(path)
        if (ok) notify(`Opened ${what} in your default app`)
      } catch (error) {
        notify(`Open failed — ${errorMessage(error)}`, FAILURE_MS)
      }
    },
  }
}

function describeInstall(
  { label, installed }: SkillCatalogItem,
  answer: SkillInstallResult | PackInstallResult,
): { activity: string; notice: string } {
  const count = 'pack' in answer ? answer.pack.installedCount : 0
  if (count > 0) {
    const what = `${label} installed ${count} skills locally`
    return {
      activity: what,
      notice: `${what} — personalize each without changing the shared base`,
    }
  }
  return {
    activity: `${label} ${installed ? 'refreshed' : 'installed'} locally`,
    notice: `${label} installed locally — personalize it without changing the shared base skill`,
  }
}
