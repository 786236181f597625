// Keeps a widget that fails from taking the desk with it. Its content is not touched, and it can be tried again.
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { api } from '../api/index.ts'
import { messageOf, stackOf } from '../error/report.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { Button } from '../kit/Button.tsx'
import styles from './WidgetErrorBoundary.module.css'

interface Props {
  widgetId?: string
  /** What the widget is called in the message. */
  label?: string
  /** Draws what else has to be there while the widget is not. */
  around?: (panel: ReactNode) => ReactNode
  children?: ReactNode
}

export class WidgetErrorBoundary extends Component<Props, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const { widgetId, label } = this.props
    console.error('[WidgetErrorBoundary]', widgetId, label, error, componentStack)
    const context = `${label ?? 'widget'}${widgetId ? ` (${widgetId})` : ''}`
    try {
      const report = {
        kind: 'widget-error',
        message: messageOf(error),
        stack: stackOf(error),
        componentStack: componentStack ?? null,
        context,
      }
      Promise.resolve(api.crash.report(report)).catch(() => {})
    } catch {
      // The panel matters more than the log.
    }
  }

  override render() {
    const { label = 'widget', around = (panel) => panel, children } = this.props
    if (!this.state.failed) return children
    return around(
      <div className={styles.panel} role="alert">
        <SymbolIcon name="warning" size={20} />
        <strong>This {label} hit a problem</strong>
        <p>The rest of your desk is fine and nothing was lost.</p>
        <Button small icon="refresh" onClick={() => this.setState({ failed: false })}>
          Retry
        </Button>
      </div>,
    )
  }
}
