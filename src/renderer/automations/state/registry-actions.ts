import { DEFINITION_GUIDE } from '../../../shared/automations/definition-guide.ts'
import { counted } from '../../../shared/counted.ts'
import { isGone } from '../../../shared/failure.ts'
import { AUTOMATIONS_MD_TEMPLATE } from '../../../shared/schedules/starter-registry.ts'
import { errorMessage } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'
import { openChatRoom, storeWorkHandoff } from '../../workbench/chat-hand-off.ts'
import { refreshRequest } from '../../workbench/use-request.ts'
import { writeHealthDigest } from '../model/digest.ts'
import type { AutomationRow } from '../model/rows.ts'
import type { MonitorParts } from './monitor-parts.ts'
import { storedAcks } from './monitor-state.ts'
import { probeKey, probeRegistry, readRegistry } from './registry-file.ts'

const COPIED_MS = 2000
const COPIED: Record<string, string> = {
  template: 'Starter template',
  path: 'Registry path',
  digest: 'Health digest',
  name: 'Automation name',
  sched: 'Schedule',
}

const AUTOMATIONS_SETUP_PROMPT =
  "Help me set up automations for this workspace. First check whether it already has automations: if it does, import them with the deterministic importer and tell me what you found; if not, ask me what I'd like to automate and walk me through creating each one. Keep them disabled for me to review."

/** The agent works in a terminal: it has neither the app's buttons nor its forms. */
const AUTOMATIONS_SETUP_NOTES = `The importer is “Import existing” on the Automations screen: ask me to press it. Definitions live in \`.orrelin/automations/\`, one \`<id>.json\` each. ${DEFINITION_GUIDE}`

/** What reaches beyond the list: the registry's file, the clipboard, the desktop and the chat. */
export function createRegistryActions(parts: MonitorParts) {
  const { store, now, refreshSnapshot, say } = parts
  const { get, set } = store
  let flash: ReturnType<typeof setTimeout> | undefined

  async function copy(key: string, text: string): Promise<boolean> {
    try {
      await navigator.clipboard.writeText(text)
    } catch {
      set({
        actionError: 'Clipboard unavailable — open the help dialog and copy the template manually.',
      })
      return false
    }
    clearTimeout(flash)
    flash = setTimeout(() => set({ copiedKey: null }), COPIED_MS)
    set({ copiedKey: key })
    say(`${COPIED[key.split(':')[0]!]} copied to clipboard`)
    return true
  }

  /** Runs a request whose failure has no place of its own to show. */
  async function attempt(request: () => Promise<unknown>): Promise<void> {
    try {
      await request()
    } catch (error) {
      set({ actionError: errorMessage(error) })
    }
  }

  return {
    async copyTemplate() {
      if (await copy('template', AUTOMATIONS_MD_TEMPLATE)) set({ templateCopied: true })
    },
    copyPath: (path: string) => copy('path', path),
    copyName: ({ id, name }: AutomationRow) => copy(`name:${id}`, name),
    copySchedule: ({ id, schedule }: AutomationRow) => copy(`sched:${id}`, schedule),
    copyDigest() {
      const { rows, times } = now()
      return copy('digest', writeHealthDigest(rows, times, storedAcks.get(), Date.now()))
    },
    clearActionError: () => set({ actionError: null }),

    revealCore: () => attempt(() => kelvoOS.revealPath(now().snapshot.coreRoot)),
    editInCursor: () =>
      attempt(async () => {
        const registry = await readRegistry(now().snapshot.coreRoot).catch((error) => {
          if (!isGone(error)) throw error
        })
        if (registry) await kelvoOS.openInCursor(registry.path)
        // The registry's dialog tells how to make one.
        else set({ dialog: { kind: 'registry', jumpTo: null } })
      }),
    async refresh() {
      if (get().refreshing) return
      set({ refreshing: true })
      await refreshSnapshot()
      set({ refreshing: false })
      say('Snapshot refreshed')
    },
    async recheckRegistry() {
      if (get().recheck === 'pending') return
      set({ recheck: 'pending' })
      say('Checking for AUTOMATIONS.md…')
      const probe = await probeRegistry(now().snapshot.coreRoot)
      set({ recheck: probe })
      say(describeProbe(probe))
      if (probe.found) await refreshSnapshot()
      // The rest of the screen may still tell of a file that is gone.
      else await refreshRequest(probeKey(now().snapshot.coreRoot))
    },

    /** Opens the chat with a brief that the operator sends from there. */
    setUpWithOskin() {
      const brief = `${AUTOMATIONS_SETUP_PROMPT}\n\n${AUTOMATIONS_SETUP_NOTES}`
      storeWorkHandoff('oskin', now().drafts.folderId, brief)
      openChatRoom('oskin')
      say('Opening Oskin to set up automations together.')
      parts.openBoardroom()
    },
  }
}

function describeProbe({ found, tableLines }: { found: boolean; tableLines: number }): string {
  if (!found) return 'AUTOMATIONS.md is still missing'
  if (tableLines === 0) return 'Found AUTOMATIONS.md — it has no table rows yet'
  return `Found AUTOMATIONS.md — ${counted(tableLines, 'table line')} detected`
}
