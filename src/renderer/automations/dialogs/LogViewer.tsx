import { useEffect, useRef, useState } from 'react'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import { kelvoOS } from '../../bridge.ts'
import { Button } from '../../widgets/Button.tsx'
import { Dialog } from '../../widgets/Dialog.tsx'
import { ErrorNote } from '../../widgets/Note.tsx'
import { lastPathSegments } from '../../widgets/paths.ts'
import { Spinner } from '../../widgets/Spinner.tsx'
import { useRequest } from '../../workbench/use-request.ts'
import { ComposerHeader } from './ComposerParts.tsx'
import styles from './LogViewer.module.css'

const LOG_VIEWER_TAIL_LINES = 2000
const COPIED_MS = 2000

interface LogViewerProps {
  request: { path: string; label: string }
  onClose: () => void
}

/** The end of a run's log. */
export function AutomationLogViewer({ request: { path, label }, onClose }: LogViewerProps) {
  const { value, error, refresh } = useRequest(['run-log', path], () => kelvoOS.readFile(path))
  const [isReading, setIsReading] = useState(false)
  const [copied, setCopied] = useState<'path' | 'tail' | null>(null)
  const log = value && !error ? cutTail(value.content) : null
  const body = useRef<HTMLElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new text is shown from its end.
  useEffect(() => {
    if (body.current) body.current.scrollTop = body.current.scrollHeight
  }, [log?.tail])
  useEffect(() => {
    if (!copied) return
    const timer = setTimeout(() => setCopied(null), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copied])

  /** Ignores that the clipboard or the desktop refuses: the viewer stays as it was. */
  const attempt = (request: Promise<unknown>) => void request.catch(() => {})
  const copy = (what: 'path' | 'tail', text: string) =>
    attempt(navigator.clipboard.writeText(text).then(() => setCopied(what)))

  async function readAgain(): Promise<void> {
    setIsReading(true)
    await refresh()
    setIsReading(false)
  }

  return (
    <Dialog label={label} width={900} className={styles.dialog} onClose={onClose}>
      <ComposerHeader title={label} onClose={onClose}>
        <button
          type="button"
          className={styles.path}
          title="Click to copy the full log path"
          onClick={() => copy('path', path)}
        >
          <code>{visibleSigns(path)}</code>
          {copied === 'path' && ' copied ✓'}
        </button>
      </ComposerHeader>
      <p className={styles.meta}>
        {lastPathSegments(path)}
        {log && value && ` · ${describeLines(log)} · ${kilobytes(value.size)} KB`}
      </p>
      {error ? (
        <ErrorNote message={withAdvice(error.message)} />
      ) : log ? (
        <section
          ref={body}
          className={styles.log}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it.
          tabIndex={0}
          aria-label={`${label} log content`}
        >
          <pre>{log.tail || '(empty log)'}</pre>
        </section>
      ) : (
        <Spinner />
      )}
      <footer className={styles.footer}>
        {log && (
          <Button onClick={() => copy('tail', log.tail)}>
            {copied === 'tail' ? 'Copied' : 'Copy tail'}
          </Button>
        )}
        <Button onClick={() => attempt(kelvoOS.revealPath(path))}>Reveal in Finder</Button>
        <Button onClick={() => attempt(kelvoOS.openPath(path))}>Open externally</Button>
        <Button disabled={isReading} title="Re-read the log from disk" onClick={readAgain}>
          Refresh
        </Button>
      </footer>
    </Dialog>
  )
}

interface LogTail {
  tail: string
  shown: number
  total: number
}

function cutTail(content: string): LogTail {
  const lines = content.split('\n')
  const tail = lines.slice(-LOG_VIEWER_TAIL_LINES)
  return { tail: tail.join('\n'), shown: tail.length, total: lines.length }
}

function describeLines({ shown, total }: LogTail): string {
  if (total > shown) return `last ${shown.toLocaleString()} of ${total.toLocaleString()} lines`
  return `${total.toLocaleString()} ${total === 1 ? 'line' : 'lines'}`
}

function kilobytes(bytes: number): string {
  return Math.max(1, Math.round(bytes / 1024)).toLocaleString()
}

/** For a log that is too large or no text, advises to open it in another program. */
function withAdvice(message: string): string {
  return /too large|binary/i.test(message) ? `${message} — open it externally instead.` : message
}
