import { useEffect, useRef, useState } from 'react'
import type { ConsentRecord } from '../../shared/application/state.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { APP_LOGO_URL } from '../styles/logo.ts'
import { Button } from '../widgets/Button.tsx'
import { ErrorNote } from '../widgets/Note.tsx'
import styles from './ConsentGate.module.css'
import { Gate } from './Gate.tsx'
import { renderTermsMarkdownBlocks } from './terms-markdown.tsx'
import { TERMS_OF_USE_MARKDOWN, TERMS_VERSION } from './terms-version.ts'

const SUMMARY = [
  [
    'You get',
    'Orrelin OS, the workbench, the bundled Orrelin Order skills, and the agentic infrastructure. Free.',
  ],
  [
    'We get',
    'Usage records, tasks, AI chats, terminal sessions, and boardroom work needed to run and improve Orrelin OS. We never sell, rent, or trade it.',
  ],
  [
    'You agree',
    'Not to upload PHI / HIPAA-covered data, and to supervise agentic actions that use your accounts, files, or connected services.',
  ],
] as const

export function ConsentGate({ onAccept }: { onAccept: (record: ConsentRecord) => void }) {
  const [accepted, setAccepted] = useState(false)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useState('')
  const terms = useRef<HTMLElement>(null)
  // Focused, the terms are read out by screen readers and scrolled by the arrow keys.
  useEffect(() => terms.current!.focus({ focusVisible: false }), [])

  async function accept() {
    if (!accepted || saving) return
    setSaving(true)
    setError('')
    try {
      onAccept(await kelvoOS.acceptConsent(TERMS_VERSION))
    } catch (failure) {
      setError(errorMessage(failure))
      setSaving(false)
    }
  }

  return (
    <Gate label="Welcome to Orrelin OS" className={styles.gate}>
      <div className={styles.card}>
        <header className={styles.header}>
          <img src={APP_LOGO_URL} alt="" />
          <div>
            <h1>Welcome to Orrelin OS</h1>
            <p>One quick read on the deal before we continue.</p>
          </div>
        </header>
        <dl className={styles.summary}>
          {SUMMARY.map(([label, text]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{text}</dd>
            </div>
          ))}
        </dl>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it. */}
        <section ref={terms} className={styles.terms} aria-label="Terms of Use" tabIndex={0}>
          {renderTermsMarkdownBlocks(TERMS_OF_USE_MARKDOWN)}
        </section>
        {error && <ErrorNote message={error} />}
        <div className={styles.accept}>
          <label>
            <input
              type="checkbox"
              checked={accepted}
              onChange={(event) => setAccepted(event.target.checked)}
            />
            I have read and accept the Orrelin OS Terms of Use.
          </label>
          <Button look="primary" disabled={!accepted || saving} onClick={accept}>
            {saving ? 'Saving…' : 'Continue to Orrelin OS'}
          </Button>
        </div>
        <footer className={styles.version}>Terms version {TERMS_VERSION}</footer>
      </div>
    </Gate>
  )
}
