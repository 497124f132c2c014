import { Button } from '../../widgets/Button.tsx'
import { useOpenedPanel } from '../../widgets/focus-return.ts'
import { useAgents, useAgentsState } from '../agents-context.ts'
import styles from './Guidance.module.css'

/** Says what here acts on real files and what only notes an intent. */
export function AgentsHelpPanel() {
  const isOpen = useAgentsState((state) => state.helpOpen)
  return isOpen && <HelpPanel />
}

function HelpPanel() {
  const { state, tour, navigation } = useAgents()
  const lacksBrains = useAgentsState(({ probe }) => probe.coreChat === 'missing')
  const panel = useOpenedPanel()
  return (
    <section ref={panel} tabIndex={-1} aria-label="Agents tab help" className={styles.help}>
      <header>
        <div>
          <h2>How this tab works</h2>
          <p>The honest map: what acts on real files vs. what records intent.</p>
        </div>
        <Button title="Close help" onClick={() => state.set({ helpOpen: false })}>
          Close
        </Button>
      </header>
      <div className={styles.blocks}>
        <div>
          <h3>Real, today</h3>
          <p>
            Skills are copied from your Core (<code>agents/&lt;id&gt;/skills/</code>) into a local
            install with its own personalization file and lessons log. Chat opens the agent's room
            in the Boardroom's Chat hub. Saved sessions show chat history only — scrubbed agent-chat
            transcripts captured to <code>orrelin-mind/runtime/sessions</code> when a session
            closes; plain terminal captures stay out of this tab.
          </p>
        </div>
        <div>
          <h3>Automations</h3>
          <p>
            Each profile lists the live jobs that officer owns, read from the Core's audited
            inventory (<code>orrelin-mind/automations/inventory.json</code>). The app only reads it
            — jobs are started, stopped, and scheduled on the Core machine, never from Orrelin OS.
          </p>
        </div>
        <div>
          <h3>Connect a full Core</h3>
          <p>
            Open Settings and connect, under Connected Core, the folder that holds your{' '}
            <code>agents/</code> and <code>orrelin-mind/</code> directories.{' '}
            {lacksBrains &&
              'This Core has no agent brains yet — chat and sync unlock once a full Core is linked. '}
            (Dev runs: set <code>ORRELIN_CORE</code>.)
          </p>
        </div>
        <div>
          <h3>Keyboard</h3>
          <p>
            Single keys, active on the roster (never while typing or inside the terminal):{' '}
            <kbd>/</kbd> search · <kbd>←→↑↓</kbd> move between officers · <kbd>Enter</kbd> open the
            focused officer · <kbd>c</kbd> chat · <kbd>p</kbd> pin · <kbd>s</kbd> sessions ·{' '}
            <kbd>i</kbd> source of truth · <kbd>?</kbd> this help · <kbd>Esc</kbd> closes what's
            open, then clears the filter, then the search — and on a profile, goes back.
          </p>
        </div>
      </div>
      <Button
        onClick={() => {
          state.set({ helpOpen: false })
          navigation.returnToRoster()
          tour.replay()
        }}
      >
        Replay the 3-step tour
      </Button>
    </section>
  )
}
