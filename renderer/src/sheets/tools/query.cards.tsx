// What the query of a tab gives, on a card beside the cells.
import { useMemo } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import type { SheetCards } from '../editor/parts.ts'
import { useSheetSession } from '../editor/session.ts'
import styles from './cards.module.css'
import { applyQuery, columnName, readQuery } from './query.ts'

const SHOWN = 200
const queryOf = (sheet: Sheet): unknown => (sheet as { query?: unknown }).query

function QueryCard({ sheet }: { sheet: Sheet }) {
  const session = useSheetSession()
  const stored = queryOf(sheet)
  const output = useMemo(() => {
    const query = readQuery(stored)
    return query && applyQuery(query.source, query.steps)
  }, [stored])
  if (!output) return null
  const { columns, rows } = output
  const remove = () => {
    session.change((now) => {
      const { query: _, ...rest } = now as Sheet & { query?: unknown }
      return rest
    })
    session.focus()
  }
  return (
    <section className={styles.card} aria-label="Query">
      <header>
        <span>Query</span>
        {!session.readOnly && (
          <>
            <IconButton icon="edit" label="Edit the query" small onClick={() => session.openDialog('query')} />
            <IconButton icon="close" label="Remove query" small onClick={remove} />
          </>
        )}
      </header>
      <div className={styles.scroll}>
        <table className={styles.table}>
          <thead>
            <tr>
              {columns.map((_, c) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: columns may have the same name
                <th key={c}>{columnName(columns, c)}</th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.slice(0, SHOWN).map((row, r) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows may be the same
              <tr key={r}>
                {row.map((text, c) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a cell is its place
                  <td key={c}>{text}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p>{rows.length > SHOWN ? `The first ${SHOWN} of ${rows.length} rows` : counted(rows.length, 'row')}</p>
    </section>
  )
}
export const cards: SheetCards = { order: 2, count: (sheet) => (queryOf(sheet) ? 1 : 0), Cards: QueryCard }
