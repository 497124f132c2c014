import { type CSSProperties, useId, useLayoutEffect, useRef, useState } from 'react'
import { PersonaAvatar } from '../../personas/PersonaAvatar.tsx'
import { Button } from '../../widgets/Button.tsx'
import { CopyContentButton } from '../../widgets/CopyContentButton.tsx'
import { Markdown } from '../../widgets/Markdown.tsx'
import styles from './Feed.module.css'
import { resolveBoardroomIdentity } from './identity.ts'

interface BoardroomMessageCardProps {
  agent: string
  /** As it is shown. */
  time: string
  channel: string
  title: string
  body: string
  /** What the copy button's tip calls the message, such as "post". */
  itemLabel: string
}

/** A folded text shows a few lines; drawing much more of it would be for nothing. */
const FOLDED_LENGTH = 3000
/** Longer texts are cut, since drawing them would hang the page. Copying takes the whole text. */
const SHOWN_LENGTH = 200_000
const OVERFLOW_PX = 4

export function BoardroomMessageCard(props: BoardroomMessageCardProps) {
  const { agent, time, channel, title, body, itemLabel } = props
  const identity = resolveBoardroomIdentity(agent)
  const [isExpanded, setIsExpanded] = useState(false)
  const [overflows, setOverflows] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  const id = useId()

  // biome-ignore lint/correctness/useExhaustiveDependencies: another body has another height.
  useLayoutEffect(() => {
    const element = content.current
    if (!element || isExpanded) return
    const measure = () => setOverflows(element.scrollHeight > element.clientHeight + OVERFLOW_PX)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [body, isExpanded])

  const isLong = overflows || body.length > FOLDED_LENGTH
  return (
    <article className={styles.post} style={{ '--tint': identity.color } as CSSProperties}>
      <PersonaAvatar persona={{ ...identity, name: identity.label }} size={34} />
      <div>
        <header>
          <strong>{identity.label}</strong>
          <span>{identity.role}</span>
          {channel && <span>#{channel}</span>}
          <time>{time}</time>
        </header>
        {title && <h3>{title}</h3>}
        {body && (
          <div
            ref={content}
            id={id}
            className={styles.body}
            data-folded={!isExpanded}
            data-fades={!isExpanded && isLong}
          >
            <Markdown text={body.slice(0, isExpanded ? SHOWN_LENGTH : FOLDED_LENGTH)} />
          </div>
        )}
        <footer>
          {body && (isLong || isExpanded) && (
            <Button
              look="quiet"
              aria-expanded={isExpanded}
              aria-controls={id}
              onClick={() => setIsExpanded(!isExpanded)}
            >
              {isExpanded ? 'Show less' : 'Show more'}
            </Button>
          )}
          <CopyContentButton
            tooltip={`Copy ${itemLabel} from ${identity.label}`}
            onCopy={() => navigator.clipboard.writeText([title, body].filter(Boolean).join('\n\n'))}
          />
        </footer>
      </div>
    </article>
  )
}
