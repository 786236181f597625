// What opens below a task: what kind of thing it is, putting it off, its own desk, and its details.
import type { ReactNode } from 'react'
import { addDays } from '../../../../shared/workItems/due.ts'
import { INTENT_LABELS, INTENT_OPTIONS, intentClassOf } from '../../../../shared/workItems/intents.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { CompactSelect } from './CompactSelect.tsx'
import type { TaskRowData } from './deskTasks.ts'
import styles from './TaskDetails.module.css'
import { reclassifyTask, snoozeTask } from './taskActions.ts'

const SNOOZES = [
  { label: '1d', days: 1 },
  { label: '3d', days: 3 },
  { label: '1w', days: 7 },
] as const

export function TaskDetails({ row, hasDesk, children }: { row: TaskRowData; hasDesk: boolean; children: ReactNode }) {
  const { task, item, isSnoozed } = row
  const queue = intentClassOf(item)
  const options = queue in INTENT_LABELS ? INTENT_OPTIONS : [{ value: queue, label: queue }, ...INTENT_OPTIONS]
  return (
    <div className={styles.details}>
      <div className={styles.strip}>
        <div>
          Queue
          <CompactSelect
            title="What this task is actually for — it sets the closing verb too"
            value={queue}
            options={options}
            onChange={(intentClass) => reclassifyTask(task, intentClass)}
          />
        </div>
        <div>
          Snooze
          <span className={styles.snoozes}>
            {SNOOZES.map(({ label, days }) => (
              <button
                key={label}
                type="button"
                data-tip={`Put this down for ${label}; it comes back on its own`}
                onClick={() => snoozeTask(task, addDays(Date.now(), days))}
              >
                {label}
              </button>
            ))}
            {isSnoozed && (
              <button type="button" onClick={() => snoozeTask(task, null)}>
                Wake now
              </button>
            )}
          </span>
        </div>
        <Button
          small
          icon="desk"
          className={styles.desk}
          data-tip={hasDesk ? 'Open this task’s desk' : 'Open this task as a desk and start putting things on it'}
          onClick={() => openDeskById(task.id)}
        >
          {hasDesk ? 'Its desk' : 'Give it a desk'}
        </Button>
      </div>
      {children}
    </div>
  )
}
