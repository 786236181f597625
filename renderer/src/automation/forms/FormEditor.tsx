// One form: built at the left, as others will see it at the right; filled in; and its answers.
import { useEffect, useMemo, useRef, useState } from 'react'
import type { Form } from '../../../../shared/automation/forms.ts'
import { defaultFieldConfig, FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import type { Cells, FieldType, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { counted } from '../dashboard/figures.ts'
import { messageOf } from '../lib/recordStore.ts'
import { useRemembered } from '../lib/remembered.ts'
import { Trouble, WorkHead } from '../lib/WorkHead.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import { FieldRow } from './FieldRow.tsx'
import styles from './Form.module.css'
import { type Answers, FormPaper } from './FormPaper.tsx'
import { changeFields, removeField, removeForm, useFormsStore } from './formsStore.ts'
import { Responses } from './Responses.tsx'

const OFFERED: readonly FieldType[] = ['text-short', 'text-long', 'number', 'single-select', 'date', 'checkbox']
const KINDS = OFFERED.flatMap((type) => FIELD_TYPE_CHOICES.filter((choice) => choice.type === type))
const NO_COLUMNS: readonly TableColumn[] = []
const NO_ROWS: readonly TableRow[] = []
const NO_CELLS: Cells = {}

const newField = (type: FieldType, label: string): TableColumn => ({
  id: `c-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`,
  type,
  label,
  config: defaultFieldConfig(type),
})

/** Half-filled answers are there again after the screen was left, also by a crash. */
function useAnswers(formId: string) {
  const [kept, keep, forget] = useKeptWords(`answers ${formId}`, NO_CELLS)
  const [answers, setShown] = useState<Answers>({ cells: kept, round: 0 })
  const round = useRef(0)
  round.current = answers.round
  // The last field hands its words over while it goes away with the screen.
  const setAnswers = (change: (before: Answers) => Answers) => {
    setShown(change)
    keep((cells) => change({ cells, round: round.current }).cells)
  }
  return { answers, setAnswers, forget }
}

export function FormEditor({ form, onDeleted }: { form: Form; onDeleted: () => void }) {
  const { id, title, description, tableId } = form
  const copy = useWorkingCopy(`form ${id} head`, { title, description }, (patch) => useFormsStore.getState().update(id, patch))
  const { value, change, flush } = copy
  const table = useTableStore((state) => state.tables[tableId])
  const stored = useTableStore((state) => state.rows[tableId]) ?? NO_ROWS
  // A row that nothing was ever put into, as the table and flows add it, answers nothing.
  const rows = useMemo(() => stored.filter(({ cells }) => Object.keys(cells).length > 0), [stored])
  const columns = table?.schema.columns ?? NO_COLUMNS
  const [tab, setTab] = useRemembered<'build' | 'fill' | 'responses'>(`tab of form ${id}`, 'build')
  const [added, setAdded] = useState<string | null>(null)
  const { answers, setAnswers, forget } = useAnswers(id)
  const [fault, setFault] = useState<string | null>(null)
  const [isGone, setIsGone] = useState(false)

  useEffect(() => {
    const { ensureTableLoaded, ensureRowsLoaded } = useTableStore.getState()
    Promise.all([ensureTableLoaded(tableId), ensureRowsLoaded(tableId)]).then(
      ([found]) => setIsGone(found === null),
      (error) => setFault(`The answers could not be read: ${messageOf(error)}`),
    )
  }, [tableId])

  const tell = (error: unknown) => setFault(`The fields could not be saved: ${messageOf(error)}`)
  const askToRemove = async (column: TableColumn) => {
    const answered = rows.filter(({ cells }) => cells[column.id] || cells[column.id] === 0).length
    const body = `${counted(answered, 'response')} answered it. What they said is not shown any more.`
    const question = { title: `Remove “${column.label}”?`, body, confirmLabel: 'Remove field', danger: true }
    if (answered && !(await askToConfirm(question))) return
    setFault(null)
    await removeField(tableId, column).catch(tell)
  }
  const add = (field: TableColumn) => {
    setAdded(field.id)
    setFault(null)
    typeIntoNext(() => changeFields(tableId, (before) => [...before, field])).catch(tell)
  }
  const remove = async () => {
    const body = rows.length
      ? `Its ${counted(rows.length, 'response')} ${rows.length === 1 ? 'stays' : 'stay'} in the table “${table?.title ?? ''}”, which is in Files.`
      : 'Its table stays in Files.'
    const question = { title: `Delete “${value.title || 'Untitled form'}”?`, body, confirmLabel: 'Delete form', danger: true }
    if (!(await askToConfirm(question))) return
    try {
      await removeForm({ ...form, ...value })
      forget()
      onDeleted()
    } catch (error) {
      setFault(`Could not delete the form: ${messageOf(error)}`)
    }
  }

  const paper = columns.length > 0 && (
    <FormPaper form={{ id, tableId, ...value }} columns={columns} answers={answers} onAnswers={setAnswers} />
  )
  return (
    <div className={styles.form} data-testid="form-editor">
      <WorkHead label="Form title" value={value.title} onChange={(text) => change({ title: text })} onLeave={flush}>
        <Tabs
          label="Parts of the form"
          value={tab}
          onChange={(next) => {
            // Coming back, nobody is about to name the field that was added last.
            setAdded(null)
            setTab(next)
          }}
          options={[
            { value: 'build', label: 'Build' },
            { value: 'fill', label: 'Fill' },
            { value: 'responses', label: rows.length ? `Responses (${rows.length})` : 'Responses' },
          ]}
        />
        <IconButton icon="delete" label="Delete form" onClick={() => void remove()} />
      </WorkHead>
      <Trouble>{copy.error && `Could not save the form: ${copy.error}`}</Trouble>
      <Trouble>{fault}</Trouble>
      <Trouble>{isGone && 'The table of this form no longer exists, so it cannot take answers.'}</Trouble>
      {tab === 'build' && (
        <div className={styles.both}>
          <div className={styles.build}>
            <textarea
              aria-label="Form description"
              placeholder="Form description (optional)"
              rows={1}
              value={value.description}
              onChange={(event) => change({ description: event.target.value })}
              onBlur={() => void flush()}
            />
            <h2>Fields</h2>
            {!columns.length && <p className={styles.hint}>No fields yet. Add one below.</p>}
            <ul>
              {columns.map((column) => (
                <FieldRow
                  key={column.id}
                  tableId={tableId}
                  column={column}
                  isNew={column.id === added}
                  onRemove={() => void askToRemove(column)}
                />
              ))}
            </ul>
            <h2>Add field</h2>
            <div className={styles.kinds}>
              {KINDS.map(({ type, label, icon }) => (
                <button key={type} type="button" className={styles.kind} disabled={!table} onClick={() => add(newField(type, label))}>
                  <SymbolIcon name={icon} size={16} />
                  {label}
                </button>
              ))}
            </div>
          </div>
          <div className={styles.preview}>{paper}</div>
        </div>
      )}
      {tab === 'fill' && (paper || <p className={styles.nothing}>Add fields in Build mode first, then this form becomes fillable.</p>)}
      {tab === 'responses' && <Responses tableId={tableId} columns={columns} rows={rows} />}
    </div>
  )
}
