// Where rows, columns and ranges of cells lie in the grid, and how wide the user makes its columns.
import { type PointerEvent, type RefObject, useLayoutEffect, useState } from 'react'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { cancelByEscape } from '../../lib/kit/cancelByEscape.ts'
import { fitColumns, LEAST_WIDTH } from './columnWidths.ts'
import type { Cell, Range } from './ranges.ts'
import type { TableViewConfig } from './types.ts'

export const HEAD_HEIGHT = 28
const ADD_COLUMN = 32

/** The height of a row follows the density that the user has chosen; one pixel is its line. */
const readRowHeight = () => (Number.parseInt(getComputedStyle(document.documentElement).getPropertyValue('--row'), 10) || 30) + 1

interface Options {
  scroller: RefObject<HTMLDivElement | null>
  columns: readonly TableColumn[]
  /** How many rows are numbered. */
  rowCount: number
  /** The line on which each row lies: heads of groups take lines too. */
  lineOfRow: readonly number[]
  config: TableViewConfig
  setViewConfig: (config: TableViewConfig) => void
  editable: boolean
}

export function useGridGeometry({ scroller, columns, rowCount, lineOfRow, config, setViewConfig, editable }: Options) {
  const [room, setRoom] = useState(0)
  const [rowHeight, setRowHeight] = useState(readRowHeight)
  const [resized, setResized] = useState<Record<string, number>>({})
  useLayoutEffect(() => {
    const own = scroller.current
    if (!own) return
    const measure = () => {
      setRoom(own.clientWidth)
      setRowHeight(readRowHeight())
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(own)
    return () => observer.disconnect()
  }, [scroller])

  const end = editable ? ADD_COLUMN : 0
  const gutter = (editable ? 34 : 14) + String(rowCount).length * 7
  const widths = fitColumns(columns, { ...config.widths, ...resized }, room - gutter - end)
  const lefts = [gutter]
  for (const width of widths) lefts.push((lefts.at(-1) ?? 0) + width)
  const topOf = (r: number) => (lineOfRow[r] ?? 0) * rowHeight
  const boxOf = ({ r0, c0, r1, c1 }: Range) => {
    const [left = 0, top, right = 0] = [lefts[c0], topOf(r0), lefts[c1 + 1]]
    return { left, top, width: right - left, height: topOf(r1) + rowHeight - top }
  }

  return {
    rowHeight,
    boxOf,
    width: (lefts.at(-1) ?? 0) + end,
    template: `${gutter}px ${widths.map((width) => `${width}px`).join(' ')}`,
    /** Only as far as needed, and never under the head or the numbers. */
    scrollTo({ r, c }: Cell) {
      const own = scroller.current
      if (!own) return
      const { left, top, width, height } = boxOf({ r0: r, c0: c, r1: r, c1: c })
      if (left - gutter < own.scrollLeft) own.scrollLeft = left - gutter
      else if (left + width > own.scrollLeft + own.clientWidth) own.scrollLeft = left + width - own.clientWidth
      if (top < own.scrollTop) own.scrollTop = top
      else if (top + height + HEAD_HEIGHT > own.scrollTop + own.clientHeight) own.scrollTop = top + height + HEAD_HEIGHT - own.clientHeight
    },
    startResize: (index: number) => (event: PointerEvent) => {
      const [id, width] = [columns[index]?.id, widths[index]]
      if (event.button !== 0 || !id || !width) return
      event.preventDefault()
      event.stopPropagation()
      const from = event.clientX
      const own = scroller.current
      // The desk may be zoomed.
      const scale = own ? own.getBoundingClientRect().width / own.offsetWidth || 1 : 1
      let next = width
      const onMove = ({ clientX }: globalThis.PointerEvent) => {
        next = Math.max(LEAST_WIDTH, Math.round(width + (clientX - from) / scale))
        setResized({ [id]: next })
      }
      const onEnd = ({ type }: globalThis.PointerEvent) => {
        removeEventListener('pointermove', onMove)
        removeEventListener('pointerup', onEnd)
        removeEventListener('pointercancel', onEnd)
        setResized({})
        if (next !== width && type === 'pointerup') setViewConfig({ ...config, widths: { ...config.widths, [id]: next } })
      }
      addEventListener('pointermove', onMove)
      addEventListener('pointerup', onEnd)
      addEventListener('pointercancel', onEnd)
      cancelByEscape()
    },
  }
}
