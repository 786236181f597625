import { type RefObject, useMemo, useRef } from 'react'
import { distinctFilterValues } from '../../../../shared/sheets/rules.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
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
  const values = useMemo(() => distinctFilterValues(painter.sheet.rows.map((_, r) => painter.display(r, column))), [painter, column])
  return (
    <Popover anchor={anchor} onClose={onClose} label="Filter this column">
      <SheetFilterDropdown {...{ values, hidden, onApply }} />
    </Popover>
  )
}
