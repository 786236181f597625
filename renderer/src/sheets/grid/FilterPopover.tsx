import { type RefObject, useMemo, useRef } from 'react'
import { distinctFilterValues } from '../../../../shared/sheets/rules.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { rowsAboveRecords } from '../tools/headings.ts'
import type { Painter } from './painter.ts'
import { SheetFilterDropdown } from './SheetFilterDropdown.tsx'

interface FilterPopoverProps {
  column: number
  painter: Painter
  scroller: RefObject<HTMLDivElement | null>
  hidden: readonly string[]
  onApply: (hidden: string[]) => void
  onClose: () => void
}

export function FilterPopover({ column, painter, scroller, hidden, onApply, onClose }: FilterPopoverProps) {
  const anchor = useRef<Element | null>(null)
  anchor.current ??= scroller.current?.querySelector(`[data-filter="${column}"]`) ?? null
  const rowsByValue = useMemo(() => {
    const { sheet } = painter
    const shown = (r: number, c: number) => painter.display(r, c)
    const rows = new Map<string, number>()
    for (let r = rowsAboveRecords(sheet, column, shown); r < sheet.rows.length; r++) {
      const value = shown(r, column)
      if (!rows.has(value)) rows.set(value, r)
    }
    return rows
  }, [painter, column])
  const values = useMemo(() => distinctFilterValues(rowsByValue.keys()), [rowsByValue])
  /** As its cells show it: with a currency, or as a date. */
  const labelOf = (value: string) => painter.look(rowsByValue.get(value) ?? 0, column).text
  return (
    <Popover anchor={anchor} onClose={onClose} label="Filter this column">
      <SheetFilterDropdown {...{ values, labelOf, hidden, onApply }} />
    </Popover>
  )
}
