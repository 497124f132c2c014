/*
 * Loads the team's state and lays it out as one page: source chips, summary, lanes, alerts, owners
 * and recent activity, with a drawer, help and toasts on top. TeamPage creates the screen object,
 * whose store and actions the components below reach through TeamScreenContext. The team's data
 * takes another path: useTeamState gives it to Team, which merges the owners once and hands the
 * parts down as props. Whatever opens or closes, such as the chat, drawer, help or quick add, is a
 * field of the screen's store, so a button in one section can open a panel in another.
 */
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { kelvoOS } from '../bridge.ts'
import { useRunningWork } from '../docks/close-guards.ts'
import { Button, IconButton } from '../widgets/Button.tsx'
import { Note } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { useWorkspaceDock } from '../workbench/dock-context.ts'
import { usePanelKeys } from '../workbench/panel-keys.ts'
import { usePrintedKeys } from '../workbench/printed-keys.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import { refreshRequest } from '../workbench/use-request.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { useWindowEvent } from '../workbench/window-events.ts'
import { AlertsSection } from './alerts/AlertsSection.tsx'
import { BoardroomActivity } from './BoardroomActivity.tsx'
import { AgentChatPanel } from './chat/AgentChatPanel.tsx'
import { OwnerWorkloadDrawer } from './drawer/WorkloadDrawer.tsx'
import { TeamHelpPopover } from './help/TeamHelp.tsx'
import { mergeTeamOwners, type TeamOwner } from './owners/merge-owners.ts'
import { OwnersSection } from './owners/OwnersSection.tsx'
import { TeamQuickAddTask } from './QuickAddTask.tsx'
import { SourceChips } from './SourceChips.tsx'
import { LaneBar, Summary } from './Summary.tsx'
import { reveal } from './screen/reveal.ts'
import { TeamScreenContext, useTeamScreen, useTeamScreenState } from './screen/team-context.ts'
import { createTeamScreen, type TeamScreen } from './screen/team-screen.ts'
import { TEAM_STATE_KEY, useTeamState } from './screen/use-team-state.ts'
import { RecentSessions, SESSION_HISTORY_KEY } from './sessions/RecentSessions.tsx'
import { TranscriptPanel } from './sessions/TranscriptPanel.tsx'
import styles from './TeamPage.module.css'

/**
 * Stands in until the first team state arrives, so the sections can count and search the owners
 * without a check for undefined.
 */
const NO_OWNERS: readonly TeamOwner[] = []

/** The Team screen: the open work of people and agents, and what is late, stuck or forgotten. */
export function TeamPage({ active, visible, panelId }: ScreenProps) {
  const { onNavigate } = useWorkspaceDock()
  // Made in a lazy initial state, so there is one screen for as long as the page is mounted; made
  // anew in a render, it would lose the open chat and drawer. It keeps the onNavigate of the first
  // render.
  const [screen] = useState(() =>
    createTeamScreen({
      bridge: kelvoOS,
      onNavigate,
      refresh: () => refreshRequest(TEAM_STATE_KEY),
      // Recent sessions come from a request of their own as well as from the team state, so both
      // are asked again. Neither is awaited.
      refreshSessions() {
        void refreshRequest(TEAM_STATE_KEY)
        void refreshRequest(SESSION_HISTORY_KEY)
      },
    }),
  )
  // Reads the store when called and doesn't subscribe, so a chat that opens causes no render here.
  // An open chat counts as one piece of work under the agent's name; without one the list is
  // empty.
  useRunningWork(panelId, () => {
    const { chat } = screen.state.get()
    return chat ? [{ name: chat.name }] : []
  })
  // Team is a component apart because its hooks read the screen from this context, and a component
  // can't read a context that it provides itself.
  return (
    <TeamScreenContext value={screen}>
      <Team screen={screen} active={active} visible={visible} />
    </TeamScreenContext>
  )
}

interface TeamProps {
  screen: TeamScreen
  active: boolean
  visible: boolean
}

function Team({ screen, active, visible }: TeamProps) {
  const { value: team, error, refresh } = useTeamState()
  // Also while the screen is hidden: it then asks as soon as it is seen again.
  useWindowEvent('orrelin:tasks-changed', refresh)
  // Merged only when a new team state arrives, so the sections get the same array when the page
  // renders for another reason, such as quick add opening.
  const owners = useMemo(() => (team ? mergeTeamOwners(team.owners) : NO_OWNERS), [team])
  const page = useRef<HTMLDivElement>(null)
  const alerts = useRef<HTMLElement>(null)
  const isAddingTask = useTeamScreenState((state) => state.isAddingTask)
  // The answer tells whether the key was used. "?" counts as used even while help is open, but
  // doesn't open it again, so a section that help was opened at stays.
  usePanelKeys(page, active, (key) => {
    if (key !== '?') return false
    if (!screen.state.get().help) screen.openHelp()
    return true
  })
  // A layout effect runs before the browser paints, so the chat buttons don't first appear without
  // their mark for a missing Core. While there is no team state this is false: no Core is reported
  // missing before the agents' source has answered with an error.
  useLayoutEffect(() => screen.state.set({ needsCore: !!team?.errors.agents }), [screen, team])
  // Runs for each new team state, so the step is marked as soon as one counts an open task,
  // wherever that task was added.
  useEffect(() => {
    if (team && team.summary.openTasks > 0) screen.marks.stepDone('task')
  }, [screen, team])

  // The chat panel stands outside the part that needs a team state, so its terminal doesn't depend
  // on one being there. The error note shows only while there is no state; with both, the state is
  // shown.
  return (
    <div ref={page} className={styles.screen}>
      <Page
        title="Team"
        lead="Operating roster for humans, agents, active work, alerts, and recent boardroom activity."
        actions={<HeadActions isAddingTask={isAddingTask} />}
      >
        {error && !team && <Note tone="warning">Team state unavailable ({error.message}).</Note>}
        {team && <SourceChips team={team} />}
        {isAddingTask && <TeamQuickAddTask />}
        <AgentChatPanel active={active} visible={visible} />
        <Summary
          team={team}
          humans={owners.filter(({ kind }) => kind === 'human').length}
          onAlerts={() => reveal(alerts.current, 'article')}
        />
        {team && (
          <>
            <LaneBar counts={team.laneCounts} />
            <div className={styles.work}>
              <AlertsSection ref={alerts} alerts={team.alerts} owners={owners} />
              <div className={styles.owners}>
                <OwnersSection owners={owners} />
              </div>
              <div className={styles.activity}>
                <TranscriptPanel />
                <BoardroomActivity posts={team.recentActivity.boardroom} />
                <RecentSessions recent={team.recentActivity.sessions} />
              </div>
            </div>
          </>
        )}
      </Page>
      <Overlays owners={owners} />
    </div>
  )
}

function HeadActions({ isAddingTask }: { isAddingTask: boolean }) {
  const { state, openHelp } = useTeamScreen()
  const { isAsking, refresh } = useTeamState()
  // Reduced to a boolean because the button only needs to know whether help is open, not at which
  // section.
  const isHelpOpen = useTeamScreenState(({ help }) => help !== null)
  const print = usePrintedKeys()
  return (
    <div className={styles.actions}>
      <Button
        aria-expanded={isAddingTask}
        onClick={() => state.set({ isAddingTask: !isAddingTask })}
      >
        + Task
      </Button>
      <IconButton
        label={print('How Team works (Shift+/)')}
        aria-expanded={isHelpOpen}
        onClick={() => openHelp()}
      >
        ?
      </IconButton>
      <Button className={styles.refresh} onClick={() => void refresh()}>
        {isAsking ? 'Loading...' : 'Refresh'}
      </Button>
    </div>
  )
}

/** The drawer follows the state: an owner may have gained a name or tasks since it opened. */
function Overlays({ owners }: { owners: readonly TeamOwner[] }) {
  const { toaster } = useTeamScreen()
  const { help, drawer } = useTeamScreenState((state) => state)
  const owner = drawer?.kind === 'owner' ? drawer.owner : undefined
  // The drawer's state holds the owner as it was when clicked. The entry with the same id in the
  // latest list wins, so an owner opened with 2 tasks shows 3 after a refresh; one that has left
  // the list stays as it was.
  const current = owner && (owners.find(({ id }) => id === owner.id) ?? owner)
  // The owner's id as key gives each owner a fresh drawer, so nothing typed or scrolled for one
  // carries over to the next. Toasts are shown here only while no drawer is open.
  return (
    <>
      {drawer && (
        <OwnerWorkloadDrawer
          key={owner?.id}
          target={current ? { kind: 'owner', owner: current } : drawer}
        />
      )}
      {help && <TeamHelpPopover section={help.section} />}
      {!drawer && <Toasts toaster={toaster} />}
    </>
  )
}
