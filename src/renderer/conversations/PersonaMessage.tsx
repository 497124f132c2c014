import { memo } from 'react'
import {
  extractSuggestModeMarker,
  hideUnfinishedSuggestion,
} from '../../shared/conversations/markers.ts'
import { Button } from '../widgets/Button.tsx'
import { Markdown } from '../widgets/Markdown.tsx'
import { SpokenOnly } from '../widgets/SpokenOnly.tsx'
import { describeToolActivity } from './consult.ts'
import styles from './Messages.module.css'
import { chatMessageText, type Question, type Reply } from './messages.ts'
import {
  ChatClaudeMissingNotice,
  ChatErrorBlock,
  ChatTypingDots,
  ReplyMeta,
} from './ReplyParts.tsx'

const CHAT_FAST_LANE_HINT =
  "The fast lane looks like it's out for the month. Build mode still runs on your plan."

const MODE_TAGS = { work: 'build brief', forward: 'sent to the workbench', consult: '' }

export const QuestionBubble = memo(function QuestionBubble({ question }: { question: Question }) {
  const tag = question.mode && MODE_TAGS[question.mode]
  return (
    <div className={styles.question}>
      <SpokenOnly>You:</SpokenOnly>
      <p>{question.text}</p>
      {tag && <span className={styles.tag}>{tag}</span>}
    </div>
  )
})

interface PersonaReplyProps {
  reply: Reply
  agentName: string
  /** A reply, a plan or a launch is still open: the room takes nothing else yet. */
  isBusy: boolean
  onRetry: (reply: Reply) => void
  onTakeUp: (reply: Reply) => void
}

export const PersonaReply = memo(function PersonaReply(props: PersonaReplyProps) {
  const { reply, agentName, isBusy } = props
  const { pending, tools, error, retryText, suggest } = reply
  const text = pending ? shownSoFar(reply) : reply.text
  const isMissing = error === 'claude-not-found'
  return (
    <div className={styles.reply} aria-busy={pending}>
      <SpokenOnly>{agentName}:</SpokenOnly>
      {text && <Markdown text={text} />}
      {pending && tools.length > 0 && <p className={styles.meta}>{describeToolActivity(tools)}</p>}
      {pending && !text && <ChatTypingDots />}
      {isMissing ? (
        <ChatClaudeMissingNotice />
      ) : (
        <ChatErrorBlock raw={error} hint="Or switch to Build mode for heavier work." />
      )}
      <ReplyMeta reply={reply} />
      {retryText && (
        <Button disabled={isBusy} onClick={() => props.onRetry(reply)}>
          Retry
        </Button>
      )}
      {reply.laneHint && <p className={styles.meta}>{CHAT_FAST_LANE_HINT}</p>}
      {suggest && (
        <div className={styles.chip}>
          <span>
            {agentName} suggests Build mode: {suggest.reason}
          </span>
          <Button disabled={suggest.used || isBusy} onClick={() => props.onTakeUp(reply)}>
            {suggest.used ? 'Sent' : 'Do it'}
          </Button>
        </div>
      )}
    </div>
  )
})

function shownSoFar(reply: Reply): string {
  return extractSuggestModeMarker(hideUnfinishedSuggestion(chatMessageText(reply))).text
}
