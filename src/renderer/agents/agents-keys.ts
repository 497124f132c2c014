import type { AgentsScreen } from './agents-screen.ts'
import { storedRosterPrefs } from './roster/roster-rules.ts'

export const CARD_SELECTOR = '[data-agent-card]'

/** Cards whose upper edges differ by less stand in one row. */
const SAME_ROW_PX = 2

type Steps = Record<string, (index: number, cards: readonly HTMLElement[]) => number>

const MOVES: Steps = {
  ArrowRight: (index) => index + 1,
  ArrowLeft: (index) => index - 1,
  ArrowDown: (index, cards) => index + columnsOf(cards),
  ArrowUp: (index, cards) => index - columnsOf(cards),
  Home: () => 0,
  End: (_index, cards) => cards.length - 1,
}

function columnsOf(cards: readonly HTMLElement[]): number {
  const topOf = (card: HTMLElement) => card.getBoundingClientRect().top
  const [first] = cards
  return cards.filter((card) => Math.abs(topOf(card) - topOf(first!)) <= SAME_ROW_PX).length
}

/** The single keys of the Agents screen. Answers whether the key was one. */
export function pressAgentsKey(screen: AgentsScreen, root: HTMLElement, key: string): boolean {
  const { state } = screen
  const { helpOpen, selectedId } = state.get()
  if (key === '?') {
    state.set({ helpOpen: !helpOpen })
    return true
  }
  if (key === 'Escape') return stepBack(screen)
  if (selectedId !== null) return false
  if (key === '/') {
    root.querySelector<HTMLInputElement>('input[type="search"]')?.select()
    return true
  }
  const focused = root.ownerDocument.activeElement?.closest<HTMLElement>(CARD_SELECTOR)
  return !!focused && pressOnCard(screen, root, focused, key)
}

/** What Escape does: it closes or clears one thing a press, the innermost first. */
function stepBack({ state, navigation, roster, announce }: AgentsScreen): boolean {
  const { transcript, helpOpen, selectedId, search } = state.get()
  if (transcript) state.set({ transcript: null })
  else if (helpOpen) state.set({ helpOpen: false })
  else if (selectedId !== null) {
    navigation.returnToRoster()
    announce('Back to the roster.')
  } else if (storedRosterPrefs.get().filter !== 'all') roster.setFilter('all')
  else if (search) {
    state.set({ search: '' })
    announce('Search cleared.')
  } else return false
  return true
}

function pressOnCard(
  { navigation, roster, announce, chatWith }: AgentsScreen,
  root: HTMLElement,
  card: HTMLElement,
  key: string,
): boolean {
  const move = Object.hasOwn(MOVES, key) ? MOVES[key] : undefined
  if (move) {
    const cards = [...root.querySelectorAll<HTMLElement>(CARD_SELECTOR)]
    const target = cards[move(cards.indexOf(card), cards)]?.querySelector('button')
    target?.focus({ preventScroll: true })
    target?.scrollIntoView({ block: 'nearest' })
    return true
  }
  const agent = navigation.findAgent(card.dataset.agentCard!)
  if (!agent) return false
  if (key === 'c') chatWith(agent)
  else if (key === 'p') {
    announce(`${roster.togglePin(agent.id) ? 'Pinned' : 'Unpinned'} ${agent.name}.`)
  } else if (key === 's') {
    announce(`Opening ${agent.name} at sessions.`)
    navigation.openProfile(agent.id, { shows: 'sessions' })
  } else if (key === 'i') card.querySelector<HTMLElement>('[aria-keyshortcuts="i"]')?.click()
  else return false
  return true
}
