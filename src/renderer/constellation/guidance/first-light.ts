import { record } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

/** How far a new operator has come with the graph, kept from one start to the next. */

const CONSTELLATION_TOUR_KEY = 'orrelin.constellation.tour.v1'
const CONSTELLATION_LEGEND_KEY = 'orrelin.constellation.legend.v1'
const CONSTELLATION_CHECKLIST_KEY = 'orrelin.constellation.checklist.v1'

export interface TourRecord {
  completedAt: number | null
  skipped: boolean
  lastStep: number
}

/** The first steps, in the order in which they are listed. */
const FIRST_LIGHT_KEYS = ['tour', 'node', 'file', 'terminal', 'folder'] as const
export type FirstLightKey = (typeof FIRST_LIGHT_KEYS)[number]

export interface ChecklistRecord {
  done: Record<FirstLightKey, boolean>
  dismissed: boolean
}

export const storedTour = createStoredRecord(CONSTELLATION_TOUR_KEY, (stored): TourRecord => {
  const { completedAt, skipped, lastStep } = record(stored)
  return {
    completedAt: typeof completedAt === 'number' ? completedAt : null,
    skipped: skipped === true,
    lastStep: typeof lastStep === 'number' ? lastStep : 0,
  }
})

export const storedLegend = createStoredRecord(CONSTELLATION_LEGEND_KEY, (stored) => ({
  collapsed: record(stored).collapsed === true,
}))

export const storedChecklist = createStoredRecord(
  CONSTELLATION_CHECKLIST_KEY,
  (stored): ChecklistRecord => {
    const { done, dismissed } = record(stored)
    const flags = record(done)
    const ticks = Object.fromEntries(FIRST_LIGHT_KEYS.map((key) => [key, flags[key] === true]))
    if (storedTour.get().completedAt) ticks.tour = true
    return { done: ticks as ChecklistRecord['done'], dismissed: dismissed === true }
  },
)

/** Where the tour goes on by itself; null once it was finished or skipped. */
export function tourStepToOpen(tour: TourRecord): number | null {
  if (tour.skipped || tour.completedAt) return null
  return Math.min(3, Math.max(0, Math.trunc(tour.lastStep)))
}

export const isAllDone = ({ done }: ChecklistRecord) => FIRST_LIGHT_KEYS.every((key) => done[key])
