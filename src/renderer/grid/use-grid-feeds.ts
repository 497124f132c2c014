import { useRequest } from '../workbench/use-request.ts'
import type { Grid } from './grid.ts'

const GRID_POLL_MS = 5000
const GRID_TAILS_POLL_MS = 1000

/** Keeps the grid's state current while it can be seen, also in a window of its own. */
export function useGridFeeds({ feeds }: Grid, panelId: string): void {
  useRequest(['grid-inventory', panelId], feeds.askInventory, {
    every: GRID_POLL_MS,
    // Whoever comes back to the grid has just started something elsewhere.
    freshFor: 0,
    onAnswer: feeds.applyInventory,
    whileHidden: true,
  })
  useRequest(['grid-census', panelId], feeds.askCensus, {
    every: GRID_POLL_MS,
    onAnswer: feeds.applyCensus,
    whileHidden: true,
  })
  useRequest(['grid-tails', panelId], feeds.askTails, {
    every: GRID_TAILS_POLL_MS,
    onAnswer: feeds.applyTails,
    whileHidden: true,
  })
}
