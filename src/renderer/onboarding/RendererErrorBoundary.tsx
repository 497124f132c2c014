import { Component, type ReactNode } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { resetLayout } from '../docks/layout-storage.ts'
import { Button } from '../widgets/Button.tsx'
import styles from './RendererErrorBoundary.module.css'

/** What Chromium and the bundler say when a part of the page can't be loaded. No layout causes that. */
const MISSING_FILE = /dynamically imported module|Unable to preload/

/** Stands in for a page that can't be drawn. A saved layout may be why, so it can be reset. */
export class RendererErrorBoundary extends Component<{ children: ReactNode }> {
  static getDerivedStateFromError(error: unknown) {
    return { message: errorMessage(error) }
  }

  override state: { message: string | null } = { message: null }

  override componentDidCatch(error: unknown): void {
    console.error('[orrelin-os] renderer crashed', error)
  }

  override render(): ReactNode {
    const { message } = this.state
    if (message === null) return this.props.children
    const lacksFile = MISSING_FILE.test(message)
    return (
      <main role="alert" className={styles.crash}>
        <h1>Orrelin OS hit a display error.</h1>
        <code>{message}</code>
        <p>
          {lacksFile
            ? 'A part of the app is missing. Your saved files and your layout are safe. If the error returns after a reload, quit the app and start it again.'
            : 'Your saved files are safe. If the error returns after a reload, reset the layout.'}
        </p>
        <div>
          <Button look="primary" onClick={() => location.reload()}>
            Reload
          </Button>
          {!lacksFile && (
            <Button
              onClick={() => {
                resetLayout()
                location.reload()
              }}
            >
              Reset layout
            </Button>
          )}
        </div>
      </main>
    )
  }
}
