import { useEffect, useRef, useState } from 'react'
import { TEAM_ROOM_ID, type TeamChatMessage } from '../../../shared/team/chat.ts'
import { errorMessage } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'
import { pageState } from '../../page-state.ts'
import { Button } from '../../widgets/Button.tsx'
import { useClock } from '../../widgets/clock.ts'
import { EmptyState } from '../../widgets/EmptyState.tsx'
import { Note } from '../../widgets/Note.tsx'
import { useStickToEnd } from '../../widgets/stick-to-end.ts'
import { OnlyHereMark } from '../../workbench/OnlyHereMark.tsx'
import { useTeamMembers } from '../../workbench/team-members.ts'
import { useRequest } from '../../workbench/use-request.ts'
import { DraftComposer, useFocusOnEntry } from '../DraftComposer.tsx'
import { createDraft } from '../draft.ts'
import { AuthorField } from './AuthorField.tsx'
import styles from './Team.module.css'
import {
  formatTeamMessageTime,
  isOwnMessage,
  isPerson,
  listTeamMessages,
  loadTeamChatAuthor,
  postTeamMessage,
  saveTeamChatAuthor,
  type TeamChatAuthor,
} from './team-chat.ts'

const TEAM_CHAT_POLL_MS = 15_000
/** Notices tell of every message; a look now and then finds what they missed. */
const TEAM_CHAT_LIVE_POLL_MS = 60_000

/** Where the people of the team write to each other. */
export function TeamChatRoom({ active }: { active: boolean }) {
  const [isLive, setIsLive] = useState(false)
  const [isBehind, setIsBehind] = useState(false)
  const every = isLive && !isBehind ? TEAM_CHAT_LIVE_POLL_MS : TEAM_CHAT_POLL_MS
  // Also while another panel has the focus, as long as the room can be seen.
  const { value, error, refresh } = useRequest('team-chat', listTeamMessages, {
    every,
    onAnswer: ({ backend, messages }) =>
      setIsBehind(backend === 'local' || messages.some(({ pendingSync }) => pendingSync)),
  })
  const members = (useTeamMembers() ?? []).filter(isPerson)
  const [author, setAuthor] = useState(loadTeamChatAuthor)
  const [draft] = useState(() => createDraft(pageState, undefined, 'team'))
  const [isPosting, setIsPosting] = useState(false)
  const [postError, setPostError] = useState('')
  const list = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const goToEnd = useStickToEnd(list)
  useFocusOnEntry(field, active)

  useEffect(() => {
    let wasLive = false
    const unsubscribes = [
      kelvoOS.onTeamChatEvent(({ room }) => {
        if (room === TEAM_ROOM_ID) void refresh()
      }),
      kelvoOS.onTeamChatStatus(({ live }) => {
        if (live === wasLive) return
        wasLive = live
        setIsLive(live)
        // With the connection, the room moves between this machine and the team's database.
        void refresh()
      }),
    ]
    return () => {
      for (const unsubscribe of unsubscribes) unsubscribe()
    }
  }, [refresh])

  function choose(next: TeamChatAuthor): void {
    setAuthor(next)
    saveTeamChatAuthor(next)
  }

  async function post(): Promise<void> {
    setIsPosting(true)
    setPostError('')
    const said = draft.text()
    try {
      await postTeamMessage(author, said.trim())
      // The answer may take its time; what was written meanwhile is the next message.
      const written = draft.text()
      draft.set(written.startsWith(said) ? written.slice(said.length).trimStart() : written)
      goToEnd()
      await refresh()
    } catch (failure) {
      setPostError(errorMessage(failure))
    }
    setIsPosting(false)
  }

  async function takeBack({ id, body }: TeamChatMessage, toEdit = false): Promise<void> {
    if (toEdit) {
      draft.set([body, draft.text()].filter(Boolean).join('\n\n'))
      field.current?.focus()
    }
    await kelvoOS.chatTeamForget(id)
    await refresh()
  }

  const today = useClock(() => new Date().toDateString())
  const messages = value?.messages ?? []
  const problem = postError || error?.message
  const isOut = value?.ok && value.failure === 'outage'
  const isUnset = value?.ok && value.failure === 'unset'
  return (
    <section className={styles.team} aria-label="Team">
      <header>
        <h2>Team</h2>
        {isLive && value?.backend !== 'local' && (
          <span className={styles.live} title="Realtime connected: messages push instantly">
            live
          </span>
        )}
      </header>
      {isOut && (
        <Note tone="warning">
          The team’s database doesn’t answer ({value?.fallbackReason}). What you write waits on this
          machine and is sent as soon as it does.
        </Note>
      )}
      {value?.backend === 'local' && !isOut && (
        <Note>
          Messages are staying on this machine.{' '}
          {isUnset
            ? 'Connect the shared Supabase store (the task store creds) and the whole team sees one room.'
            : `The team’s database can’t take them (${value.fallbackReason}).`}
        </Note>
      )}
      {problem && <Note tone="bad">{problem}</Note>}
      <div
        ref={list}
        role="log"
        aria-label="Messages of the team"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keys can scroll only what has the focus.
        tabIndex={0}
        className={styles.list}
      >
        <div>
          {value && !isOut && messages.length === 0 && (
            <EmptyState title="No team messages yet.">
              Say something; this room is for the humans.
            </EmptyState>
          )}
          {messages.map((message) => (
            <article key={message.id} data-own={isOwnMessage(message, author)}>
              <header>
                <strong>{message.author_name}</strong>
                <time>{formatTeamMessageTime(message.created_at, today)}</time>
                <OnlyHereMark of={message} />
              </header>
              <p>{message.body}</p>
              {message.refusal && (
                <footer>
                  <p>The team’s database refuses this message: {message.refusal}</p>
                  <Button onClick={() => void takeBack(message, true)}>Edit</Button>
                  <Button look="quiet" onClick={() => void takeBack(message)}>
                    Remove
                  </Button>
                </footer>
              )}
            </article>
          ))}
        </div>
      </div>
      <DraftComposer
        draft={draft}
        field={field}
        label="Message to the team"
        placeholder={author.name ? 'Message the team… (Enter to send)' : 'Pick who you are first'}
        canSend={!isPosting && author.name.trim() !== ''}
        onSend={() => void post()}
      >
        <AuthorField members={members} author={author} onChoose={choose} />
      </DraftComposer>
    </section>
  )
}
