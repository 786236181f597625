// Keeps a fault in drawing from leaving a blank window: around the whole window, around one screen, or around one piece that lies over it.
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { RecoveryPanel } from './RecoveryPanel.tsx'
import { reportRenderError } from './report.ts'

interface Props {
  /** "piece": what failed disappears and the rest stays. */
  scope?: 'window' | 'screen' | 'piece'
  /** A new value forgets the fault, so that the next screen is drawn. */
  resetKey?: unknown
  children: ReactNode
}
interface State {
  fault: { error: unknown; componentStack: string | null } | null
}

export class ErrorBoundary extends Component<Props, State> {
  override state: State = { fault: null }

  static getDerivedStateFromError(error: unknown): State {
    return { fault: { error, componentStack: null } }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    this.setState({ fault: { error, componentStack: componentStack ?? null } })
    reportRenderError(error, componentStack ?? null)
  }

  override componentDidUpdate(before: Props) {
    if (this.state.fault && before.resetKey !== this.props.resetKey) this.setState({ fault: null })
  }

  override render() {
    const { fault } = this.state
    const { scope = 'window', children } = this.props
    if (!fault) return children
    if (scope === 'piece') return null
    return <RecoveryPanel {...fault} whole={scope === 'window'} onReset={() => this.setState({ fault: null })} />
  }
}
