import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '../../../shared/values.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import { kelvoOS } from '../../bridge.ts'
import { Button } from '../../widgets/Button.tsx'
import { copyTextToClipboard } from '../../widgets/copy-text.ts'
import { useSecurityPage } from '../page-context.ts'
import styles from './Parts.module.css'

const COPIED_SHOWN_MS = 1500
const REVEAL_UNAVAILABLE_NOTE = 'outside approved roots by design — copy the path instead'

interface SecurityPathChipProps {
  path: string
  label?: string
  /** Whether there is such a file. It can be revealed only if it also lies in an approved root. */
  exists?: boolean
  /** Why a file that isn't there can't be revealed. */
  hint?: string
  /** Without the path itself. */
  compact?: boolean
}

/** A real path of the Core, to copy or to show in the file manager. */
export function SecurityPathChip(props: SecurityPathChipProps) {
  const { path, label, exists = true, hint, compact = false } = props
  const { announce, reportFailure, canReveal } = useSecurityPage()
  const mayReveal = exists && canReveal(path)
  const why = exists ? REVEAL_UNAVAILABLE_NOTE : hint
  const copying = useCopied()
  const shown = visibleSigns(path)

  async function copy(): Promise<void> {
    const isCopied = await copying.copy(path)
    announce(
      isCopied ? `Copied ${label ?? 'path'} to clipboard` : 'Copy failed — clipboard unavailable',
    )
  }

  async function reveal(): Promise<void> {
    try {
      await kelvoOS.revealPath(path)
      announce('Revealed in Finder')
    } catch (error) {
      reportFailure(`Reveal blocked: ${errorMessage(error)}`)
    }
  }

  return (
    <span className={styles.path} title={mayReveal ? shown : `${shown} — ${why}`}>
      {label && <b>{label}</b>}
      {!compact && <code>{shown}</code>}
      <Button look="quiet" onClick={() => void copy()}>
        {copying.isCopied ? 'Copied' : compact ? 'Copy path' : 'Copy'}
      </Button>
      {mayReveal && (
        <Button look="quiet" onClick={() => void reveal()}>
          Reveal
        </Button>
      )}
    </span>
  )
}

/** Copies, and says so for a moment. */
export function useCopied() {
  const [isCopied, setCopied] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return {
    isCopied,
    async copy(text: string): Promise<boolean> {
      const hasCopied = await copyTextToClipboard(text)
      clearTimeout(timer.current)
      setCopied(hasCopied)
      timer.current = setTimeout(() => setCopied(false), COPIED_SHOWN_MS)
      return hasCopied
    },
  }
}
