// What stands in place of a window or a screen that could not be drawn.
import { Button } from '../kit/Button.tsx'
import { reloadPage } from '../link/connect.ts'
import styles from './RecoveryPanel.module.css'
import { messageOf, stackOf } from './report.ts'

interface Props {
  error: unknown
  componentStack: string | null
  whole: boolean
  onReset: () => void
}

export function RecoveryPanel({ error, componentStack, whole, onReset }: Props) {
  const lines = componentStack
    ?.split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  const copy = () => {
    const details = ['Error: ', '', 'Stack:', stackOf(error) ?? '(none)', '', 'Component stack:', componentStack ?? '(none)']
    details[0] += messageOf(error)
    navigator.clipboard?.writeText(details.join('\n')).catch(() => {})
  }
  return (
    <div className={`${styles.place} ${whole ? styles.whole : ''}`} role="alert">
      <section className={styles.panel}>
        <h1>Something broke in the UI</h1>
        <p>Your data is safe. We caught the error so you don't lose your workspace state.</p>
        <pre className={styles.details}>
          {messageOf(error)}
          {lines?.length ? `\n\nComponent stack:\n${lines.slice(0, 6).join('\n')}` : ''}
        </pre>
        <footer>
          <Button tone="plain" title="Copy the full error + stack to clipboard" onClick={copy}>
            Copy details
          </Button>
          <Button onClick={() => void reloadPage()}>Reload</Button>
          <Button tone="primary" title="Try again without reloading" onClick={onReset}>
            Reset UI
          </Button>
        </footer>
      </section>
    </div>
  )
}
