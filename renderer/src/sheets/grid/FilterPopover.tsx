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
  const values = useMemo(() => {
    const { sheet } = painter
    const shown = (r: number, c: number) => painter.display(r, c)
    const first = rowsAboveRecords(sheet, column, shown)
    return distinctFilterValues(sheet.rows.slice(first).map((_, index) => shown(first + index, column)))
  }, [painter, column])
  return (
    <Popover anchor={anchor} onClose={onClose} label="Filter this column">
      <SheetFilterDropdown {...{ values, hidden, onApply }} />
    </Popover>
  )
}
