import { useCallback, useMemo, useRef, useState } from 'react'
import { localDateKey } from '../../shared/tasks/date-labels.ts'
import { compareTasks } from '../../shared/tasks/order.ts'
import { localNoon, taskDueDateKey } from '../../shared/tasks/pacific-dates.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { kelvoOS } from '../bridge.ts'
import { Button } from '../widgets/Button.tsx'
import { useClock } from '../widgets/clock.ts'
import { formatRelativeAge } from '../widgets/formatters.ts'
import { scrollBehavior } from '../widgets/motion.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { Page } from '../widgets/Page.tsx'
import { useWorkbench, useWorkspaceDock } from '../workbench/dock-context.ts'
import { useStore } from '../workbench/store.ts'
import { Toasts } from '../workbench/Toasts.tsx'
import { createToaster } from '../workbench/toaster.ts'
import { useRequest } from '../workbench/use-request.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { activeWorkspaceId } from '../workbench/workbench-state.ts'
import { PageFolds } from './PageFolds.tsx'
import { useTodayKey } from './parts/today-key.ts'
import { doneToday } from './queue/queue-view.ts'
import { type TasksQueueHandle, TasksQueuePanel } from './queue/TasksQueuePanel.tsx'
import { storedViewPrefs } from './queue/view-preferences.ts'
import { useTaskStore } from './store/use-task-store.ts'
import styles from './TasksCalendarPage.module.css'
import { handToAgent, taskFolder } from './task-hand-over.ts'
import { CalendarColumn } from './today/CalendarColumn.tsx'
import { partEvents } from './today/day-events.ts'
import { TodayPlanSection } from './today/TodayPlanSection.tsx'
import { useEventActions } from './today/use-event-actions.ts'
import { useTasksCalendar } from './today/use-tasks-calendar.ts'
import { TaskSuggestionsSection } from './triage/TaskSuggestionsSection.tsx'
import { useTriage } from './triage/use-triage.ts'

const LONG_DAY = new Intl.DateTimeFormat(undefined, {
  weekday: 'long',
  month: 'long',
  day: 'numeric',
})

const TOAST_MS = 3200

/** The operator's day: the queue, beside it the meetings and what may become a task. */
export function TasksCalendarPage(props: ScreenProps) {
  const { active, visible } = props
  const { onNavigate, onOpenTerminalAtPath } = useWorkspaceDock()
  const coreRoot = useWorkbench(({ snapshot }) => snapshot?.repo.root ?? '')
  const roots = useWorkbench(({ snapshot }) => snapshot?.security.approvedRoots ?? [])
  const workspaceId = useWorkbench(activeWorkspaceId)
  const [toaster] = useState(() => createToaster(TOAST_MS))
  const announce = toaster.say
  const queue = useTaskStore(announce, visible)
  const calendar = useTasksCalendar()
  const boardMode = useStore(storedViewPrefs, (prefs) => prefs.boardMode)
  const [isCalendarExplained, setCalendarExplained] = useState(false)
  const parents = useRequest('tasks-parent-supported', kelvoOS.tasksParentSupported)
  const todayKey = useTodayKey()
  const panel = useRef<TasksQueueHandle>(null)
  const board = useRef<HTMLDivElement>(null)
  const calendarColumn = useRef<HTMLElement>(null)
  const triage = useTriage(queue, announce)
  const eventActions = useEventActions(queue.addTask, announce)

  const { openTasks, doneTasks, lastTaskRefreshAt } = queue
  const lastRead = useClock(() =>
    lastTaskRefreshAt ? `Last read ${formatRelativeAge(lastTaskRefreshAt)}` : '',
  )
  const today = useClock(() => localDateKey(Date.now()))
  const events = useMemo(
    () => partEvents(calendar.report?.calendar.items ?? [], localNoon(today)!),
    [calendar.report, today],
  )
  const dueTasks = useMemo(
    () =>
      openTasks
        .filter((task) => (taskDueDateKey(task.due) ?? '9999') <= todayKey)
        .sort(compareTasks),
    [openTasks, todayKey],
  )
  const doneCount = useMemo(() => doneToday(doneTasks, todayKey).count, [doneTasks, todayKey])

  async function refresh(): Promise<void> {
    const answered = await Promise.all([calendar.load(), queue.load()])
    if (answered.every(Boolean)) announce('Refreshed — queue and calendar')
  }

  function showNewTask(): void {
    panel.current?.focusQuickAdd()
    board.current?.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() })
  }

  const showTasks = useCallback(() => panel.current?.reveal(), [])

  function explainCalendar(): void {
    setCalendarExplained(true)
    requestAnimationFrame(() =>
      calendarColumn.current?.scrollIntoView({ block: 'start', behavior: scrollBehavior() }),
    )
  }

  function openTerminal(task: TaskRecord): void {
    const folder = taskFolder(task, coreRoot, roots)
    if (folder) onOpenTerminalAtPath(folder)
  }

  function openChat(task: TaskRecord): void {
    if (handToAgent(task, workspaceId)) onNavigate('boardroom')
  }

  return (
    <div className={styles.screen}>
      <Page
        title="Tasks"
        lead={LONG_DAY.format(localNoon(today)!)}
        className={styles.content}
        actions={
          <div className={styles.actions}>
            <Button look="primary" onClick={showNewTask}>
              + New task
            </Button>
            <Button disabled={calendar.isLoading} title={lastRead} onClick={() => void refresh()}>
              {calendar.isLoading ? 'Loading…' : 'Refresh'}
            </Button>
          </div>
        }
      >
        {calendar.error && <ErrorNote message={calendar.error} />}
        <div className={styles.day} data-layout={boardMode}>
          <div className={styles.plan}>
            <TodayPlanSection
              ready={queue.loadedOnce && (calendar.report !== null || !calendar.isLoading)}
              events={events.today}
              calendar={calendar.report?.calendar}
              dueTasks={dueTasks}
              doneCount={doneCount}
              todayKey={todayKey}
              onComplete={(task) => void queue.completeTask(task)}
              onReveal={(id) => panel.current?.revealRow(id)}
              onConnect={explainCalendar}
              {...eventActions}
            />
          </div>
          <div className={styles.queue}>
            <TasksQueuePanel
              ref={panel}
              active={active}
              queue={queue}
              boardRef={board}
              announce={announce}
              onOpenTaskTerminal={openTerminal}
              onOpenTaskChat={openChat}
              parentSupported={parents.value?.supported ?? false}
            />
          </div>
          <div className={styles.rest}>
            {triage.visible.length + triage.hidden.length + triage.receipts.length > 0 && (
              <TaskSuggestionsSection {...triage} />
            )}
            <CalendarColumn
              ref={calendarColumn}
              calendar={calendar.report?.calendar}
              laterEvents={events.later}
              detailsOpen={isCalendarExplained}
              onToggleDetails={setCalendarExplained}
              {...eventActions}
            />
          </div>
        </div>
        <PageFolds {...props} onShowTasks={showTasks} />
      </Page>
      <Toasts toaster={toaster} className={styles.toasts} />
    </div>
  )
}
