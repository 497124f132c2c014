import { tasksDateKey } from '../../../shared/tasks/pacific-dates.ts'
import { useClock } from '../../widgets/clock.ts'

export function useTodayKey(): string {
  return useClock(() => tasksDateKey())
}
