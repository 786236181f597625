import type { ClipboardEvent } from 'react'
import { splitTextRows } from '../../../../shared/interchange/textRows.ts'
import { fillCells, withCells } from '../../../../shared/slides/tables.ts'
import { patchElement } from '../actions.ts'
import styles from './strips.module.css'
import { useElementTools, useSingle } from './tools.tsx'

/** The texts of the selected table. */
export function CellsPanel() {
  const { host } = useElementTools()
  const table = useSingle('table')
  if (!table) return <p className={styles.hint}>Select a table to edit its cells.</p>
  const { id, cells } = table
  const set = (r: number, c: number, text: string) =>
    patchElement(host, id, { cells: cells.map((row, at) => (at === r ? row.with(c, text) : row)) }, `cell ${r} ${c}`)
  const pasteRows = (event: ClipboardEvent, r: number, c: number) => {
    const text = event.clipboardData.getData('text/plain')
    if (!/[\t\n]/.test(text.trim())) return
    event.preventDefault()
    const next = fillCells(cells, splitTextRows(text), r, c)
    host.changeElement(id, (one) => (one.type === 'table' ? withCells(one, next) : one))
  }
  return (
    <table className={styles.cells}>
      <tbody>
        {cells.map((row, r) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no ids
          <tr key={r}>
            {row.map((text, c) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: cells have no ids
              <td key={c}>
                <input
                  type="text"
                  aria-label={`Row ${r + 1}, column ${c + 1}`}
                  value={text}
                  disabled={host.readOnly}
                  onChange={(event) => set(r, c, event.target.value)}
                  onPaste={(event) => pasteRows(event, r, c)}
                  onBlur={() => host.endRun()}
                />
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
