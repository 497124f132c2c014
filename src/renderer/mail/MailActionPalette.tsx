import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { Chooser } from '../widgets/Chooser.tsx'
import { Dialog } from '../widgets/Dialog.tsx'
import { useDialogHotkeys } from '../widgets/hotkey-router.ts'
import styles from './MailCards.module.css'
import { type MailPaletteCommand, matchesPaletteQuery } from './palette-commands.ts'

interface MailActionPaletteProps {
  commands: readonly MailPaletteCommand[]
  onClose: () => void
}

export function MailActionPalette({ commands, onClose }: MailActionPaletteProps) {
  const [query, setQuery] = useState('')
  const content = useRef<HTMLDivElement>(null)
  // ⌘⇧K, which opens the palette, closes it too.
  useDialogHotkeys(content, (action) => {
    if (action === 'screen-actions') onClose()
    return action === 'screen-actions'
  })
  return (
    <Dialog label="Mail actions" onClose={onClose} width={480}>
      <div ref={content}>
        <Chooser
          label="Mail action"
          placeholder="Mail action"
          query={query}
          onQuery={setQuery}
          items={commands.filter(({ label, keys = '' }) =>
            matchesPaletteQuery(query, `${label} ${keys}`),
          )}
          keyOf={({ id }) => id}
          empty="No matching action."
          onChoose={({ hint, run }) => {
            if (hint) return
            // While the dialog is open, nothing behind it can take the focus.
            flushSync(onClose)
            run()
          }}
        >
          {({ label, keys, hint }) => (
            <>
              <span className={hint && styles.unavailable} title={hint}>
                {hint ? `${label} · ${hint}` : label}
              </span>
              {keys && <kbd>{keys}</kbd>}
            </>
          )}
        </Chooser>
        <p className={styles.paletteKeys}>↑↓ navigate · Enter run · Esc close</p>
      </div>
    </Dialog>
  )
}
