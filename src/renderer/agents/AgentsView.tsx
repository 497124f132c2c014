import { useEffect, useRef, useState } from 'react'
import { kelvoOS } from '../bridge.ts'
import { useRunningWork } from '../docks/close-guards.ts'
import { pageState } from '../page-state.ts'
import { Page } from '../widgets/Page.tsx'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { useIsCoreAway } from '../workbench/core-connection.ts'
import { useWorkspaceDock } from '../workbench/dock-context.ts'
import { usePanelKeys } from '../workbench/panel-keys.ts'
import { useStore } from '../workbench/store.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import type { ScreenProps } from '../workbench/view.ts'
import styles from './AgentsView.module.css'
import { AgentsContext } from './agents-context.ts'
import { pressAgentsKey } from './agents-keys.ts'
import { createAgentsScreen } from './agents-screen.ts'
import { buildRoster } from './core-link/registry-persona.ts'
import { AgentChatDock } from './dock/AgentChatDock.tsx'
import { AgentProfileScreen } from './profile/AgentProfileScreen.tsx'
import { RosterView } from './roster/RosterView.tsx'
import { useScrollRestore } from './use-scroll-restore.ts'

/** The agents: who they are, what they can do, did and run. */
export function AgentsView({ active, visible, panelId }: ScreenProps) {
  const root = useRef<HTMLDivElement>(null)
  const { onNavigate } = useWorkspaceDock()
  const [screen] = useState(() =>
    createAgentsScreen({ bridge: kelvoOS, storage: pageState, root, onNavigate }),
  )
  useEffect(() => screen.start(), [screen])
  const isCoreAway = useIsCoreAway()
  const wasCoreAway = useRef(isCoreAway)
  useEffect(() => {
    if (wasCoreAway.current === isCoreAway) return
    wasCoreAway.current = isCoreAway
    void screen.probe.recheck()
    void screen.sessions.load()
  }, [screen, isCoreAway])
  usePanelKeys(root, active, (key) => pressAgentsKey(screen, root.current!, key))
  useRunningWork(panelId, () => {
    const { dock } = screen.state.get()
    return dock && screen.dock.isRunning() ? [{ name: dock.name }] : []
  })
  const selectedId = useStore(screen.state, (state) => state.selectedId)
  const mindAgents = useStore(screen.state, (state) => state.probe.mindAgents)
  const selected = buildRoster(mindAgents).find(({ id }) => id === selectedId)
  useScrollRestore(root, selected?.id ?? null)

  return (
    <AgentsContext value={screen}>
      <div ref={root} className={styles.screen}>
        <Page className="agents-page">
          {selected ? <AgentProfileScreen key={selected.id} agent={selected} /> : <RosterView />}
          {/* Always seen, as the dock's sessions begin and end also while the panel is hidden. */}
          <PanelSeenContext value={true}>
            <AgentChatDock active={active} visible={visible} />
          </PanelSeenContext>
        </Page>
        <Toasts toaster={screen.toaster} className={styles.toasts} />
      </div>
    </AgentsContext>
  )
}
