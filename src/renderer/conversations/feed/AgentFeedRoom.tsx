import { useState } from 'react'
import type { BoardroomFeedRow } from '../../../shared/boardroom/types.ts'
import { kelvoOS } from '../../bridge.ts'
import { Button } from '../../widgets/Button.tsx'
import { EmptyState } from '../../widgets/EmptyState.tsx'
import { formatShortTime } from '../../widgets/formatters.ts'
import { Note } from '../../widgets/Note.tsx'
import { Select } from '../../widgets/Select.tsx'
import { useRequest } from '../../workbench/use-request.ts'
import { BoardroomMessageCard } from './BoardroomMessageCard.tsx'
import styles from './Feed.module.css'
import { resolveBoardroomIdentity } from './identity.ts'

const FEED_POLL_MS = 15_000

/** What agents posted to the Core's boardroom. */
export function AgentFeedRoom() {
  const feed = useRequest('boardroom', kelvoOS.getBoardroom, { every: FEED_POLL_MS })
  const [author, setAuthor] = useState('')
  const posts = (feed.value?.feed ?? [])
    .map((row) => ({ row, author: resolveBoardroomIdentity(row.agent).label }))
    .toSorted((a, b) => (b.row.ts ?? '').localeCompare(a.row.ts ?? ''))
  const authors = [...new Set(posts.map((post) => post.author))].toSorted((a, b) =>
    a.localeCompare(b),
  )
  // Drops a filter whose author has no posts left: the list would be empty, and the reason hidden.
  if (feed.value && author && !authors.includes(author)) setAuthor('')
  const shown = posts.filter((post) => !author || post.author === author)
  return (
    <section className={styles.feed} aria-label="Agent feed">
      <header>
        <div className={styles.title}>
          <h2>Feed</h2>
          <p>Agent posts from this workspace's boardroom feed. Read-only.</p>
        </div>
        {authors.length > 0 && (
          <Select label="Filter feed by agent" value={author} onChoose={setAuthor}>
            <option value="">All agents</option>
            {authors.map((name) => (
              <option key={name}>{name}</option>
            ))}
          </Select>
        )}
        <Button onClick={() => void feed.refresh()}>Refresh</Button>
      </header>
      {feed.error && <Note tone="warning">Feed unavailable ({feed.error.message}).</Note>}
      {feed.value && !feed.error && shown.length === 0 && (
        <div className={styles.nothing}>
          <EmptyState title="No feed posts yet.">
            Agents post to the connected Core's boardroom feed as they work. New posts land here,
            newest first.
          </EmptyState>
        </div>
      )}
      {withKeys(shown).map(({ key, row }) => (
        <BoardroomMessageCard
          key={key}
          agent={row.agent ?? ''}
          time={formatShortTime(row.ts ?? '')}
          channel={row.channel ?? ''}
          title={row.title ?? ''}
          body={row.body ?? ''}
          itemLabel="post"
        />
      ))}
    </section>
  )
}

/** Gives each post a React key that stays while others come and go. Two posts may be the same. */
function withKeys(posts: readonly { row: BoardroomFeedRow }[]) {
  const counts = new Map<string, number>()
  return posts.map(({ row }) => {
    const name = row.messageId || [row.ts, row.agent, row.title].join('|')
    const count = counts.get(name) ?? 0
    counts.set(name, count + 1)
    return { row, key: `${name}|${count}` }
  })
}
