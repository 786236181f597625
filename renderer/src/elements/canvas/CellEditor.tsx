// One cell of a table in a field of its own, where it stands. Tab goes on to the next, and from the last one into a new row.
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { looksTabular, splitTextRows } from '../../../../shared/interchange/textRows.ts'
import { fillCells, shownCells } from '../../../../shared/slides/tables.ts'
import type { TableElement } from '../../../../shared/slides/types.ts'
import { hearLeaving, isSearched } from '../../lib/kit/focusBack.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { CELL_HINT } from '../words/hints.ts'
import styles from './SlideCanvas.module.css'

export interface CellPlace {
  r: number
  c: number
}
export const FIRST_CELL: CellPlace = { r: 0, c: 0 }

/** The cell under the pointer. */
export function cellAt(frame: Element, { clientX: x, clientY: y }: { clientX: number; clientY: number }): CellPlace {
  const cell = [...frame.querySelectorAll<HTMLElement>('td[data-cell]')].find((one) => {
    const { left, right, top, bottom } = one.getBoundingClientRect()
    return x >= left && x <= right && y >= top && y <= bottom
  })
  const [r = 0, c = 0] = cell?.dataset.cell?.split(',').map(Number) ?? []
  return { r, c }
}

type GoOn = (tableId: string, to: CellPlace) => void
const canvases = new Set<GoOn>()
/** What is typed next in this table belongs there, as in a row that was just added. */
export const goOnInCell: GoOn = (tableId, to) => {
  for (const goOn of canvases) goOn(tableId, to)
}
export function hearCells(goOn: GoOn): () => void {
  canvases.add(goOn)
  return () => void canvases.delete(goOn)
}

interface CellEditorProps {
  table: TableElement
  at: CellPlace
  /** The letters that began it. */
  typed?: string | undefined
  onSet: (cells: string[][]) => void
  onMove: (to: CellPlace) => void
  /** A step of the page: the browser knows nothing of the cells that were written before, and mixes their words. */
  onTravel: (intent: 'undo' | 'redo') => void
  onEnd: () => void
}

export function CellEditor({ table, at: { r, c }, typed, onSet, onMove, onTravel, onEnd }: CellEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const { cells, fontSize = 16 } = table
  const leave = useRef(onEnd)
  leave.current = onEnd
  useEffect(() => hearLeaving(field.current, () => leave.current()), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words make other rows
  useLayoutEffect(() => {
    const own = field.current
    const cell = own?.closest('[data-element-id]')?.querySelector<HTMLElement>(`td[data-cell="${r},${c}"]`)
    if (!own || !cell) return
    const { paddingLeft, paddingTop, fontWeight, fontStyle, textAlign } = getComputedStyle(cell)
    Object.assign(own.style, {
      left: `${cell.offsetLeft}px`,
      top: `${cell.offsetTop}px`,
      width: `${cell.offsetWidth}px`,
      padding: `${paddingTop} ${paddingLeft}`,
      fontWeight,
      fontStyle,
      textAlign,
    })
    // The words stay in the middle of the cell, where they stood.
    const spare = Math.max(0, (cell.offsetHeight - own.offsetHeight) / 2)
    own.style.paddingBlock = `${Number.parseFloat(paddingTop) + spare}px`
  }, [table, r, c])
  const write = (text: string) => onSet(cells.map((row, index) => (index === r ? row.with(c, text) : row)))
  const begun = useRef(typed)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each cell anew
  useLayoutEffect(() => {
    const own = field.current
    const letters = begun.current
    begun.current = undefined
    if (!own) return
    own.focus({ preventScroll: true })
    const kept = own.value === CELL_HINT ? '' : own.value
    if (letters === undefined || !(letters || kept)) return own.select()
    // What stands in a filled cell stays: somebody may only have pressed a key.
    own.setSelectionRange(own.value.length, own.value.length)
    if (letters) write(kept + letters)
  }, [r, c])

  const goOn = (by: 1 | -1) => {
    const places = shownCells(table).flat()
    const next = places[places.findIndex((one) => one.r === r && one.c === c) + by]
    if (next) onMove({ r: next.r, c: next.c })
    else if (by > 0) {
      onSet([...cells, (cells[0] ?? ['']).map(() => '')])
      onMove({ r: cells.length, c: 0 })
    }
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const intent = undoKeyIntent(event.nativeEvent)
    if (event.nativeEvent.isComposing || (!intent && event.key !== 'Tab' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    if (intent) onTravel(intent)
    else if (event.key === 'Escape') onEnd()
    else goOn(event.shiftKey ? -1 : 1)
  }
  return (
    <textarea
      ref={field}
      className={styles.cell}
      style={{ fontSize }}
      rows={1}
      aria-label={`Row ${r + 1}, column ${c + 1}`}
      value={cells[r]?.[c] ?? ''}
      onPointerDown={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onChange={({ target }) => write(target.value)}
      onPaste={(event) => {
        const text = event.clipboardData.getData('text/plain')
        if (!looksTabular(text)) return
        event.preventDefault()
        onSet(fillCells(cells, splitTextRows(text), r, c))
      }}
      onKeyDown={onKeyDown}
      onBlur={(event) => isSearched(event) || onEnd()}
    />
  )
}
