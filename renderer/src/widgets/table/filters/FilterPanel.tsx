// The rules by which a table shows some of its rows.
import { type RefObject, useRef } from 'react'
import { dateCellText } from '../../../../../shared/cells/cellDates.ts'
import type { TableColumn } from '../../../../../shared/records/table.ts'
import { Button } from '../../../lib/kit/Button.tsx'
import { SelectField } from '../../../lib/kit/Field.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { iconOfType } from '../../fields/fieldContent.ts'
import { OptionChip } from '../../fields/options.tsx'
import { TypedValue } from '../../fields/TypedValue.tsx'
import type { FilterRule, TableFilter, TableToolbarProps } from '../types.ts'
import styles from './filters.module.css'
import { isFilterable, newRule, OPERATORS, operatorsOf, takesList, takesValue, withOperator } from './rules.ts'

interface FilterPanelProps extends Pick<TableToolbarProps, 'columns' | 'config' | 'setViewConfig'> {
  anchor: RefObject<Element | null>
  onClose: () => void
}

export function FilterPanel({ columns, config, setViewConfig, anchor, onClose }: FilterPanelProps) {
  const { conjunction, rules }: TableFilter = config.filter ?? { conjunction: 'and', rules: [] }
  const choices = columns.filter(isFilterable)
  const [first] = choices
  // What is typed is stored a moment later; by then other rules may have changed.
  const latest = useRef(config)
  latest.current = config
  const set = (next: readonly FilterRule[], by = conjunction) => {
    const filter = next.length ? { conjunction: by, rules: [...next] } : undefined
    latest.current = { ...latest.current, filter }
    setViewConfig(latest.current)
  }
  const change = (rule: FilterRule) => set((latest.current.filter?.rules ?? []).map((one) => (one.id === rule.id ? rule : one)))
  return (
    <Popover anchor={anchor} onClose={onClose} label="Filter rows" className={styles.panel}>
      {rules.length ? (
        <ul>
          {rules.map((rule, index) => (
            <li key={rule.id}>
              {index === 0 && <span className={styles.joint}>Where</span>}
              {index === 1 && (
                <SelectField
                  aria-label="How the rules are joined"
                  value={conjunction}
                  onChange={(by) => set(rules, by === 'or' ? 'or' : 'and')}
                  options={[
                    { value: 'and', label: 'and' },
                    { value: 'or', label: 'or' },
                  ]}
                />
              )}
              {index > 1 && <span className={styles.joint}>{conjunction}</span>}
              {first && <RuleEditor rule={rule} choices={choices} fallback={first} onChange={change} />}
              <IconButton small icon="close" label="Remove filter" onClick={() => set(rules.filter(({ id }) => id !== rule.id))} />
            </li>
          ))}
        </ul>
      ) : (
        <p>No filters yet. Add one to show only the rows you want.</p>
      )}
      <footer>
        <Button tone="plain" icon="add" disabled={!first} onClick={() => first && set([...rules, newRule(first)])}>
          Add filter
        </Button>
        {rules.length > 0 && (
          <Button tone="plain" onClick={() => set([])}>
            Clear all
          </Button>
        )}
      </footer>
    </Popover>
  )
}

interface RuleEditorProps {
  rule: FilterRule
  choices: readonly TableColumn[]
  fallback: TableColumn
  onChange: (rule: FilterRule) => void
}
function RuleEditor({ rule, choices, fallback, onChange }: RuleEditorProps) {
  const own = choices.find(({ id }) => id === rule.columnId)
  const column = own ?? fallback
  const offered = operatorsOf(column).map((operator) => ({ value: operator as string, label: OPERATORS[operator] }))
  const isOffered = offered.some(({ value }) => value === rule.operator)
  // A column that went or has another type leaves a rule that says nothing. It must not look like one that does.
  const blank = (value: string) => ({ value, label: 'Choose…' })
  return (
    <>
      <SelectField
        aria-label="Column"
        value={rule.columnId}
        onChange={(id) => {
          const chosen = choices.find((one) => one.id === id)
          if (chosen) onChange({ ...newRule(chosen), id: rule.id })
        }}
        options={[
          ...(own ? [] : [blank(rule.columnId)]),
          ...choices.map(({ id, type, label }) => ({ value: id, label: label || 'Untitled', icon: iconOfType(type) })),
        ]}
      />
      <SelectField
        aria-label="Condition"
        value={rule.operator}
        onChange={(operator) => onChange({ ...withOperator(rule, operator), columnId: column.id })}
        options={isOffered ? offered : [blank(rule.operator), ...offered]}
      />
      <div className={styles.value}>
        {own && isOffered && takesValue(rule.operator) && (
          // Another column begins without a value, also in the field.
          <RuleValue key={column.id} rule={rule} column={column} onChange={(value) => onChange({ ...rule, value })} />
        )}
      </div>
    </>
  )
}

interface RuleValueProps {
  rule: FilterRule
  column: TableColumn
  onChange: (value: unknown) => void
}
function RuleValue({ rule: { operator, value }, column, onChange }: RuleValueProps) {
  const options = column.config.options ?? []
  if (takesList(operator)) {
    const ids = Array.isArray(value) ? value.map(String) : []
    if (!options.length) return <span className={styles.joint}>No options defined</span>
    return options.map((option) => {
      const isOn = ids.includes(option.id)
      return (
        <button
          key={option.id}
          type="button"
          aria-pressed={isOn}
          className={styles.choice}
          onClick={() => onChange(isOn ? ids.filter((id) => id !== option.id) : [...ids, option.id])}
        >
          <OptionChip option={option} />
        </button>
      )
    })
  }
  switch (column.type) {
    case 'single-select':
      return (
        <SelectField
          aria-label="Value"
          value={typeof value === 'string' ? value : ''}
          onChange={(id) => onChange(id || null)}
          options={[{ value: '', label: 'Select…' }, ...options.map(({ id, label }) => ({ value: id, label }))]}
        />
      )
    case 'date':
      return (
        <input
          type="date"
          className="zv-field"
          aria-label="Value"
          defaultValue={dateCellText({ config: {} }, value)}
          // An unfinished year is no day yet.
          onChange={({ currentTarget: { valueAsNumber: day } }) => onChange(day > FIRST_DAY ? day : null)}
        />
      )
    case 'number':
      return <TypedValue type="number" value={value} onChange={onChange} />
    default:
      return <TypedValue type="text" value={value} onChange={onChange} />
  }
}

const FIRST_DAY = Date.UTC(1000, 0)
