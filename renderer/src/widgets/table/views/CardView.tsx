// Rows as cards beside each other.
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import type { TableViewProps } from '../types.ts'
import { titleColumn } from './columns.ts'
import { addNamedRow, DeleteRow, goOnWith, Nothing, OtherFields, useLines, ViewField } from './pieces.tsx'
import styles from './views.module.css'

export default function CardView(props: TableViewProps) {
  const { schema, rows, addRow, deleteRow, commitCell, readCell } = props
  const actions = { commitCell, readCell }
  const title = titleColumn(schema)
  const { draw, end, add } = useLines(props)
  if (!rows.length) return <Nothing icon="grid_view" title="No rows yet." addRow={addNamedRow(addRow)} />
  return (
    <div className={styles.scroll}>
      <div className={styles.cards}>
        {draw((row) => (
          <article key={row.id} data-row={row.id} className={styles.card} onKeyDown={goOnWith(row.id, add)}>
            <div className={styles.title}>{title && <ViewField row={row} column={title} {...actions} />}</div>
            <OtherFields row={row} columns={schema.columns} title={title} {...actions} />
            <DeleteRow id={row.id} deleteRow={deleteRow} />
          </article>
        ))}
        {end || (
          <button type="button" className={styles.addCard} aria-label="Add a row" onClick={add}>
            <SymbolIcon name="add" size={20} />
          </button>
        )}
      </div>
    </div>
  )
}
