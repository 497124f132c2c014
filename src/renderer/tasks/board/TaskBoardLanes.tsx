import { type DragEvent, type KeyboardEvent, useRef, useState } from 'react'
import {
  boardLaneMovePatch,
  TASK_BOARD_LANES,
  type TaskBoardLane,
} from '../../../shared/tasks/board-lanes.ts'
import type { TaskRecord } from '../../../shared/tasks/types.ts'
import { classNames } from '../../widgets/class-names.ts'
import type { Say } from '../../workbench/toaster.ts'
import type { BoardColumns, TaskFamily } from '../queue/queue-view.ts'
import type { TaskQueue } from '../store/use-task-store.ts'
import { BoardCards } from './BoardCards.tsx'
import { moveBetweenCards } from './card-keys.ts'
import styles from './TaskBoard.module.css'
import { TaskLaneComposer } from './TaskLaneComposer.tsx'

interface TaskBoardLanesProps extends TaskFamily {
  queue: TaskQueue
  laneTasks: BoardColumns
  todayKey: string
  announce: Say
  onOpenDetail: (id: string) => void
}

export function TaskBoardLanes(props: TaskBoardLanesProps) {
  const { queue, laneTasks, todayKey, announce, onOpenDetail, rollups, titles } = props
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const [overLane, setOverLane] = useState<TaskBoardLane | null>(null)
  const [composerLane, setComposerLane] = useState<TaskBoardLane | null>(null)
  // The click that ends a drag must not open the card.
  const isDragging = useRef(false)

  async function move(id: string, lane: (typeof TASK_BOARD_LANES)[number]): Promise<void> {
    const task = queue.tasks.find((each) => each.id === id)
    const change = task && boardLaneMovePatch(task, lane.key)
    if (!change) return
    const isMoved = await queue.updateTask(id, change.patch, change.tags)
    if (isMoved) announce(`Moved to ${lane.label}: ${task.title}`)
  }

  function onDragStart(event: DragEvent, task: TaskRecord): void {
    event.dataTransfer.setData('text/plain', task.id)
    event.dataTransfer.effectAllowed = 'move'
    isDragging.current = true
    setDraggedId(task.id)
  }

  function endDrag(): void {
    setDraggedId(null)
    setOverLane(null)
    setTimeout(() => {
      isDragging.current = false
    })
  }

  return (
    <section
      aria-label="Task board lanes"
      className={styles.board}
      onKeyDown={(event: KeyboardEvent) => moveBetweenCards(event.nativeEvent)}
    >
      {TASK_BOARD_LANES.map((lane) => {
        const { key, label, hint } = lane
        const tasks = laneTasks.get(key) ?? []
        const isComposing = composerLane === key
        return (
          <section
            key={key}
            aria-label={`${label} lane`}
            data-lane={key}
            className={classNames(styles.lane, overLane === key && styles.over)}
            onDragOver={(event) => {
              event.preventDefault()
              event.dataTransfer.dropEffect = 'move'
              setOverLane(key)
            }}
            onDragLeave={({ currentTarget, relatedTarget }) => {
              if (currentTarget.contains(relatedTarget as Node | null)) return
              setOverLane((over) => (over === key ? null : over))
            }}
            onDrop={(event) => {
              event.preventDefault()
              const id = event.dataTransfer.getData('text/plain') || draggedId
              // Not left to `dragend`, which may never come: the card is drawn anew in another lane.
              endDrag()
              if (id) void move(id, lane)
            }}
          >
            <header title={hint}>
              <h3>{label}</h3>
              <span className={styles.count}>{tasks.length}</span>
              {key !== 'done' && (
                <button
                  type="button"
                  className={styles.add}
                  aria-label={`Add task to ${label}`}
                  aria-expanded={isComposing}
                  // Else the press would blur and so close the field, and the click open it again.
                  onMouseDown={(event) => event.preventDefault()}
                  onClick={() => setComposerLane(isComposing ? null : key)}
                >
                  +
                </button>
              )}
            </header>
            {isComposing && (
              <TaskLaneComposer
                lane={key}
                queue={queue}
                announce={announce}
                onDone={() => setComposerLane(null)}
              />
            )}
            {tasks.length === 0 && !isComposing && (
              <p>{key === 'done' ? 'Nothing shipped this week yet' : 'Drop tasks here'}</p>
            )}
            <BoardCards
              tasks={tasks}
              todayKey={todayKey}
              draggedId={draggedId}
              rollups={rollups}
              titles={titles}
              onDragStart={onDragStart}
              onDragEnd={endDrag}
              onOpen={(id) => {
                if (!isDragging.current) onOpenDetail(id)
              }}
              onToggleDone={(task) =>
                void (task.status === 'done' ? queue.reopenTask(task) : queue.completeTask(task))
              }
            />
          </section>
        )
      })}
    </section>
  )
}
