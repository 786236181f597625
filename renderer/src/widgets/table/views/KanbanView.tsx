// Rows in lanes, one for each option of a column. Carrying a card to another lane gives its row that option.
import { type CSSProperties, type DragEvent, useMemo, useState } from 'react'
import { filledRows } from '../../../../../shared/cells/filledRows.ts'
import type { SelectOption, TableRow } from '../../../../../shared/records/table.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { join } from '../../../lib/kit/join.ts'
import { newOption, PLAIN_OPTION_COLOUR } from '../../fields/options.tsx'
import type { TableViewProps } from '../types.ts'
import { chosenColumn, columnsOfType, titleColumn } from './columns.ts'
import { addNamedRow, Chooser, DeleteRow, goOnWith, Nothing, useGrowing, ViewField } from './pieces.tsx'
import styles from './views.module.css'

const ROW = 'text/zv-row-id'
const UNASSIGNED: SelectOption = { id: '__unassigned', label: 'Unassigned' }

export default function KanbanView(props: TableViewProps) {
  const { schema, rows, config, setViewConfig, addRow, addColumns, commitCell } = props
  const choices = columnsOfType(schema, 'single-select')
  const column = chosenColumn(choices, config.kanbanColumnId)
  if (!column) {
    const options = ['To do', 'In progress', 'Done'].map(newOption)
    return (
      <Nothing
        icon="view_kanban"
        title="Kanban needs a single-select column"
        button="Add a row anyway"
        mend={{ label: 'Add a status column', run: () => addColumns([{ type: 'single-select', label: 'Status', config: { options } }]) }}
        addRow={addRow}
      >
        Add a single-select column (e.g. Status) to use the kanban view. Each option becomes a lane; rows become draggable cards.
      </Nothing>
    )
  }
  const lanes = new Map([UNASSIGNED, ...(column.config.options ?? [])].map((option) => [option.id, { option, rows: [] as TableRow[] }]))
  for (const row of rows) {
    const own = lanes.get(String(row.cells[column.id])) ?? lanes.get(UNASSIGNED.id)
    own?.rows.push(row)
  }
  return (
    <>
      {choices.length > 1 && (
        <div className={styles.bar}>
          <Chooser label="Lanes:" columns={choices} chosen={column} onChange={(id) => setViewConfig({ ...config, kanbanColumnId: id })} />
        </div>
      )}
      <div className={styles.lanes}>
        {[...lanes.values()].map((lane) => (
          <Lane
            key={lane.option.id}
            {...props}
            {...lane}
            onTake={(rowId) => commitCell(rowId, column.id, lane.option === UNASSIGNED ? null : lane.option.id)}
          />
        ))}
      </div>
    </>
  )
}

interface LaneProps extends TableViewProps {
  option: SelectOption
  onTake: (rowId: string) => void
}
function Lane({ schema, rows, option, onTake, addRow, deleteRow, commitCell, readCell }: LaneProps) {
  const title = titleColumn(schema)
  const { shown, end } = useGrowing(rows)
  const count = useMemo(() => filledRows(rows, schema.columns).length, [rows, schema])
  const [isOver, setIsOver] = useState(false)
  const add = addNamedRow(addRow)
  const onDragOver = (event: DragEvent) => {
    if (!event.dataTransfer.types.includes(ROW)) return
    event.preventDefault()
    event.stopPropagation()
    event.dataTransfer.dropEffect = 'move'
    setIsOver(true)
  }
  const onDrop = (event: DragEvent) => {
    setIsOver(false)
    const id = event.dataTransfer.getData(ROW)
    if (!id) return
    event.preventDefault()
    event.stopPropagation()
    if (!rows.some((row) => row.id === id)) onTake(id)
  }
  return (
    <section
      className={join(styles.lane, isOver && styles.over)}
      aria-label={option.label}
      onDragOver={onDragOver}
      onDragLeave={({ currentTarget, relatedTarget }) => !currentTarget.contains(relatedTarget as Node | null) && setIsOver(false)}
      onDrop={onDrop}
    >
      <header>
        <i className="tinted" style={{ '--tint': option.color || PLAIN_OPTION_COLOUR } as CSSProperties} />
        <span>{option.label}</span>
        <small>{count}</small>
      </header>
      <div className={styles.stack}>
        {shown.map((row) => (
          <article
            key={row.id}
            data-row={row.id}
            className={styles.item}
            draggable
            onKeyDown={goOnWith(row.id, add)}
            onDragStart={(event) => {
              event.stopPropagation()
              event.dataTransfer.setData(ROW, row.id)
              event.dataTransfer.effectAllowed = 'move'
            }}
          >
            {title && <ViewField row={row} column={title} commitCell={commitCell} readCell={readCell} />}
            <DeleteRow id={row.id} deleteRow={deleteRow} />
          </article>
        ))}
        {end}
        <button type="button" className={styles.add} onClick={add}>
          <SymbolIcon name="add" size={16} /> Add
        </button>
      </div>
    </section>
  )
}
