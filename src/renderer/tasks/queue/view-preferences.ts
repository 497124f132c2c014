import { record, records, text } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

/** How the operator last looked at the tasks. Stored texts may be damaged or of another version. */

const TASKS_VIEW_KEY = 'orrelin.tasks.view.v1'
const TASK_SAVED_VIEWS_KEY = 'orrelin.tasks.savedviews.v1'

export const TASK_VIEW_LANE_FILTERS = ['today', 'blocked', 'upcoming', 'unscheduled'] as const
type LaneFilter = (typeof TASK_VIEW_LANE_FILTERS)[number]

export interface TaskViewPrefs {
  shippedOpen: boolean
  /** This and both lane fields belong to other releases: they are kept, and nothing goes by them. */
  runwayOpen: boolean
  laneFilter: 'all' | LaneFilter
  /** An owner's label, or "all". */
  ownerFilter: string
  collapsedLanes: LaneFilter[]
  boardMode: 'groups' | 'lanes'
  kindFilter: 'all' | 'agent' | 'human'
}

export interface SavedTaskView {
  name: string
  boardMode: TaskViewPrefs['boardMode']
  kindFilter: TaskViewPrefs['kindFilter']
  ownerFilter: string
  query: string
}

const MOST_SAVED_VIEWS = 20
const LONGEST_VIEW_NAME = 40

const isLaneFilter = (value: unknown): value is LaneFilter =>
  TASK_VIEW_LANE_FILTERS.includes(value as LaneFilter)

const boardMode = (value: unknown) => (value === 'lanes' ? 'lanes' : 'groups')
const kindFilter = (value: unknown) => (value === 'agent' || value === 'human' ? value : 'all')
const ownerFilter = (value: unknown) => (typeof value === 'string' && value ? value : 'all')

export function normalizeTaskViewPrefs(value: unknown): TaskViewPrefs {
  const stored = record(value)
  const collapsed = Array.isArray(stored.collapsedLanes) ? stored.collapsedLanes : []
  return {
    shippedOpen: stored.shippedOpen === true,
    runwayOpen: stored.runwayOpen !== false,
    laneFilter: isLaneFilter(stored.laneFilter) ? stored.laneFilter : 'all',
    ownerFilter: ownerFilter(stored.ownerFilter),
    collapsedLanes: [...new Set(collapsed.filter(isLaneFilter))],
    boardMode: boardMode(stored.boardMode),
    kindFilter: kindFilter(stored.kindFilter),
  }
}

export function normalizeSavedTaskViews(value: unknown): SavedTaskView[] {
  return records(value)
    .filter(({ name }) => typeof name === 'string' && name)
    .slice(0, MOST_SAVED_VIEWS)
    .map((view) => ({
      name: text(view.name),
      boardMode: boardMode(view.boardMode),
      kindFilter: kindFilter(view.kindFilter),
      ownerFilter: ownerFilter(view.ownerFilter),
      query: text(view.query),
    }))
}

/** Adds a view, in place of one of the same name. Null without a name or room for one more. */
export function withSavedView(
  views: readonly SavedTaskView[],
  view: SavedTaskView,
): SavedTaskView[] | null {
  const name = view.name.trim().slice(0, LONGEST_VIEW_NAME)
  const others = views.filter((each) => each.name !== name)
  if (!name || others.length >= MOST_SAVED_VIEWS) return null
  return [...others, { ...view, name }]
}

export const storedViewPrefs = createStoredRecord(TASKS_VIEW_KEY, normalizeTaskViewPrefs)
export const storedTaskViews = createStoredRecord(TASK_SAVED_VIEWS_KEY, normalizeSavedTaskViews)

export const changeViewPrefs = (change: Partial<TaskViewPrefs>) =>
  storedViewPrefs.change((prefs) => ({ ...prefs, ...change }))
