import { createCanvasActions } from './actions/canvas.ts'
import { createFolderPolicy } from './actions/folder-policy.ts'
import { createReadoption } from './actions/readoption.ts'
import { createSessionActions } from './actions/sessions.ts'
import { createWorkActions } from './actions/work.ts'
import { createGridCore, type GridParts } from './core.ts'
import { createFeeds } from './feeds.ts'

/** One agent grid: its state, and everything that the operator can do with it. */
export function createGrid(parts: GridParts) {
  const core = createGridCore(parts)
  const canvas = createCanvasActions(core)
  const sessions = createSessionActions(core, canvas)
  const readopt = createReadoption(core, canvas, sessions)
  return {
    state: core.state,
    view: core.view,
    change: core.change,
    look: core.look,
    canvas,
    sessions,
    work: createWorkActions(core, sessions),
    policy: createFolderPolicy(core),
    feeds: createFeeds(core, canvas, () => void readopt(true)),
    readopt,
  }
}

export type Grid = ReturnType<typeof createGrid>
