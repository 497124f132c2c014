import { Check } from 'lucide-react'
import { memo } from 'react'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { PersonaAvatar } from '../personas/PersonaAvatar.tsx'
import { Button } from '../widgets/Button.tsx'
import { Markdown } from '../widgets/Markdown.tsx'
import { lastPathSegments } from '../widgets/paths.ts'
import type { Completion, Spec } from './messages.ts'
import { ChatTypingDots } from './ReplyParts.tsx'
import type { ChatRoomDescriptor } from './rooms.ts'
import styles from './WorkMessages.module.css'

const SHOWN_FILES = 12

interface CompletionBubbleProps {
  completion: Completion
  onSwitchToConsult: () => void
}

export const PersonaChatRoomCompletionBubble = memo(function PersonaChatRoomCompletionBubble({
  completion,
  onSwitchToConsult,
}: CompletionBubbleProps) {
  const { title, text, files, suggestConsult } = completion
  return (
    <section className={styles.completion} aria-label={title || 'Build complete'}>
      <h3>
        <Check aria-hidden="true" />
        {title || 'Build complete'}
      </h3>
      {text && <Markdown text={text} />}
      {files.length > 0 && (
        <ul className={styles.files}>
          {files.slice(0, SHOWN_FILES).map((file) => (
            <li key={file} title={visibleSigns(file)}>
              {lastPathSegments(file, 2)}
            </li>
          ))}
          {files.length > SHOWN_FILES && <li>+{files.length - SHOWN_FILES} more</li>}
        </ul>
      )}
      {suggestConsult && (
        <div className={styles.hint}>
          Next time, Consult is faster.
          <Button look="quiet" onClick={onSwitchToConsult}>
            Switch
          </Button>
        </div>
      )}
    </section>
  )
})

const SPEC_ROWS = { least: 6, most: 22 }

interface SpecCardProps {
  spec: Spec
  persona: ChatRoomDescriptor
  onChange: (spec: Spec) => void
  onCancel: (spec: Spec) => void
  onBuild: (spec: Spec) => void
}

/** Shows the plan of a build: nothing runs before the operator has read it. */
export const PersonaChatRoomBuildSpecCard = memo(function PersonaChatRoomBuildSpecCard(
  props: SpecCardProps,
) {
  const { spec, persona } = props
  const { text, isReady, ask } = spec
  const lines = text.split('\n').length + 1
  return (
    <section className={styles.card} aria-label="Build spec">
      <header>
        <PersonaAvatar persona={persona} size={24} />
        <strong>Build spec · Opus</strong>
        <span>{isReady ? 'review before it runs' : 'drafting…'}</span>
      </header>
      {ask && (
        <p className={styles.ask} title={ask}>
          From: {ask}
        </p>
      )}
      {isReady ? (
        <textarea
          aria-label="Build spec (editable)"
          rows={Math.min(Math.max(lines, SPEC_ROWS.least), SPEC_ROWS.most)}
          value={text}
          onChange={(event) => props.onChange({ ...spec, text: event.target.value })}
        />
      ) : (
        <p className={styles.drafting} role="status">
          <ChatTypingDots />
          {persona.name} is reading the workspace and writing a spec on Opus…
        </p>
      )}
      <footer>
        <Button onClick={() => props.onCancel(spec)}>Cancel</Button>
        {isReady && (
          <Button look="primary" disabled={!text.trim()} onClick={() => props.onBuild(spec)}>
            Build this
          </Button>
        )}
      </footer>
    </section>
  )
})
