// What came in from a file, and what did not or not as it was.
import { Button } from '../../lib/kit/Button.tsx'
import type { PlaceReport } from '../core/placeQueue.ts'
import type { DrawDialog } from '../core/registry.ts'
import styles from '../dialogs/dialogs.module.css'
import own from './files.module.css'

interface ReportAction {
  label: string
  run: () => unknown
}

const Body: DrawDialog['Body'] = ({ onClose, props }) => {
  const reports = (Array.isArray(props.reports) ? props.reports : []) as readonly PlaceReport[]
  const action = props.action as ReportAction | undefined
  return (
    <div className={styles.form}>
      <div className={own.reports}>
        {reports.map(({ lines, name }) => (
          <section key={name}>
            <h3>{name}</h3>
            <ul>
              {lines.map((line) => (
                <li key={line}>{line}</li>
              ))}
            </ul>
          </section>
        ))}
      </div>
      <footer>
        {action && <Button onClick={onClose}>Cancel</Button>}
        <Button
          tone="primary"
          autoFocus
          onClick={() => {
            onClose()
            action?.run()
          }}
        >
          {action?.label ?? 'OK'}
        </Button>
      </footer>
    </div>
  )
}
export default { id: 'import-report', title: 'Import report', width: 480, Body } satisfies DrawDialog
