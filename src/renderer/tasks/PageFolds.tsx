import { memo, useContext, useMemo } from 'react'
import { counted } from '../../shared/counted.ts'
import { NotificationsInbox } from '../notifications/NotificationsInbox.tsx'
import { useIsCoreAway } from '../workbench/core-connection.ts'
import { WorkspaceDockContext } from '../workbench/dock-context.ts'
import { ViewScreen } from '../workbench/ViewScreen.tsx'
import type { ScreenProps } from '../workbench/view.ts'
import type { ViewId } from '../workbench/view-ids.ts'
import { PageFold } from './PageFold.tsx'
import { useNotificationsNeedYou } from './use-notifications-need-you.ts'

export const TASKS_FOLD_NOTIFICATIONS_KEY = 'orrelin-os.tasks-fold-notifications.v1'
export const TASKS_FOLD_TEAM_KEY = 'orrelin-os.tasks-fold-team.v1'

interface PageFoldsProps extends ScreenProps {
  onShowTasks: () => void
}

/** Notifications and the screen "Team", folded away below the tasks. */
export const PageFolds = memo(function PageFolds({ onShowTasks, ...props }: PageFoldsProps) {
  const dock = useContext(WorkspaceDockContext)!
  const team = dock.actions.views.find(({ id }) => id === 'team')
  const isCoreAway = useIsCoreAway()
  const { needsYou, total } = useNotificationsNeedYou(props.visible)
  // Where these screens would open "Tasks", this page scrolls up to its queue instead.
  const dockHere = useMemo(() => {
    const { onNavigate } = dock.actions
    const goTo = (id: ViewId) => {
      // The drawer that asks closes first: until then it keeps the focus.
      if (id === 'tasks') requestAnimationFrame(onShowTasks)
      else onNavigate(id)
    }
    return { ...dock, actions: { ...dock.actions, onNavigate: goTo } }
  }, [dock, onShowTasks])
  return (
    <WorkspaceDockContext value={dockHere}>
      <PageFold
        storageKey={TASKS_FOLD_NOTIFICATIONS_KEY}
        label="Notifications"
        summary={
          <>
            {needsYou > 0 && <em>{needsYou} need you</em>}
            {total > 0 && <span>{counted(total, 'event')}</span>}
            {total === 0 && !isCoreAway && <span>no events</span>}
          </>
        }
      >
        {() => <NotificationsInbox />}
      </PageFold>
      <PageFold
        storageKey={TASKS_FOLD_TEAM_KEY}
        label="Team"
        summary={<span>roster and workload</span>}
      >
        {(isOpen) =>
          team && (
            <ViewScreen
              view={team}
              {...props}
              active={props.active && isOpen}
              visible={props.visible && isOpen}
            />
          )
        }
      </PageFold>
    </WorkspaceDockContext>
  )
})
