import { useEffect, useLayoutEffect, useState } from 'react'
import type { RunningWork } from '../../shared/application/running-work.ts'
import { kelvoOS } from '../bridge.ts'
import { useRunningWork } from '../docks/close-guards.ts'
import { pageState } from '../page-state.ts'
import { isTerminalCloseConfirmEnabled } from '../terminals/terminal-close.ts'
import { useScreenHotkeys } from '../widgets/hotkey-router.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import { useStore } from '../workbench/store.ts'
import type { ScreenProps } from '../workbench/view.ts'
import { sendWindowEvent, useWindowEvent } from '../workbench/window-events.ts'
import { activeWorkspace, connectedWorkspaces } from '../workbench/workbench-state.ts'
import styles from './AgentGrid.module.css'
import { CardMenu } from './CardMenu.tsx'
import { loadTerminalsSoon } from './cards/card-terminal.ts'
import { GridViewport } from './GridViewport.tsx'
import { createGrid, type Grid } from './grid.ts'
import type { GridOwnedCard } from './grid-state.ts'
import { SessionsRail } from './SessionsRail.tsx'
import { GridContext } from './use-grid.ts'
import { useGridFeeds } from './use-grid-feeds.ts'

const RAIL_KEY = 'orrelin.agentGrid.rail.v2'
const MINIMAP_KEY = 'orrelin.agentGrid.minimap.v1'

/** The home view: every session of the app, and agents running elsewhere, as cards on one canvas. */
export function AgentGrid({ active, visible, panelId }: ScreenProps) {
  const [grid] = useState(makeGrid)
  useFolder(grid)
  useGridFeeds(grid, panelId)
  useActions(grid, active)
  useStoredParts(grid)
  useRunningWork(panelId, () => endingSessions(grid))
  useEffect(loadTerminalsSoon, [])
  useEffect(() => grid.feeds.watchExits(), [grid])
  useEffect(() => grid.canvas.saveCamera, [grid])
  useEffect(() => {
    if (visible) void grid.readopt()
  }, [grid, visible])
  useEffect(() => {
    sendWindowEvent('orrelin:grid-mode', { on: active })
    if (active) return () => sendWindowEvent('orrelin:grid-mode', { on: false })
  }, [active])

  return (
    <GridContext value={grid}>
      <div className={styles.grid}>
        <SessionsRail />
        <GridViewport active={active} visible={visible} />
        <CardMenu />
      </div>
    </GridContext>
  )
}

function makeGrid(): Grid {
  const grid = createGrid({
    bridge: kelvoOS,
    storage: { read: pageState.read, write: pageState.write },
    confirm: (question) => window.confirm(question),
    prompt: (question, suggestion) => window.prompt(question, suggestion),
  })
  grid.change({
    isRailShown: pageState.read(RAIL_KEY) !== 'hidden',
    isMinimapShown: pageState.read(MINIMAP_KEY) !== '0',
  })
  return grid
}

function useStoredParts({ state }: Grid): void {
  const isRailShown = useStore(state, (grid) => grid.isRailShown)
  const isMinimapShown = useStore(state, (grid) => grid.isMinimapShown)
  useEffect(() => pageState.write(RAIL_KEY, isRailShown ? 'shown' : 'hidden'), [isRailShown])
  useEffect(() => pageState.write(MINIMAP_KEY, isMinimapShown ? '1' : '0'), [isMinimapShown])
}

/** The folder of the active workspace is the grid's scope; the others name what runs in them. */
function useFolder(grid: Grid): void {
  const root = useWorkbench((state) => activeWorkspace(state)?.path ?? null)
  const folders = useWorkbench((state) =>
    connectedWorkspaces(state).flatMap(({ name, path }) => (path ? [{ name, path }] : [])),
  )
  // Before the first frame: another folder's cards would flash up.
  useLayoutEffect(() => grid.change({ folders }), [grid, folders])
  useLayoutEffect(() => {
    grid.canvas.enterFolder(root)
    void grid.policy.enterFolder()
  }, [grid, root])
  useEffect(() => grid.policy.follow(), [grid])
}

function useActions({ canvas, sessions, work, change, state }: Grid, active: boolean): void {
  useScreenHotkeys(active, (action) => {
    if (action === 'pick-task') void work.pickTask()
    else if (action === 'brief-worker') void work.briefWorker()
    else if (action === 'fit-canvas') canvas.fitAll()
    else if (action === 'organize-canvas') canvas.organize()
    else return false
    return true
  })
  useWindowEvent('orrelin:agent-grid-spawn', () => sessions.spawn('claude'), active)
  useWindowEvent('orrelin:agent-grid-spawn-preset', (d) => sessions.spawn(d?.preset), active)
  useWindowEvent('orrelin:agent-grid-cycle', (d) => canvas.cycle(d?.dir === -1 ? -1 : 1), active)
  useWindowEvent('orrelin:agent-grid-close', () => sessions.closeSelected(), active)
  useWindowEvent('orrelin:agent-grid-toggle-rail', () =>
    change({ isRailShown: !state.get().isRailShown }),
  )
}

/** Persistent sessions run on and come back with the grid; the others end with their cards. */
function endingSessions({ state }: Grid): RunningWork[] {
  const isEnding = ({ status, persistent }: GridOwnedCard) => status === 'running' && !persistent
  if (!isTerminalCloseConfirmEnabled()) return []
  return state
    .get()
    .owned.filter(isEnding)
    .map(({ title }) => ({ name: title }))
}
