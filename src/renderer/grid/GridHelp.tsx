import { GRID_PRESETS } from '../workbench/grid-presets.ts'
import { usePrintedKeys } from '../workbench/printed-keys.ts'
import styles from './GridHelp.module.css'
import { KeyText } from './KeyText.tsx'
import { Overlay } from './Overlay.tsx'
import { useGrid, useGridState } from './use-grid.ts'

const SPAWN = [
  ...GRID_PRESETS.map(({ digit, label }) => `\`⌘${digit}\` ${label}`),
  '`⌘T` launch from a task (prompt injected + running) · `⌘⇧T` brief a worker under the selected session (receipted in the task store) · `⌘D` new terminal',
].join(' · ')
const CANVAS =
  'Pan: `Space`/`⌥`+drag or scroll · Zoom: `⌘`+scroll · `⌘0` fit · `⌘O` organize · drag headers to move, corner to resize · minimap jumps'
const CARDS =
  '`⌘[`/`⌘]` cycle sessions full-screen (a session is a tab) · `⌘W` closes the selected card (kills a spawned session after confirm; dismisses finished ones) · `Esc` deselects · mirrors of sessions from elsewhere are read-only'
const VIEWS =
  'The top-left folder switcher scopes the grid per repo (layout saved per repo) · `⌘A` toggles Constellation ↔ Workspace · `⌘K` any view'

export function GridHelp() {
  const { change } = useGrid()
  const isOpen = useGridState(({ isHelpOpen }) => isHelpOpen)
  const print = usePrintedKeys()
  if (!isOpen) return null
  return (
    <Overlay
      label="Agent Grid help"
      title="Agent Grid"
      className={styles.help}
      onClose={() => change({ isHelpOpen: false })}
    >
      <p>
        Every session is a live card on an infinite canvas. The rail lists sessions; everything else
        is a key.
      </p>
      <h3>Spawn</h3>
      <p>
        <KeyText>{SPAWN}</KeyText>
      </p>
      <h3>Cloud folders</h3>
      <p>
        Persistence belongs to the <b>folder</b>. Click <b>☁</b> on the folder node (or Cloud folder
        in the session dashboard) and every session spawned in that repo runs detached in tmux —
        surviving reload, quit, and boot, re-adopting as cards next launch. Testing repos stay local
        and their sessions die with the app. The folder node wears the cloud mark; cards stay quiet
        unless one <i>differs</i> from its folder's policy. The pill (top right) is only a per-spawn
        override, and it clears when you switch folders. Closing a persistent card kills the tmux
        session itself.
      </p>
      <h3>Canvas</h3>
      <p>
        <KeyText>{CANVAS}</KeyText>
      </p>
      <h3>Cards</h3>
      <p>
        <KeyText>{print(CARDS)}</KeyText>
      </p>
      <h3>Repos + views</h3>
      <p>
        <KeyText>{VIEWS}</KeyText>
      </p>
    </Overlay>
  )
}
