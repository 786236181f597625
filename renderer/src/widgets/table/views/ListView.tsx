// Rows below each other, each with all its fields.
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import type { TableViewProps } from '../types.ts'
import { titleColumn } from './columns.ts'
import { addNamedRow, DeleteRow, goOnWith, Nothing, OtherFields, useLines, ViewField } from './pieces.tsx'
import styles from './views.module.css'

export default function ListView(props: TableViewProps) {
  const { schema, rows, addRow, deleteRow, commitCell, readCell } = props
  const actions = { commitCell, readCell }
  const title = titleColumn(schema)
  const { draw, end, add } = useLines(props)
  if (!rows.length) return <Nothing icon="view_list" title="No rows yet." addRow={addNamedRow(addRow)} />
  return (
    <div className={styles.scroll}>
      {draw((row) => (
        <article key={row.id} data-row={row.id} className={styles.tile} onKeyDown={goOnWith(row.id, add)}>
          <div className={styles.title}>{title && <ViewField row={row} column={title} {...actions} />}</div>
          <div className={styles.fields}>
            <OtherFields row={row} columns={schema.columns} title={title} {...actions} />
          </div>
          <DeleteRow id={row.id} deleteRow={deleteRow} />
        </article>
      ))}
      {end || (
        <button type="button" className={styles.add} onClick={add}>
          <SymbolIcon name="add" size={16} /> New row
        </button>
      )}
    </div>
  )
}
