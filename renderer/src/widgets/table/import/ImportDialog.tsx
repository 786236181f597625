// Brings the rows of a file into a table: each column of the file goes to one of the table's, to a new one, or nowhere.
import { useMemo, useState } from 'react'
import { counted } from '../../../../../shared/counted.ts'
import { takesText } from '../../../../../shared/fieldTypes.ts'
import type { FieldType, Table, TableRow } from '../../../../../shared/records/table.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { SelectField } from '../../../lib/kit/Field.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { SectionLabel } from '../../../lib/kit/SectionLabel.tsx'
import {
  asColumns,
  type ColumnMapping,
  mapImportColumns,
  matchingColumn,
  planTableImport,
  sayUnread,
} from '../../../lib/pastePayload/tableImport.ts'
import { useTableStore } from '../../../lib/stores/tables.ts'
import { findWidgetKind, givenTitle } from '../../../lib/widgetKinds.ts'
import { labelOfType } from '../../fields/fieldContent.ts'
import { randomText } from '../../fields/options.tsx'
import styles from './import.module.css'
import type { GridFile } from './openGridFile.ts'

type Target = ColumnMapping['target']
const NEW = ' new'
const SKIP = ' skip'
const NEW_TYPES: readonly FieldType[] = ['text-short', 'text-long', 'number', 'checkbox', 'date']
const newColumnId = (_header: string, index: number) => `imp-${index}-${randomText(5)}`

interface ImportDialogProps {
  table: Table
  rows: readonly TableRow[]
  file: GridFile
  onClose: () => void
}

export function ImportDialog({ table, rows, file: { name, grid }, onClose }: ImportDialogProps) {
  const { id, schema } = table
  const [mappings, setMappings] = useState(() => mapImportColumns(schema, grid, newColumnId))
  const [key, setKey] = useState(() => matchingColumn(grid, mappings, schema, rows) ?? '')
  const [isRunning, setIsRunning] = useState(false)
  const [error, setError] = useState('')

  const mapped = mappings.flatMap(({ target }) => {
    if (target.kind === 'skip') return []
    const own = schema.columns.find((column) => column.id === target.columnId)
    return [{ value: target.columnId, label: target.kind === 'new' ? `${target.label} (new)` : (own?.label ?? '') }]
  })
  const keyId = mapped.some(({ value }) => value === key) ? key : null
  const plan = useMemo(
    () => planTableImport({ schema, existingRows: rows, grid, mappings, primaryKeyColumnId: keyId }),
    [schema, rows, grid, mappings, keyId],
  )
  const { newColumns, inserts, updates, emptied, rowsSkipped, unread } = plan
  const count = inserts.length + updates.length
  const merged = grid.rows.length - rowsSkipped - count
  const summary = [
    `${inserts.length.toLocaleString()} to add`,
    `${updates.length.toLocaleString()} to update`,
    emptied > 0 && `${counted(emptied, 'filled cell')} emptied`,
    newColumns.length > 0 && counted(newColumns.length, 'new column'),
    merged > 0 && `${merged.toLocaleString()} merged with others of the file`,
    rowsSkipped > 0 && `${rowsSkipped.toLocaleString()} empty skipped`,
    unread.length > 0 && `${sayUnread(unread)} and ${unread.length === 1 ? 'stays' : 'stay'} out`,
  ]

  const aim = (index: number, target: Target) =>
    setMappings(mappings.map((mapping, at) => (at === index ? { ...mapping, target } : mapping)))
  const choose = (index: number, header: string) => (value: string) => {
    if (value === SKIP) aim(index, { kind: 'skip' })
    else if (value === NEW) aim(index, { kind: 'new', columnId: newColumnId(header, index), label: header, type: 'text-short' })
    else aim(index, { kind: 'existing', columnId: value })
  }

  const run = async () => {
    setIsRunning(true)
    setError('')
    const columns = asColumns(newColumns)
    // What a new table begins with, so that there is something to type in, would stand empty beside the file.
    const isBlank = !updates.length && rows.every(({ cells }) => !Object.keys(cells).length)
    const isFresh = isBlank && columns.length === mapped.length
    const isUnnamed = ['', 'Untitled', findWidgetKind('table')?.label].includes(givenTitle(table.title))
    try {
      await useTableStore.getState().change(
        id,
        {
          ...(columns.length && { schema: { columns: isFresh ? columns : [...schema.columns, ...columns] } }),
          ...(isBlank && { remove: rows.map((row) => row.id) }),
          ...(isBlank && isUnnamed && { title: name.replace(/\.[^.]+$/, '') }),
          create: inserts,
          cells: updates,
        },
        `Import ${counted(count, 'row')}`,
        { toast: 'upload_file' },
      )
      onClose()
    } catch (failure) {
      console.error('[tables] an import failed', failure)
      // What was shown ahead of its saving goes again. The table must not load anew: this dialog would go with it, and its message.
      useTableStore.setState((state) => ({ rows: { ...state.rows, [id]: rows }, tables: { ...state.tables, [id]: table } }))
      setError('These rows could not be saved. Your table is as it was before.')
      setIsRunning(false)
    }
  }
  return (
    <Dialog
      title={
        <span className={styles.title}>
          <SymbolIcon name="upload_file" size={20} /> Import into table
        </span>
      }
      label="Import into table"
      width={560}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      onClose={onClose}
      actions={
        <>
          <p className={error ? styles.fault : styles.summary} role={error ? 'alert' : 'status'}>
            {error || summary.filter(Boolean).join(', ')}
          </p>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={isRunning || !count} onClick={() => void run()}>
            {isRunning ? 'Importing…' : `Import ${counted(count, 'row')}`}
          </Button>
        </>
      }
    >
      <p className={styles.about}>
        {name} · {counted(grid.rows.length, 'row')}, {counted(grid.headers.length, 'column')}
        {grid.sheet && ` · only its first sheet, “${grid.sheet}”`}
      </p>
      <SectionLabel>Map columns</SectionLabel>
      <ul className={styles.map}>
        {mappings.map(({ sourceHeader, target }, index) => (
          <li key={sourceHeader}>
            <span title={sourceHeader}>{sourceHeader}</span>
            <SymbolIcon name="arrow_forward" size={14} />
            <SelectField
              aria-label={`Where “${sourceHeader}” goes`}
              value={target.kind === 'existing' ? target.columnId : target.kind === 'new' ? NEW : SKIP}
              onChange={choose(index, sourceHeader)}
            >
              <optgroup label="Existing column">
                {schema.columns.filter(takesText).map((column) => (
                  <option key={column.id} value={column.id}>
                    {column.label || 'Untitled'}
                  </option>
                ))}
              </optgroup>
              <option value={NEW}>Create new column</option>
              <option value={SKIP}>Skip this column</option>
            </SelectField>
            {target.kind === 'new' && (
              <SelectField
                aria-label={`Type of “${sourceHeader}”`}
                value={target.type}
                onChange={(type) => aim(index, { ...target, type: type as FieldType, config: undefined })}
                options={NEW_TYPES.map((type) => ({ value: type, label: labelOfType(type) }))}
              />
            )}
          </li>
        ))}
      </ul>
      <SelectField
        label="Match rows on"
        hint="rows with a matching value update in place; the rest are added"
        value={keyId ?? ''}
        onChange={setKey}
        options={[{ value: '', label: 'Append all as new rows' }, ...mapped]}
      />
    </Dialog>
  )
}
