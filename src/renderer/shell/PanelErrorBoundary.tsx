import { Component, type ReactNode } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { Button } from '../widgets/Button.tsx'
import { EmptyState } from '../widgets/EmptyState.tsx'

interface Props {
  /** The title of the panel's tab. */
  title: string
  children: ReactNode
}

/** One screen that can't be drawn must not take the others along, nor the terminals in them. */
export class PanelErrorBoundary extends Component<Props, { message: string | null }> {
  static getDerivedStateFromError(error: unknown) {
    return { message: errorMessage(error) }
  }

  override state = { message: null }

  override componentDidCatch(error: unknown): void {
    console.error(`[orrelin-os] "${this.props.title}" can't be drawn`, error)
  }

  override render(): ReactNode {
    const { message } = this.state
    if (message === null) return this.props.children
    return (
      <div role="alert">
        <EmptyState
          title={`${this.props.title} hit a display error.`}
          action={
            <Button look="primary" onClick={() => this.setState({ message: null })}>
              Try again
            </Button>
          }
        >
          {message}
        </EmptyState>
      </div>
    )
  }
}
