// One step of a flow: what it needs, and what became of it the last time.
import { type FlowAction, type FlowStepResult, isFlowStep, type StepField } from '../../../../shared/automation/flows.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { useFirstField } from '../lib/useFirstField.ts'
import styles from './Flow.module.css'
import { METHODS, STEP_WORDS } from './words.ts'

export interface StepCardProps {
  action: FlowAction
  isNew: boolean
  at: number
  count: number
  result?: FlowStepResult
  /** All others went well. */
  isOnlyFailure: boolean
  isAtWork: boolean
  tables: readonly Table[]
  onType: (field: StepField, value: string) => void
  onChoose: (field: StepField, value: string) => void
  onLeave: () => unknown
  onMove: (by: -1 | 1) => void
  onRemove: () => void
}

function Choice({
  field,
  value,
  label,
  tables,
  onChoose,
}: { field: StepField; value: string; label: string } & Pick<StepCardProps, 'tables' | 'onChoose'>) {
  const isGone = field === 'tableId' && value && !tables.some(({ id }) => id === value)
  return (
    <SelectField aria-label={label} value={value} onChange={(next) => onChoose(field, next)}>
      {field === 'method' && METHODS.map((method) => <option key={method}>{method}</option>)}
      {field === 'tableId' && <option value="">Choose a table…</option>}
      {isGone && <option value={value}>A table that no longer exists</option>}
      {field === 'tableId' &&
        tables.map((table) => (
          <option key={table.id} value={table.id}>
            {tableLabel(table)}
          </option>
        ))}
    </SelectField>
  )
}

export function StepCard(props: StepCardProps) {
  const { action, isNew, at, count, result, isOnlyFailure, isAtWork, tables, onType, onChoose, onLeave, onMove, onRemove } = props
  const words = isFlowStep(action.type) ? STEP_WORDS[action.type] : null
  const label = words?.label ?? action.type
  const isFailed = result?.ok === false
  const place = useFirstField(isNew)
  const fields = Object.entries(words?.fields ?? {}) as [StepField, NonNullable<typeof words>['fields'][StepField]][]
  return (
    <li ref={place} className={join(styles.step, isFailed && styles.failed)}>
      <span className={styles.mark} data-tip={`Step ${at + 1}`}>
        <SymbolIcon name={words?.icon ?? 'help'} size={16} style={toneStyle(words?.tone)} />
      </span>
      <section className={styles.card} aria-label={`Step ${at + 1}: ${label}`}>
        <header>
          <b>{label}</b>
          <span className={styles.tools}>
            <IconButton small icon="arrow_upward" label="Move step up" disabled={at === 0} onClick={() => onMove(-1)} />
            <IconButton small icon="arrow_downward" label="Move step down" disabled={at === count - 1} onClick={() => onMove(1)} />
            <IconButton small icon="close" label="Remove step" onClick={onRemove} />
          </span>
        </header>
        {fields.map(([field, about]) => {
          if (!about) return null
          const value = action[field] ?? ''
          const isMissing = isFailed && about.isNeeded && !value.trim()
          const common = {
            'aria-label': about.label,
            className: join(styles.text, isMissing && styles.missing),
            placeholder: (isMissing && about.missing) || about.placeholder,
            value,
            onBlur: () => void onLeave(),
          }
          return (
            <div key={field} className={join(styles.field, field === 'prompt' && styles.alone)}>
              {field !== 'prompt' && <span>{about.label}</span>}
              {field === 'method' || field === 'tableId' ? (
                <Choice field={field} value={value} label={about.label} tables={tables} onChoose={onChoose} />
              ) : about.rows ? (
                <textarea {...common} rows={about.rows} onChange={(event) => onType(field, event.target.value)} />
              ) : (
                <input type="text" {...common} onChange={(event) => onType(field, event.target.value)} />
              )}
            </div>
          )
        })}
        {isAtWork && (
          <p className={styles.result} role="status">
            <SymbolIcon name="hourglass_empty" size={14} />
            <span>At work…</span>
          </p>
        )}
        {result && !isAtWork && (
          <p className={join(styles.result, isFailed && styles.bad)}>
            <SymbolIcon name={isFailed ? 'error' : 'check'} size={14} />
            <span>{result.message}</span>
            {isFailed && isOnlyFailure && <span className={styles.others}>The other steps ran.</span>}
          </p>
        )}
      </section>
    </li>
  )
}
