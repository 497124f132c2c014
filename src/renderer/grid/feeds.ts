import type { AgentCensus, SessionTailsReport } from '../../shared/grid/types.ts'
import type { TmuxWorkSession } from '../../shared/terminals/persistence.ts'
import type { LiveSessionRow } from '../../shared/terminals/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { describeSessions } from '../terminals/session-rows.ts'
import type { CanvasActions } from './actions/canvas.ts'
import type { GridCore } from './core.ts'
import { applyCensus, applyExit, applyInventory, type GridChange } from './rules/inventory.ts'
import { railOrder } from './rules/order.ts'

interface Inventory {
  sessions: LiveSessionRow[]
  /** Sessions that the operator ended, wherever that was. */
  closed: string[]
  /** Persistent sessions that run on though their page has gone. */
  adrift: string[]
}

/** What the main process tells of sessions, its own and others. */
export function createFeeds(
  { state, change, bridge }: GridCore,
  canvas: CanvasActions,
  readoptLost: () => void,
) {
  let listed = new Set<string>()
  const survivors = new Map<string, TmuxWorkSession>()
  /** In how many inventories in a row each session has been adrift. */
  let adriftFor = new Map<string, number>()

  /** The camera stays, unless the first cards of an empty canvas would appear out of sight. */
  function take(news: GridChange): void {
    const wasEmpty = railOrder(state.get()).length === 0
    change(news)
    if (wasEmpty) canvas.findCards()
  }

  return {
    async askInventory(): Promise<Inventory> {
      try {
        const answer = await bridge.listLiveSessions()
        if (answer.ok) {
          return { ...answer, sessions: await describeSessions(bridge, answer.sessions, survivors) }
        }
        throw new Error(answer.error || 'Live session inventory unavailable')
      } catch (error) {
        change({ inventoryError: errorMessage(error) })
        throw error
      }
    },
    applyInventory({ sessions, closed, adrift }: Inventory): void {
      listed = new Set(sessions.map(({ id }) => id))
      take(applyInventory(state.get(), sessions, closed))
      adriftFor = new Map(adrift.map((id) => [id, (adriftFor.get(id) ?? 0) + 1]))
      // Only the second time: a page that merely reloads has taken its sessions up again by then.
      if ([...adriftFor.values()].includes(2)) readoptLost()
    },
    askCensus: () => bridge.agentCensus(),
    applyCensus(census: AgentCensus): void {
      take(applyCensus(state.get(), census, (id) => listed.has(id)))
    },
    askTails: () => bridge.sessionTails(),
    applyTails({ tails }: SessionTailsReport): void {
      change({ tails })
    },
    /** Only of sessions that this page holds; of others the inventory tells. */
    watchExits: () =>
      bridge.onTerminalExit(({ id, exitCode }) => change(applyExit(state.get(), id, exitCode))),
  }
}
