// Filter, grouping, order and reach of the desk's task list.
import { Button } from '../../lib/kit/Button.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { CompactSelect } from './CompactSelect.tsx'
import styles from './DeskListOptions.module.css'
import { type DeskListSettings, FILTERS } from './deskTasks.ts'

const GROUPS = [
  { value: 'none', label: 'Flat' },
  { value: 'queue', label: 'By queue' },
  { value: 'due', label: 'By when' },
] as const

export interface DeskListOptionsProps {
  settings: DeskListSettings
  isOnDesk: boolean
  /** What was captured stands in one list by its dates: only tasks of the desk's own can be gathered and ranked. */
  hasOwn: boolean
  onChange: (part: Partial<DeskListSettings>) => void
}

export function DeskListOptions({ settings, isOnDesk, hasOwn, onChange }: DeskListOptionsProps) {
  const { filter, group, ranked, view, scope } = settings
  const isTable = view === 'table'
  const isEverywhere = scope === 'all'
  return (
    <>
      <Segmented label="Which tasks" value={filter} options={FILTERS} onChange={(next) => onChange({ filter: next })} />
      <div className={styles.line}>
        {hasOwn && (
          <>
            <CompactSelect
              title="How rows are gathered"
              value={group}
              options={GROUPS}
              onChange={(next) => onChange({ group: GROUPS.find(({ value }) => value === next)?.value ?? 'none' })}
            />
            <Button
              small
              icon="sort"
              aria-pressed={ranked}
              data-tip={ranked ? 'Most pressing first' : 'By due date'}
              onClick={() => onChange({ ranked: !ranked })}
            >
              {ranked ? 'Ranked' : 'Sort'}
            </Button>
            <Button
              small
              icon={isTable ? 'list' : 'table_rows'}
              data-tip={isTable ? 'Back to the list' : 'Show every field as a table'}
              onClick={() => onChange({ view: isTable ? 'list' : 'table' })}
            >
              {isTable ? 'List' : 'Table'}
            </Button>
          </>
        )}
        {isOnDesk && (
          <Button
            small
            icon={isEverywhere ? 'public' : 'desk'}
            data-tip={isEverywhere ? 'Showing everything — click for this desk only' : 'Showing this desk — click for the whole workspace'}
            onClick={() => onChange({ scope: isEverywhere ? 'desk' : 'all' })}
          >
            {isEverywhere ? 'Everywhere' : 'This desk'}
          </Button>
        )}
      </div>
      {!isOnDesk && (
        <small
          className={styles.note}
          data-tip="This task list shows the tasks of the desk it is placed on. Opened on its own, it shows every task."
        >
          Every task · shows a desk's tasks when placed on one
        </small>
      )}
    </>
  )
}
