/*
 * Shows one alert with its owner, its buttons and the failure of the last action, and lets the
 * focused row be worked by single keys. The fitting actions are derived from the alert in each
 * render, and both buttons and keys pass them to onRun, so they can't drift apart. Progress comes
 * in as a prop from the section's desk, while snooze, chat, drawer and navigation are called on
 * the screen directly. The row keeps no state of its own.
 */
import { type KeyboardEvent, memo } from 'react'
import { meantKey } from '../../../shared/application/meant-key.ts'
import type { TeamAlert } from '../../../shared/team/types.ts'
import { findPersona } from '../../personas/find-persona.ts'
import { Button } from '../../widgets/Button.tsx'
import { buildTeamAlertChatBrief } from '../chat/brief.ts'
import { ChatButton } from '../chat/ChatButton.tsx'
import type { TeamOwner } from '../owners/merge-owners.ts'
import { useTeamScreen } from '../screen/team-context.ts'
import styles from './Alerts.module.css'
import { type TeamAlertAction, TeamPageAlertActions } from './alert-actions.ts'
import type { AlertProgress } from './alert-desk.ts'

interface AlertRowProps {
  alert: TeamAlert
  /** The owner whose workload the row can open; none for the queue. */
  owner: TeamOwner | undefined
  /**
   * True if the team's state says so or a mark set on this machine does, so the row changes right
   * after a conversion without waiting for a refresh.
   */
  isConverted: boolean
  progress: AlertProgress
  /** -1 for all rows but the one that Tab leads to. */
  tabIndex: 0 | -1
  onFocus: (id: string) => void
  onMove: (id: string, step: 1 | -1) => void
  onRun: (alert: TeamAlert, action: TeamAlertAction) => void
  /**
   * Called with the element when the row mounts and with null when it goes, so the list can focus
   * a row by its id.
   */
  registerRef: (id: string, row: HTMLElement | null) => void
}

export const TeamPageAlertRow = memo(function TeamPageAlertRow(props: AlertRowProps) {
  const { alert, owner, isConverted, progress, tabIndex, onRun } = props
  const { id, severity, source, title, body, taskId } = alert
  const { marks, chat, openDrawer, onNavigate, announce } = useTeamScreen()
  const actions = TeamPageAlertActions(alert, isConverted)
  // Undefined if the alert's owner is no agent, such as a human. Then the two chat buttons are
  // left out and the key c does nothing.
  const persona = findPersona(alert.owner, ['id', 'name'])
  // A function, so the text is only put together when a chat is opened. ChatButton also tells by
  // its presence which of an agent's buttons shows that the chat is opening.
  const brief = () => buildTeamAlertChatBrief(alert)
  // The failure keeps only the action's key, so Retry runs the action as it is now. If that action
  // no longer fits, say "convert" on an alert converted meanwhile, the message stays but Retry is
  // not offered.
  const failed = actions.find(({ key }) => key === progress.failure?.action)

  // Shared by the button and the key s. The spoken text matters because the row leaves the list at
  // once.
  function snooze(): void {
    marks.snooze(id)
    announce(`Snoozed for 24 hours: ${title}`)
  }

  /** Does what a key stands for. Answers false if it isn't one of the row's. */
  function press(key: string): boolean {
    // Follows the order of the actions: on a missed task Enter and 1 mean Today and 2 means
    // Tomorrow. An alert with one action has nothing at 2, and the key falls through to false. No
    // check for running work is needed, since the desk ignores a second run for the same alert.
    const action = { enter: actions[0], 1: actions[0], 2: actions[1] }[key]
    if (action) onRun(alert, action)
    else if (key === 's') snooze()
    else if (key === 'o' && taskId) onNavigate('tasks')
    else if (key === 'c' && persona) void chat.open(persona, brief())
    else return false
    // Also true for a chat that is still opening: it tells that the key was used, not that the
    // work is done.
    return true
  }

  // Keys with Meta, Ctrl or Alt are left to the app and the system. The arrows work from the
  // buttons inside the row as well, but the other keys only when the row itself has the focus;
  // otherwise Enter on Snooze would also run the first action.
  function onKeyDown(event: KeyboardEvent): void {
    const { key, target, currentTarget, metaKey, ctrlKey, altKey } = event
    if (metaKey || ctrlKey || altKey) return
    marks.addTeamHint('keys-seen')
    // Undefined for all keys but the two arrows. Both 1 and -1 are truthy, so the check below
    // tells an arrow from the rest.
    const step = { ArrowDown: 1, ArrowUp: -1 }[key] as 1 | -1 | undefined
    if (step) props.onMove(id, step)
    else if (target !== currentTarget || !press(meantKey(event).toLowerCase())) return
    // Reached only by keys that were used, so an arrow doesn't scroll the list too, while Tab and
    // unknown keys keep their normal effect.
    event.preventDefault()
  }

  // The buttons for the owner and the actions share the row's tabIndex, so Tab doesn't have to
  // pass through those of every alert. While work runs, its buttons are only marked as disabled: a
  // truly disabled button would lose the focus. Clicks still arrive, and the desk drops them.
  return (
    <article
      ref={(row) => props.registerRef(id, row)}
      tabIndex={tabIndex}
      aria-label={`${severity} alert from ${source}: ${title}, owner ${alert.owner}`}
      aria-keyshortcuts="Enter 1 2 s o c"
      data-severity={severity}
      data-leaving={progress.isLeaving}
      className={styles.row}
      onFocus={() => props.onFocus(id)}
      onKeyDown={onKeyDown}
    >
      <div className={styles.what}>
        <strong>{title}</strong>
        <small>{source}</small>
      </div>
      <p className={styles.who}>
        {owner ? (
          <button
            type="button"
            tabIndex={tabIndex}
            aria-label={`Open workload for ${owner.label}`}
            onClick={() => openDrawer({ kind: 'owner', owner })}
          >
            {owner.label}
          </button>
        ) : (
          alert.owner
        )}
        {body && (
          <>
            {' '}
            - <bdi>{body}</bdi>
          </>
        )}
      </p>
      {progress.failure && (
        <p role="alert" className={styles.failure}>
          {progress.failure.message}
          {failed && <Button onClick={() => onRun(alert, failed)}>Retry</Button>}
        </p>
      )}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend. */}
      <div role="group" aria-label={`Actions for ${title}`} className={styles.actions}>
        {isConverted && source === 'system' && (
          <span className={styles.converted} title="Already converted into a triage task">
            Converted ✓
          </span>
        )}
        {actions.map((action) =>
          action.kind === 'chat' ? (
            <ChatButton
              key={action.key}
              persona={action.persona}
              label={`Ask ${action.persona.name} to triage`}
              about={title}
              brief={brief}
              tabIndex={tabIndex}
              look="plain"
            />
          ) : (
            <Button
              key={action.key}
              tabIndex={tabIndex}
              aria-label={`${action.label} — ${title}`}
              aria-disabled={progress.running !== undefined}
              aria-busy={progress.running === action.key}
              onClick={() => onRun(alert, action)}
            >
              {progress.running === action.key ? 'Working…' : action.label}
            </Button>
          ),
        )}
        {taskId && (
          <Button
            look="quiet"
            tabIndex={tabIndex}
            aria-label={`Open in Tasks — ${title}`}
            onClick={() => onNavigate('tasks')}
          >
            Tasks
          </Button>
        )}
        {persona && (
          <>
            <ChatButton
              persona={persona}
              label="Chat about this"
              about={title}
              tip={`Open ${persona.name}'s chat pre-seeded with this alert's brief`}
              brief={brief}
              tabIndex={tabIndex}
            />
            <ChatButton persona={persona} label="Chat" about={title} tabIndex={tabIndex} />
          </>
        )}
        <Button
          look="quiet"
          tabIndex={tabIndex}
          aria-label={`Snooze 24 hours — ${title}`}
          onClick={snooze}
        >
          Snooze
        </Button>
      </div>
    </article>
  )
})
