// Asks the assistant for rows. Nothing is written before the user has looked at them.
import { useEffect, useRef, useState } from 'react'
import { readRow } from '../../../../shared/cellValues.ts'
import { defaultFieldConfig, isFieldType } from '../../../../shared/fieldTypes.ts'
import { isObject } from '../../../../shared/records/common.ts'
import type { Table, TableColumn } from '../../../../shared/records/table.ts'
import { RequestSources, useRequestSources } from '../../aiRuntime/index.ts'
import { api, stoppable } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import type { TableEdit } from '../../lib/stores/tables.ts'
import { newOption, newPartId } from '../fields/options.tsx'
import styles from './table.module.css'

type Proposal = Record<string, unknown>
const normal = (text: string) => text.trim().toLowerCase()
const MOST = 20

function readColumns(value: unknown, { schema }: Table): TableColumn[] {
  const known = new Set(schema.columns.map(({ label }) => normal(label)))
  return (Array.isArray(value) ? value : []).flatMap((entry): TableColumn[] => {
    if (!isObject(entry) || typeof entry.label !== 'string' || !isFieldType(entry.type) || known.has(normal(entry.label))) return []
    const config = defaultFieldConfig(entry.type)
    const labels = Array.isArray(entry.options) ? entry.options.filter((label) => typeof label === 'string') : []
    if (entry.type === 'single-select' || entry.type === 'multi-select') config.options = labels.map(newOption)
    return [{ id: newPartId('c'), type: entry.type, label: entry.label, config }]
  })
}

interface AiRowsProps {
  table: Table
  /** What the user has asked for elsewhere. */
  wished?: string
  write: (edit: TableEdit, label: string) => Promise<unknown>
  onClose: () => void
}

export function AiRows({ table, wished = '', write, onClose }: AiRowsProps) {
  const [prompt, setPrompt, forgetPrompt] = useKeptWords(wished ? null : `rows of ${table.id}`, wished)
  const [count, setCount] = useState(5)
  const [isFree, setIsFree] = useState(true)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const [rows, setRows] = useState<Proposal[]>([])
  const [columns, setColumns] = useState<TableColumn[]>([])

  const sources = useRequestSources()
  const asking = useRef<AbortController>(null)
  useEffect(() => () => asking.current?.abort(), [])

  const ask = async () => {
    if (!prompt.trim() || busy) return
    const own = new AbortController()
    asking.current = own
    setBusy(true)
    setError('')
    setRows([])
    setColumns([])
    try {
      const answer = await stoppable(own.signal, () => api.ai.suggestTableRows(table.id, prompt, isFree ? 0 : count, sources.options))
      if (own.signal.aborted) return
      const found = isObject(answer) && answer.ok && Array.isArray(answer.rows) ? answer.rows.filter(isObject) : []
      if (!isObject(answer) || !answer.ok)
        setError((isObject(answer) && typeof answer.error === 'string' && answer.error) || 'AI request failed.')
      else if (!found.length) setError('AI returned no rows.')
      setRows(found)
      if (isObject(answer)) setColumns(readColumns(answer.columnsToAdd, table))
    } catch (failure) {
      if (!own.signal.aborted) setError((failure instanceof Error && failure.message) || 'AI request failed.')
    } finally {
      setBusy(false)
    }
  }
  const addColumns = async () => {
    await write({ schema: { columns: [...table.schema.columns, ...columns] } }, columns.length === 1 ? 'Add column' : 'Add columns')
    setColumns([])
  }
  const addRows = async () => {
    // Columns that were not left out come along, or the rows would lose what they hold for them.
    const schema = { columns: [...table.schema.columns, ...columns] }
    const read = rows.map((row) => readRow(schema.columns, row))
    const create = read.map(({ cells }) => cells).filter((cells) => Object.keys(cells).length)
    const unread = [...new Set(read.flatMap((row) => row.unread))]
    const edit = columns.length ? { schema, create } : { create }
    if (create.length) await write(edit, `Add ${create.length} ${create.length === 1 ? 'row' : 'rows'}`)
    if (unread.length)
      showNotice({ text: `Some values did not fit their columns and were left out: ${unread.join(', ')}.`, icon: 'info' }, 8000)
    forgetPrompt()
    onClose()
  }
  const names = [...new Set(rows.flatMap((row) => Object.keys(row)))]
  return (
    <div className={styles.assistant}>
      <div className={styles.ask}>
        <input
          // biome-ignore lint/a11y/noAutofocus: the panel was opened to write in it
          autoFocus
          className="zv-field"
          aria-label="What the rows are about"
          placeholder="Which rows should be added?"
          value={prompt}
          onChange={(event) => setPrompt(event.target.value)}
          onKeyDown={(event) => {
            if (event.key === 'Enter') void ask()
            if (event.key === 'Escape') onClose()
          }}
        />
        <Button tone="soft" icon="auto_awesome" disabled={busy || !prompt.trim()} onClick={() => void ask()}>
          {busy ? 'Thinking…' : 'Suggest rows'}
        </Button>
        {busy && <Button onClick={() => asking.current?.abort()}>Stop</Button>}
        <Button tone="plain" onClick={onClose}>
          Close
        </Button>
      </div>
      <div className={styles.ask}>
        <Check label="As many as fit" checked={isFree} onChange={setIsFree} />
        {!isFree && (
          <input
            type="number"
            className={`zv-field ${styles.count}`}
            aria-label="Number of rows"
            min={1}
            max={MOST}
            value={count}
            onChange={({ target }) => setCount(Math.max(1, Math.min(MOST, Math.round(Number(target.value)) || 1)))}
          />
        )}
      </div>
      <RequestSources sources={sources} prompt={prompt} disabled={busy} />
      {error && (
        <p className={styles.fault} role="alert">
          {error}
        </p>
      )}
      {columns.length > 0 && (
        <div className={styles.ask}>
          <span>New columns: {columns.map(({ label }) => label).join(', ')}</span>
          <Button small onClick={() => void addColumns()}>
            Add {columns.length === 1 ? 'it' : 'them'}
          </Button>
          <Button small tone="plain" onClick={() => setColumns([])}>
            Leave {columns.length === 1 ? 'it' : 'them'} out
          </Button>
        </div>
      )}
      {rows.length > 0 && (
        <>
          <ul className={styles.proposals}>
            {rows.map((row, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: proposals have no ids and do not move
              <li key={index}>{names.map((name) => String(row[name] ?? '')).join(' · ')}</li>
            ))}
          </ul>
          <Button tone="primary" onClick={() => void addRows()}>
            Add {rows.length === 1 ? 'this row' : `these ${rows.length} rows`}
          </Button>
        </>
      )}
    </div>
  )
}
