import { useMemo, useRef, useState } from 'react'
import { Virtualizer } from 'virtua'
import type { TeamMember } from '../../../shared/tasks/types.ts'
import { TEAM_LANES, type TeamLane } from '../../../shared/team/lanes.ts'
import type { PersonaCatalogEntry } from '../../personas/persona.ts'
import { useTodayKey } from '../../tasks/parts/today-key.ts'
import { useRowFocus } from '../../tasks/queue/use-row-focus.ts'
import { Button } from '../../widgets/Button.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ListItem } from '../../widgets/ListItem.tsx'
import { Note } from '../../widgets/Note.tsx'
import { useStableActions } from '../../widgets/stable-actions.ts'
import { ToggleGroup } from '../../widgets/ToggleGroup.tsx'
import { Toasts } from '../../workbench/Toasts.tsx'
import { memberLabel, useTeamMembers } from '../../workbench/team-members.ts'
import { ChatButton } from '../chat/ChatButton.tsx'
import { TEAM_LANE_INFO } from '../lane-words.ts'
import { KindBadge } from '../owners/KindBadge.tsx'
import { OWNER_KIND_LABELS } from '../owners/merge-owners.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import type { TeamDrawerTarget } from '../screen/team-parts.ts'
import styles from './Drawer.module.css'
import { CapacityNote, NothingOpen, Skeleton } from './DrawerNotes.tsx'
import { DrawerSessions } from './DrawerSessions.tsx'
import { DrawerTaskRow } from './DrawerTaskRow.tsx'
import { useDrawerTasks } from './use-drawer-tasks.ts'

const ROW_HEIGHT = 88
const NOBODY: readonly TeamMember[] = []
const STORES = { supabase: 'shared store', local: 'local file on this Mac' } as const

/** The open work of one owner or one lane, to be settled on the spot. */
export function OwnerWorkloadDrawer({ target }: { target: TeamDrawerTarget }) {
  const { state, toaster, chat, closeDrawer, onNavigate } = useTeamScreen()
  const todayKey = useTodayKey()
  const { tasks, counts, backend, error, refresh } = useDrawerTasks(target, todayKey)
  const members = useTeamMembers() ?? NOBODY
  const ownerOptions = useMemo(
    () => members.map((member) => ({ id: member.id, name: memberLabel(member, members) })),
    [members],
  )
  const [lane, setLane] = useState<TeamLane | 'all'>(target.kind === 'lane' ? target.lane : 'all')
  const list = useRef<HTMLDivElement>(null)
  const shown = useMemo(
    () => tasks?.filter((each) => lane === 'all' || each.lane === lane),
    [tasks, lane],
  )
  const order = useMemo(() => (shown ?? []).map(({ task }) => task.id), [shown])
  const focus = useRowFocus(order, list)
  const owner = target.kind === 'owner' ? target.owner : null
  const { title, about } = wordsOf(target)

  async function openChat(persona: PersonaCatalogEntry, brief?: string): Promise<void> {
    const { drawer } = state.get()
    // Why a chat can't be opened is said on the page behind the drawer.
    if (!brief || state.get().needsCore) closeDrawer()
    await chat.open(persona, brief)
    // Another drawer may have been opened meanwhile.
    if (state.get().drawer === drawer) closeDrawer()
  }

  function leaveFor(view: 'tasks'): void {
    closeDrawer()
    onNavigate(view)
  }

  const actions = useStableActions({
    onChat: openChat,
    onFocus: focus.setFocusedRow,
    registerRef: focus.registerRef,
  })
  const keptMounted = focus.focusedRow === null ? [] : [order.indexOf(focus.focusedRow)]

  return (
    <Dialog
      label={`${title} — open work`}
      onClose={closeDrawer}
      width={560}
      className={styles.drawer}
    >
      <header className={styles.head}>
        <div>
          <h2>
            {title}
            {owner && <KindBadge owner={owner} />}
          </h2>
          <p>{about}</p>
        </div>
        {owner?.persona && (
          <ChatButton
            persona={owner.persona}
            label="Chat"
            look="plain"
            onOpen={() => void openChat(owner.persona!)}
          />
        )}
        <Button aria-label="Close drawer" onClick={closeDrawer}>
          Close
        </Button>
      </header>
      <ToggleGroup
        label="Filter by lane"
        className={styles.lanes}
        options={[
          { id: 'all' as const, label: 'All', count: tasks?.length ?? 0 },
          ...TEAM_LANES.map((id) => ({ id, label: TEAM_LANE_INFO[id].label, count: counts[id] })),
        ]}
        chosen={lane}
        onChoose={setLane}
      />
      {owner && <CapacityNote owner={owner} />}
      {error && (
        <Note tone="bad" action={<Button onClick={() => void refresh()}>Retry</Button>}>
          {error.message}
        </Note>
      )}
      <div ref={list} className={styles.list}>
        {!shown && !error && <Skeleton />}
        {shown && (
          <Virtualizer
            as="ul"
            item={ListItem}
            scrollRef={list}
            data={shown}
            itemSize={ROW_HEIGHT}
            keepMounted={keptMounted}
          >
            {({ task, lane: taskLane }) => (
              <DrawerTaskRow
                key={task.id}
                task={task}
                lane={taskLane}
                todayKey={todayKey}
                members={members}
                ownerOptions={ownerOptions}
                showsOwner={owner === null}
                persona={owner?.persona}
                {...actions}
              />
            )}
          </Virtualizer>
        )}
        {shown?.length === 0 && <NothingOpen owner={owner} lane={lane} />}
      </div>
      {owner?.persona && <DrawerSessions agentId={owner.persona.id} />}
      <footer className={styles.foot}>
        <span data-backend={backend}>Store: {backend ? STORES[backend] : 'connecting…'}</span>
        <Button onClick={() => leaveFor('tasks')}>Open in Tasks</Button>
      </footer>
      {/* Behind a dialog, screen readers don't hear the page's own toasts. */}
      <Toasts toaster={toaster} className={styles.toasts} />
    </Dialog>
  )
}

function wordsOf(target: TeamDrawerTarget): { title: string; about: string } {
  if (target.kind === 'owner') {
    const { label, kind, role, status } = target.owner
    const about =
      kind === 'queue' ? 'Triage queue — assign work to an owner' : role || OWNER_KIND_LABELS[kind]
    return { title: label, about: status ? `${about} · ${status}` : about }
  }
  if (target.lane === 'all') {
    const about = 'Every open task across owners — filter by lane below'
    return { title: 'All open work', about }
  }
  const { label, description } = TEAM_LANE_INFO[target.lane]
  return { title: `${label} lane`, about: description }
}
