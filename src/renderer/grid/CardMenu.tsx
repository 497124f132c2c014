import { Menu, type MenuItem } from '../widgets/Menu.tsx'
import { cardName, sessionCard } from './rules/card-texts.ts'
import { useGrid, useGridState } from './use-grid.ts'

/** What can be done with one session, at the pointer. */
export function CardMenu() {
  const { change, sessions } = useGrid()
  const menu = useGridState((state) => state.menu)
  const card = useGridState((state) => menu && sessionCard(state, menu.key))
  const name = useGridState((state) => (menu ? cardName(state, menu.key) : ''))
  if (!menu || !card) return null
  const { key, x, y } = menu
  const isRunning = card.status === 'running'
  const isOwned = 'key' in card

  const items: MenuItem[] = [{ label: '✎ Rename', onSelect: () => change({ renaming: key }) }]
  if (isRunning) {
    items.push(
      {
        label: '+ Worker · Claude',
        startsGroup: true,
        onSelect: () => sessions.spawn('claude', { parentKey: key, role: 'worker' }),
      },
      {
        label: '+ Monitor shell',
        onSelect: () => sessions.spawn('shell', { parentKey: key, role: 'monitor' }),
      },
      {
        label: '+ Child terminal',
        onSelect: () => sessions.spawn('shell', { parentKey: key, role: 'shell' }),
      },
    )
  }
  if (isOwned) items.push({ label: '✕ Close', onSelect: () => sessions.close(key) })
  else if (!isRunning) items.push({ label: '✕ Dismiss', onSelect: () => sessions.dismiss(key) })
  return <Menu label={name} x={x} y={y} items={items} onClose={() => change({ menu: null })} />
}
