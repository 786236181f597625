// What a shape carries besides its looks: a link, notes, fields of its own and the table row it shows.
import { type KeyboardEvent, useEffect, useState } from 'react'
import {
  DIAGRAM_LIMITS,
  type MapBinding,
  type MapBindingRule,
  type MapNode,
  RULE_OPS,
  type RuleOp,
} from '../../../../shared/diagrams/types.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { useDocumentAround } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { setNode } from '../actions/shapes.ts'
import { formatTableCell, primaryColumn } from '../data/tableText.ts'
import type { DiagramContext } from '../editor/context.ts'
import type { DiagramSession } from '../editor/session.ts'
import { useChosen } from '../ribbon/chosen.ts'
import styles from './panels.module.css'

interface NodeProps {
  session: DiagramSession
  node: MapNode
}
const holdKeys = (event: KeyboardEvent) => event.stopPropagation()

function LinkAndNotes({ session, node }: NodeProps) {
  return (
    <>
      <TextField
        label="Link"
        placeholder="https://…"
        maxLength={DIAGRAM_LIMITS.link}
        value={node.link ?? ''}
        onKeyDown={holdKeys}
        onChange={(link) => setNode(session, node.id, { link: link || undefined }, `link:${node.id}`)}
      />
      <TextArea
        label="Notes"
        maxLength={DIAGRAM_LIMITS.text}
        value={node.description ?? ''}
        onKeyDown={holdKeys}
        onChange={(description) => setNode(session, node.id, { description: description || undefined }, `notes:${node.id}`)}
      />
    </>
  )
}

/** Without words of its own a shape shows what the table calls the row. */
const withTemplate = ({ labelTemplate: _, ...binding }: MapBinding, text: string): MapBinding =>
  text ? { ...binding, labelTemplate: text } : binding

const NO_DATA = { name: '', value: '' }

export function CustomDataEditor({ session, node }: NodeProps) {
  const [{ name, value }, setNext] = useKeptWords(`data of ${node.id} ${useDocumentAround()}`, NO_DATA)
  const entries = Object.entries(node.data ?? {})
  const write = (next: readonly (readonly [string, string])[]) =>
    setNode(session, node.id, { data: next.length ? Object.fromEntries(next) : undefined }, `data:${node.id}`)
  const add = () => {
    const key = name.trim()
    if (!key) return
    const others = entries.filter(([one]) => one !== key)
    if (others.length >= DIAGRAM_LIMITS.dataFields) return session.tell(`A shape can have ${DIAGRAM_LIMITS.dataFields} fields.`)
    write([...others, [key, value]])
    setNext(NO_DATA)
  }
  return (
    <div className={styles.data}>
      <h3>Custom data</h3>
      {entries.map(([key, text]) => (
        <div key={key}>
          <span title={key}>{key}</span>
          <input
            className="zv-field"
            aria-label={key}
            maxLength={DIAGRAM_LIMITS.cellText}
            value={text}
            onKeyDown={holdKeys}
            onChange={(event) => write(entries.map(([one, old]) => [one, one === key ? event.target.value : old]))}
          />
          <IconButton icon="close" label="Remove" small onClick={() => write(entries.filter(([one]) => one !== key))} />
        </div>
      ))}
      <div>
        <input
          className="zv-field"
          placeholder="Field"
          maxLength={DIAGRAM_LIMITS.dataKey}
          value={name}
          onKeyDown={holdKeys}
          onChange={(event) => setNext({ name: event.target.value, value })}
        />
        <input
          className="zv-field"
          placeholder="Value"
          maxLength={DIAGRAM_LIMITS.cellText}
          value={value}
          onKeyDown={(event) => {
            event.stopPropagation()
            if (event.key === 'Enter') add()
          }}
          onChange={(event) => setNext({ name, value: event.target.value })}
        />
        <IconButton icon="add" label="Add" small disabled={!name.trim()} onClick={add} />
      </div>
    </div>
  )
}

const OPS: Record<RuleOp, string> = {
  eq: 'is',
  neq: 'is not',
  contains: 'contains',
  gt: '>',
  lt: '<',
  gte: '≥',
  lte: '≤',
  empty: 'is empty',
  notEmpty: 'has a value',
}

interface RulesProps {
  table: Table
  rules: readonly MapBindingRule[]
  onChange: (rules: MapBindingRule[]) => void
}

export function BindingRulesEditor({ table, rules, onChange }: RulesProps) {
  const patch = (id: string, part: Partial<MapBindingRule>) => onChange(rules.map((rule) => (rule.id === id ? { ...rule, ...part } : rule)))
  const columns = table.schema.columns
  const add = () =>
    onChange([...rules, { id: `r${Date.now().toString(36)}`, columnId: columns[0]?.id ?? '', op: 'eq', value: '', fill: '#dc2626' }])
  return (
    <div className={styles.rules}>
      <h3>Conditional formatting (first match wins)</h3>
      {rules.map(({ id, columnId, op, value = '', fill = '#dc2626' }) => (
        <div key={id}>
          <select
            aria-label="Column"
            value={columnId}
            onKeyDown={holdKeys}
            onChange={(event) => patch(id, { columnId: event.target.value })}
          >
            {columns.map((column) => (
              <option key={column.id} value={column.id}>
                {column.label}
              </option>
            ))}
          </select>
          <select
            aria-label="Condition"
            value={op}
            onKeyDown={holdKeys}
            onChange={(event) => patch(id, { op: event.target.value as RuleOp })}
          >
            {RULE_OPS.map((one) => (
              <option key={one} value={one}>
                {OPS[one]}
              </option>
            ))}
          </select>
          {op !== 'empty' && op !== 'notEmpty' && (
            <input
              className="zv-field"
              aria-label="Value"
              defaultValue={value}
              maxLength={500}
              onKeyDown={holdKeys}
              onBlur={(event) => event.target.value !== value && patch(id, { value: event.target.value })}
            />
          )}
          <input
            type="color"
            data-tip="Fill when matched"
            aria-label="Fill when matched"
            value={fill}
            onChange={(event) => patch(id, { fill: event.target.value })}
          />
          <IconButton icon="close" label="Remove rule" small onClick={() => onChange(rules.filter((rule) => rule.id !== id))} />
        </div>
      ))}
      <Button icon="add" tone="plain" disabled={rules.length >= DIAGRAM_LIMITS.rules} onClick={add}>
        Add rule
      </Button>
    </div>
  )
}

const toggled = (list: readonly string[], one: string) => (list.includes(one) ? list.filter((other) => other !== one) : [...list, one])

export function ShapeBindingPanel({ session, node }: NodeProps) {
  const [tables, setTables] = useState<readonly Table[] | null>(null)
  const { binding } = node
  const source = binding?.source
  const tableId = source?.kind === 'table' ? source.tableId : ''
  const table = useTableStore((state) => state.tables[tableId])
  const rows = useTableStore((state) => state.rows[tableId])
  useEffect(() => {
    api.tables.list().then(setTables, () => setTables([]))
  }, [])
  useEffect(() => {
    if (!tableId) return
    const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
    void ensureTableLoaded(tableId).then((found) => found && ensureRowsLoaded(tableId))
  }, [tableId])
  // A colour that is looked for with the hand changes many times, and is one step.
  const write = (next: MapBinding | undefined, key?: string) => setNode(session, node.id, { binding: next }, key)
  if (source && source.kind !== 'table') {
    const words =
      source.kind === 'widget'
        ? 'a work widget'
        : source.kind === 'app'
          ? `the ${source.appId.split(':')[1] ?? source.appId} app`
          : `the ${source.toolId} tool`
    return (
      <div className={styles.binding}>
        <p>Linked to {words}.</p>
        <Button onClick={() => write(undefined)}>Unlink</Button>
      </div>
    )
  }
  const merge = (part: { [Field in keyof MapBinding]?: MapBinding[Field] | undefined }) => {
    if (!binding) return
    const next = Object.fromEntries(Object.entries({ ...binding, ...part }).filter(([, value]) => value !== undefined))
    write(next as unknown as MapBinding, part.rules && `rules:${node.id}`)
  }
  const primary = table && primaryColumn(table)
  const rowName = (cells: Record<string, unknown>, id: string) => (primary ? formatTableCell(cells[primary.id], primary) || '(blank)' : id)
  const first = tables ? (tables.length ? 'Not linked' : 'No Ombrix tables yet') : 'Loading tables…'
  const fields = binding?.fields ?? []
  return (
    <div className={styles.binding}>
      <SelectField
        label="Table"
        value={tableId}
        onChange={(id) => write(id ? { source: { kind: 'table', tableId: id } } : undefined)}
        options={[{ value: '', label: first }, ...(tables ?? []).map((one) => ({ value: one.id, label: tableLabel(one) }))]}
      />
      {tableId && !table && <p>The linked table is loading or no longer exists.</p>}
      {table && source && (
        <>
          <SelectField
            label="Row"
            value={source.rowId ?? ''}
            onChange={(rowId) => merge({ source: { kind: 'table', tableId, ...(rowId && { rowId }) } })}
            options={[
              { value: '', label: 'Pick a row…' },
              ...(rows ?? []).map(({ id, cells }) => ({ value: id, label: rowName(cells, id) })),
            ]}
          />
          <TextField
            label="Label"
            maxLength={1_000}
            placeholder={`{${primary?.label ?? 'Column'}}`}
            hint="Use column names in braces, e.g. {Name} · {Status}."
            value={binding?.labelTemplate ?? ''}
            onKeyDown={holdKeys}
            onChange={(text) => setNode(session, node.id, { binding: withTemplate(binding as MapBinding, text) }, `template:${node.id}`)}
          />
          <h3>Show fields</h3>
          {table.schema.columns.map(({ id, label }) => (
            <Check
              key={id}
              label={label}
              checked={fields.includes(id)}
              onChange={() => merge({ fields: toggled(fields, id).slice(0, DIAGRAM_LIMITS.shownFields) })}
            />
          ))}
          <BindingRulesEditor
            table={table}
            rules={binding?.rules ?? []}
            onChange={(rules) => merge({ rules: rules.length ? rules : undefined })}
          />
          <Button onClick={() => write(undefined)}>Unlink from table</Button>
        </>
      )}
    </div>
  )
}

/** One panel for each of the three, all about the first selected shape. */
const panelOf = (Body: (props: NodeProps) => React.ReactNode) =>
  function ShapePanel({ context }: { context: DiagramContext }) {
    const [node] = useChosen().nodes
    if (!node) return <p className={styles.count}>Select a shape first.</p>
    return (
      <fieldset disabled={context.readOnly} className={styles.library}>
        <Body key={node.id} session={context.session} node={node} />
      </fieldset>
    )
  }
export const LinkPanel = panelOf(LinkAndNotes)
export const DataFieldsPanel = panelOf(CustomDataEditor)
export const BindingPanel = panelOf(ShapeBindingPanel)
