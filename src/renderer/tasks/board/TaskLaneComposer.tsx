import { boardLaneNewTaskFields, type TaskBoardLane } from '../../../shared/tasks/board-lanes.ts'
import type { Say } from '../../workbench/toaster.ts'
import { TaskTitleComposer } from '../parts/TaskTitleComposer.tsx'
import type { TaskQueue } from '../store/use-task-store.ts'

interface TaskLaneComposerProps {
  lane: TaskBoardLane
  queue: Pick<TaskQueue, 'addTask'>
  announce: Say
  onDone: () => void
}

export function TaskLaneComposer({ lane, ...rest }: TaskLaneComposerProps) {
  return (
    <TaskTitleComposer
      label={`New task in ${lane} lane`}
      placeholder="Task title"
      fields={boardLaneNewTaskFields(lane)}
      created="Task created"
      {...rest}
    />
  )
}
