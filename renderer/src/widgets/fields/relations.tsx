// Fields that name rows of another table.
import { useEffect, useRef, useState } from 'react'
import { filledRows } from '../../../../shared/cells/filledRows.ts'
import { recordText } from '../../../../shared/cells/recordText.ts'
import type { ColumnConfig, Table, TableRow } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { MenuRow, MenuTitle } from '../../lib/kit/Menu.tsx'
import { findNamed } from '../../lib/page/FindField.tsx'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { useTableStore, withChosen } from '../../lib/stores/tables.ts'
import { ChoiceList, ChoiceSearch, FurtherChoices } from './ChoiceList.tsx'
import type { EditorProps } from './fieldProps.ts'
import styles from './fields.module.css'
import { RemoveButton } from './options.tsx'

const noRows: readonly TableRow[] = []
/** Beyond that nobody reads through the list. */
const SEARCHED_FROM = 12
const MOST_SHOWN = 100

/** With what is loaded already it costs nothing. */
export function loadRelatedTable(tableId: string): void {
  const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
  ensureTableLoaded(tableId)
    .then((found) => found && ensureRowsLoaded(tableId))
    .catch((error) => console.warn('[tables] a related table could not be read', error))
}

/** The table that a relation leads to, loaded when somebody looks. */
export function useRelatedTable(tableId: string | null | undefined): { table: Table | undefined; rows: readonly TableRow[] } {
  const table = useTableStore(({ tables }) => (tableId ? tables[tableId] : undefined))
  const rows = useTableStore((state) => (tableId ? state.rows[tableId] : undefined)) ?? noRows
  useEffect(() => {
    if (tableId) loadRelatedTable(tableId)
  }, [tableId])
  return { table, rows }
}

/** What tells apart records of one name. */
function furtherText(table: Table, row: TableRow, name: string): string {
  const texts = table.schema.columns.flatMap(({ id, type }) => (type === 'text-short' || type === 'number' ? (row.cells[id] ?? []) : []))
  return texts
    .map(String)
    .filter((text) => text && text !== name)
    .slice(0, 2)
    .join(', ')
}

export const RecordChip = ({ text, onUnlink }: { text: string; onUnlink?: () => void }) => (
  <span className={styles.chip}>
    <SymbolIcon name="link" size={13} />
    <span>{text}</span>
    {onUnlink && <RemoveButton label="Unlink" onClick={onUnlink} />}
  </span>
)

export function RelationEditor({ def, value, variant, onCommit, autoFocus, typed, onDone }: EditorProps<string[]>) {
  const { tableId, displayColumnId, multi } = def.config
  const { table, rows } = useRelatedTable(tableId)
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(!!autoFocus)
  const [sought, setWanted] = useState(typed?.trim() ?? '')
  if (!table) {
    return (
      <span className={styles.quiet}>
        <SymbolIcon name="link_off" size={14} /> Set target table
      </span>
    )
  }
  const byId = new Map(rows.map((row) => [row.id, row]))
  const linked = value.flatMap((id) => byId.get(id) ?? [])
  const isLinked = new Set(value)
  const records = filledRows(rows, table.schema.columns)
  const free = records.filter(({ id }) => !isLinked.has(id))
  // A short list has no field to search in, and the letters lead to its rows.
  const isSearched = free.length > SEARCHED_FROM
  const wanted = isSearched ? sought : ''
  const said = isOpen
    ? free.map((row) => {
        const name = recordText(table, row, displayColumnId)
        return { id: row.id, name, more: furtherText(table, row, name) }
      })
    : []
  const fitting = findNamed(said, wanted, ({ name, more }) => `${name} ${more}`)
  const found = fitting.slice(0, MOST_SHOWN)
  const [first] = found
  const isNamed = wanted.trim() !== '' && !!first?.name.toLowerCase().startsWith(wanted.trim().toLowerCase())
  const isMulti = multi !== false
  const close = () => {
    setIsOpen(false)
    setWanted('')
    onDone?.()
  }
  const pick = (id: string) => () => {
    onCommit(isMulti ? [...value, id] : [id])
    // What is typed next is another name.
    setWanted('')
    if (!isMulti) close()
  }
  return (
    <div className={join(styles.chips, variant === 'widget' && styles.roomy)}>
      {linked.map((row) => (
        <RecordChip
          key={row.id}
          text={recordText(table, row, displayColumnId)}
          onUnlink={() => onCommit(value.filter((id) => id !== row.id))}
        />
      ))}
      {!linked.length && <span className={styles.none}>—</span>}
      <button ref={button} type="button" className={styles.add} aria-expanded={isOpen} onClick={() => (isOpen ? close() : setIsOpen(true))}>
        <SymbolIcon name="add_link" size={14} /> link
      </button>
      {isOpen && (
        <ChoiceList
          anchor={button}
          label={def.label}
          typed={typed}
          onClose={close}
          head={
            <>
              <MenuTitle>{`${table.title} — ${isMulti ? 'pick records' : 'pick a record'}`}</MenuTitle>
              {isSearched && (
                <ChoiceSearch
                  label="Find a record"
                  value={wanted}
                  onChange={setWanted}
                  onEnter={() => first && pick(first.id)()}
                  onLeave={close}
                  // Who only looked for something leaves without it.
                  onTab={() => isNamed && first && pick(first.id)()}
                />
              )}
            </>
          }
          empty={
            free.length
              ? !found.length && 'No record has these words.'
              : records.length
                ? 'All rows linked.'
                : 'No rows in target table yet.'
          }
        >
          {found.map(({ id, name, more }) => (
            <MenuRow key={id} icon="link" className={more && styles.record} label={name} end={more} onClick={pick(id)} />
          ))}
          <FurtherChoices count={fitting.length - found.length} />
        </ChoiceList>
      )}
    </div>
  )
}

export interface RelationConfigEditorProps {
  config: ColumnConfig
  /** A table does not link to itself. */
  excludeTableId?: string
  onChange: (config: ColumnConfig) => void
}

export function RelationConfigEditor({ config, excludeTableId, onChange }: RelationConfigEditorProps) {
  const [tables, setTables] = useState<readonly Table[]>([])
  const { table } = useRelatedTable(config.tableId)
  useEffect(() => {
    api.tables.list().then(setTables, () => {})
  }, [])
  const choices = withChosen(tables, table)
    .filter(({ id }) => id !== excludeTableId)
    .sort((a, b) => a.title.localeCompare(b.title))
  const columns = (table?.schema.columns ?? []).filter(({ type }) => type === 'text-short' || type === 'text-long' || type === 'number')
  return (
    <div className={styles.settings}>
      <SelectField
        label="Linked table"
        value={config.tableId ?? ''}
        onChange={(id) => onChange({ ...config, tableId: id || null, displayColumnId: null })}
        options={[{ value: '', label: '— pick a table —' }, ...choices.map((one) => ({ value: one.id, label: tableLabel(one) }))]}
      />
      {config.tableId && (
        <>
          <SelectField
            label="Display column"
            value={config.displayColumnId ?? ''}
            onChange={(id) => onChange({ ...config, displayColumnId: id || null })}
            options={[{ value: '', label: '(auto — first text column)' }, ...columns.map(({ id, label }) => ({ value: id, label }))]}
          />
          <Check label="Allow multiple links" checked={config.multi !== false} onChange={(multi) => onChange({ ...config, multi })} />
        </>
      )}
    </div>
  )
}
