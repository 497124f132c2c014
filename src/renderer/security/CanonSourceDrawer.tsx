import { X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { useTakesCommits } from '../files/commit-to-core.ts'
import { Button, IconButton } from '../widgets/Button.tsx'
import { useFocusReturn } from '../widgets/focus-return.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import { Spinner } from '../widgets/Spinner.tsx'
import styles from './CanonSourceDrawer.module.css'
import { CanonSourceView } from './CanonSourceView.tsx'
import { CANON_CHANGED } from './canon-review.ts'
import { splitAtFirstMatch, stampLastReviewed } from './model/canon-text.ts'
import { type CoreSource, useSecurityPage } from './page-context.ts'
import { SecurityPathChip, useCopied } from './parts/PathChip.tsx'
import { SurfaceList } from './SurfaceList.tsx'
import { useCanonSource } from './use-canon-source.ts'

interface CanonSourceDrawerProps {
  source: CoreSource
  onClose: () => void
}

/** The raw text of the Core's security canon or gates registry, beside the panels made of it. */
export function CanonSourceDrawer({ source, onClose }: CanonSourceDrawerProps) {
  const { posture, canonPath, registryPath } = useSecurityPage()
  const isCanon = source.file === 'canon'
  const noun = source.file
  const path = isCanon ? canonPath : registryPath
  const text = useCanonSource(path, noun)
  const drawer = useRef<HTMLElement>(null)
  useFocusReturn(drawer)
  useEffect(() => {
    drawer.current!.focus({ preventScroll: true })
    drawer.current!.scrollIntoView?.({ block: 'start' })
  }, [])

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return
    event.stopPropagation()
    onClose()
  }

  const { content, unreadable } = text
  const highlight = source.highlight ?? ''
  const isMissing = content !== null && highlight && !splitAtFirstMatch(content, highlight)
  return (
    <section
      ref={drawer}
      tabIndex={-1}
      aria-label={isCanon ? 'Security canon source' : 'Gates registry source'}
      className={styles.drawer}
      onKeyDown={onKeyDown}
    >
      <header>
        <b>{isCanon ? 'Security canon' : 'Gates registry'}</b>
        <span>
          {path || 'path unknown'}
          {isCanon && posture?.lastReviewed && ` · last reviewed ${posture.lastReviewed}`}
        </span>
        {path && <SecurityPathChip path={path} compact />}
        <IconButton label={`Close ${noun} drawer`} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      {isCanon && <CanonActions path={path} source={text} />}
      {isCanon && <SurfaceList />}
      {isMissing && (
        <p role="status">
          Exact text not found — the {noun} changed since this posture load. Refresh posture.
        </p>
      )}
      {content === null && !unreadable && <Spinner label={`Loading ${noun}`} />}
      {unreadable && <ErrorNote message={`${noun} unreadable: ${unreadable}`} />}
      {content !== null && <CanonSourceView content={content} highlight={highlight} />}
    </section>
  )
}

interface CanonActionsProps {
  path: string
  source: ReturnType<typeof useCanonSource>
}

function CanonActions({ path, source }: CanonActionsProps) {
  const { announce, reportFailure } = useSecurityPage()
  const { content, work, note, error, original, isCommitOffered } = source
  const copying = useCopied()
  const takesCommits = useTakesCommits()
  const canStamp = content !== null && stampLastReviewed(content, '') !== null
  const tip = canStamp
    ? 'Rewrites only the last_reviewed: line to today’s date via the guarded saveFile — a file.saved row lands in the Audit Trail'
    : content === null
      ? 'canon not loaded yet'
      : 'canon has no last_reviewed frontmatter — edit it in your editor'

  async function openInEditor(): Promise<void> {
    try {
      await kelvoOS.openInCursor(path)
      announce('Opened the canon in your editor')
    } catch (failure) {
      reportFailure(`Open in editor failed: ${errorMessage(failure)}`)
    }
  }

  async function copyOriginal(): Promise<void> {
    const isCopied = await copying.copy(original)
    announce(
      isCopied
        ? 'Original canon content copied to clipboard'
        : 'Copy failed — clipboard unavailable',
    )
  }

  return (
    <>
      <div className={styles.actions}>
        {/* Not `disabled`: keys still reach the button, whose tip tells why it does nothing. */}
        <Button
          title={tip}
          aria-disabled={!canStamp || work === 'saving'}
          aria-busy={work === 'saving'}
          onClick={() => canStamp && void source.markReviewed()}
        >
          {work === 'saving' ? 'Saving…' : 'Mark reviewed today'}
        </Button>
        {content !== null && !canStamp && (
          <Button title="Open the canon in your editor" onClick={() => void openInEditor()}>
            Open in editor
          </Button>
        )}
        {isCommitOffered && takesCommits && (
          <Button
            title="git commit of this one file inside the Core — commits locally, never pushes"
            disabled={work !== null}
            onClick={() => void source.commit()}
          >
            {work === 'committing' ? 'Committing…' : 'Commit to Core'}
          </Button>
        )}
        <small>user-initiated writes only — drift-checked before, byte-verified after</small>
      </div>
      {source.question}
      {note && <p role="status">{note}</p>}
      {error && (
        <div className={styles.actions}>
          <ErrorNote message={error} />
          {error === CANON_CHANGED && (
            <Button onClick={() => void source.load()}>Refresh file</Button>
          )}
          {original && (
            <Button onClick={() => void copyOriginal()}>
              {copying.isCopied ? 'Copied' : 'Copy original content'}
            </Button>
          )}
        </div>
      )}
    </>
  )
}
