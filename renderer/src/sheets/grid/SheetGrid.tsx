// The open tab as a table. Only what is in view is drawn; what the hand does is told to whoever changes the document.
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type PointerEvent,
  type ReactNode,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { formatCellRef } from '../../../../shared/sheets/address.ts'
import type { Sheet } from '../../../../shared/sheets/body.ts'
import { formatAt } from '../../../../shared/sheets/formats.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useGridState } from '../editor/gridState.ts'
import { useSheetSession } from '../editor/session.ts'
import { type Axis, COLUMN_HEADER, ROW_HEADER } from './axis.ts'
import { CellEditor } from './CellEditor.tsx'
import { FilterPopover } from './FilterPopover.tsx'
import { ColumnHeads, RowHeads } from './GridHeads.tsx'
import { GridMarks } from './GridMarks.tsx'
import { GridPane, type PaneArea } from './GridPane.tsx'
import styles from './grid.module.css'
import { followPointer, placeAt } from './gridPointer.ts'
import type { Cell, Direction, LeavingKey, Selection } from './types.ts'
import { useRoom, useVisibleArea } from './view.ts'

/** What the hand does on the grid. One that is missing leaves its control away. */
export interface GridGestures {
  onSelectAll: () => void
  onHeaderContextMenu: (c: number, x: number, y: number) => void
  onToggleColGroup: (index: number) => void
  onColHeaderMouseDown: (c: number, shift: boolean) => void
  onColHeaderMouseEnter: (c: number) => void
  /** The button is let go after a press on a head. */
  onHeaderRelease: (isDone: boolean) => void
  onHeaderRename: (c: number, text: string) => void
  /** What is done next is meant for this column. */
  onHeaderNameEntered: (c: number) => void
  /** By a key, which leads back to the cells. */
  onHeaderNameEnded: () => void
  onHeaderNameLeft: () => void
  onHeaderNameUndo: (isRedo: boolean) => void
  onColResizeStart: (c: number, event: PointerEvent) => void
  onColAutoFit: (c: number) => void
  onSetColumnFilter: (c: number, hidden: string[]) => void
  onRowHeaderMouseDown: (r: number, shift: boolean) => void
  onRowHeaderMouseEnter: (r: number) => void
  onRowHeaderContextMenu: (r: number, x: number, y: number) => void
  onToggleRowGroup: (index: number) => void
  onRowResizeStart?: (r: number, event: PointerEvent) => void
  onCellMouseDown: (r: number, c: number, shift: boolean) => void
  onCellMouseEnter: (r: number, c: number) => void
  onCellDoubleClick: (r: number, c: number) => void
  onCellContextMenu: (r: number, c: number, x: number, y: number) => void
  onFillStart?: () => void
  onFillMove?: (r: number, c: number) => void
  onFillEnd?: (isDone: boolean) => void
  onFillToEnd?: () => void
  onSetCell: (r: number, c: number, text: string) => void
  onEditValue: (text: string) => void
  onCaret: () => void
  onFormulaArrow: (direction: Direction, shift: boolean) => boolean
  onCommitEdit: (direction: Direction | 'none', key?: LeavingKey) => void
  onCancelEdit: () => void
  onKeyDown: (event: KeyboardEvent) => void
}

interface SheetGridProps {
  /** The same for as long as the workbook is open. */
  gestures: GridGestures
  /** Widgets on the sheet. */
  children?: ReactNode
}

function mergedArea({ merges }: Sheet, { r, c }: Cell): Selection {
  const merge = merges?.find(({ r1, c1, r2, c2 }) => r >= r1 && r <= r2 && c >= c1 && c <= c2)
  return merge ? { r0: merge.r1, c0: merge.c1, r1: merge.r2, c1: merge.c2 } : { r0: r, c0: c, r1: r, c1: c }
}

/** The field of a formula that was begun on another tab. */
const AWAY = { width: 420, height: 28, gap: 12 }

/** How much of the grid frozen rows or columns may take; beyond that nobody could reach the others. */
const MOST_FROZEN = 0.7
const frozenThatFit = (wanted: number, axis: Axis, room: number) => Math.min(wanted, axis.count, axis.at(Math.max(0, room * MOST_FROZEN)))

const numberOf = (target: Element, name: string): number | null => {
  const text = target.closest(`[${name}]`)?.getAttribute(name)
  return text ? Number(text) : null
}

export const SheetGrid = memo(function SheetGrid({ gestures, children }: SheetGridProps) {
  const { field, scroller: scrollerRef, readOnly } = useSheetSession()
  const { tab, painter, rows, columns, selection, active, edit, editText, reveal, fillPreview, pointed, headerOver } = useGridState()
  // Begun on another tab, it points at cells of this one.
  const isAway = edit?.home !== undefined
  const editing = isAway ? null : edit
  const isFormula = edit !== null && editText.startsWith('=')
  const hasFilter = tab.filters !== undefined
  const room = useRoom(scrollerRef)
  const frozenRows = frozenThatFit(tab.freeze?.rows ?? 0, rows, room.height)
  const frozenColumns = frozenThatFit(tab.freeze?.cols ?? 0, columns, room.width)
  const geometry = useMemo(() => ({ rows, columns, frozenRows, frozenColumns }), [rows, columns, frozenRows, frozenColumns])
  const [area, updateArea] = useVisibleArea(scrollerRef, geometry)
  const [openFilter, setOpenFilter] = useState<number | null>(null)
  const [scrolled, setScrolled] = useState({ left: 0, top: 0 })
  const latestGeometry = useRef(geometry)
  latestGeometry.current = geometry

  const [frozenWidth, frozenHeight] = [columns.start(frozenColumns), rows.start(frozenRows)]
  const at = editing ?? active
  const [inFrozenRow, inFrozenColumn] = [at.r < frozenRows, at.c < frozenColumns]

  const onScroll = () => {
    const element = scrollerRef.current
    if (!element) return
    if (isAway) setScrolled({ left: element.scrollLeft, top: element.scrollTop })
    // In the same frame, or the new rows would come one picture late.
    flushSync(() => {
      updateArea()
      if (inFrozenRow || inFrozenColumn)
        setScrolled({ left: inFrozenColumn ? element.scrollLeft : 0, top: inFrozenRow ? element.scrollTop : 0 })
    })
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new wish scrolls, not another geometry
  useLayoutEffect(() => {
    const element = scrollerRef.current
    if (!element || !reveal) return
    // Frozen rows and columns are always in view.
    const { r = -1, c = -1 } = reveal
    const [top, bottom] = [rows.start(r), rows.start(r + 1)]
    const [left, right] = [columns.start(c), columns.start(c + 1)]
    const [height, width] = [element.clientHeight - COLUMN_HEADER, element.clientWidth - ROW_HEADER]
    if (r >= 0 && r >= frozenRows) {
      if (top < element.scrollTop + frozenHeight) element.scrollTop = top - frozenHeight
      else if (bottom > element.scrollTop + height) element.scrollTop = bottom - height
    }
    if (c >= 0 && c >= frozenColumns) {
      if (left < element.scrollLeft + frozenWidth) element.scrollLeft = left - frozenWidth
      else if (right > element.scrollLeft + width) element.scrollLeft = right - width
    }
  }, [reveal])

  const follow = (onMove: (place: Cell) => void, onEnd?: (isDone: boolean) => void) => {
    const element = scrollerRef.current
    if (element) followPointer(element, () => latestGeometry.current, { onMove, ...(onEnd && { onEnd }) })
  }

  const onKeyDown = (event: KeyboardEvent) => {
    const isForFilter = event.altKey && event.key === 'ArrowDown' && event.target === field.current && hasFilter && !edit
    if (!isForFilter) return gestures.onKeyDown(event)
    event.preventDefault()
    event.stopPropagation()
    setOpenFilter(active.c)
  }

  const onPointerDown = (event: PointerEvent<HTMLDivElement>) => {
    const target = event.target as Element
    const element = scrollerRef.current
    // A panel that opens from here hands its presses on, though it lies over other cells.
    if (!element?.contains(target) || event.button !== 0 || target.closest('input, textarea, [data-placed-widget]')) return
    const { clientX, clientY, shiftKey } = event
    // On the scroll bars.
    const box = element.getBoundingClientRect()
    if (clientX - box.left > (element.clientWidth * box.width) / element.offsetWidth) return
    if (clientY - box.top > (element.clientHeight * box.height) / element.offsetHeight) return
    // The field of the active cell keeps the focus: while a formula points at cells, it would be committed otherwise.
    event.preventDefault()
    if (!isFormula) field.current?.focus({ preventScroll: true })

    const group = target.closest('[data-group]')?.getAttribute('data-group')?.split(' ')
    if (group) return (group[0] === 'row' ? gestures.onToggleRowGroup : gestures.onToggleColGroup)(Number(group[1]))
    const filter = numberOf(target, 'data-filter')
    if (filter !== null) return setOpenFilter(openFilter === filter ? null : filter)
    const columnEdge = numberOf(target, 'data-column-edge')
    if (columnEdge !== null) return gestures.onColResizeStart(columnEdge, event)
    const rowEdge = numberOf(target, 'data-row-edge')
    if (rowEdge !== null) return gestures.onRowResizeStart?.(rowEdge, event)
    const column = numberOf(target, 'data-column-head')
    if (column !== null) {
      gestures.onColHeaderMouseDown(column, shiftKey)
      return follow(({ c }) => gestures.onColHeaderMouseEnter(c), gestures.onHeaderRelease)
    }
    const row = numberOf(target, 'data-row-head')
    if (row !== null) {
      gestures.onRowHeaderMouseDown(row, shiftKey)
      return follow(({ r }) => gestures.onRowHeaderMouseEnter(r), gestures.onHeaderRelease)
    }
    if (target.closest('[data-select-all]')) return gestures.onSelectAll()
    if (target.closest('[data-fill-handle]')) {
      gestures.onFillStart?.()
      return follow(
        ({ r, c }) => gestures.onFillMove?.(r, c),
        (isDone) => gestures.onFillEnd?.(isDone),
      )
    }
    if (target.closest('[data-choices]')) return
    const place = placeAt(element, geometry, clientX, clientY)
    if (place.beyond) return
    gestures.onCellMouseDown(place.r, place.c, shiftKey)
    follow(({ r, c }) => gestures.onCellMouseEnter(r, c))
  }

  const onClick = (event: MouseEvent) => {
    const button = (event.target as Element).closest('[data-choices]')
    const [r, c] = button?.getAttribute('data-choices')?.split(' ').map(Number) ?? []
    if (!button || r === undefined || c === undefined) return
    const choices = painter.look(r, c).choices ?? []
    const chosen = painter.display(r, c)
    openMenu(
      button,
      choices.map((label) => ({ label, checked: label === chosen, onClick: () => gestures.onSetCell(r, c, label) })),
      { label: 'Choose a value' },
    )
  }

  const onDoubleClick = (event: MouseEvent) => {
    const target = event.target as Element
    const element = scrollerRef.current
    if (!element?.contains(target) || target.closest('input, textarea, button, [data-placed-widget]')) return
    const edge = numberOf(target, 'data-column-edge')
    if (edge !== null) return gestures.onColAutoFit(edge)
    if (target.closest('[data-fill-handle]')) return gestures.onFillToEnd?.()
    if (target.closest('[data-column-head], [data-row-head], [data-select-all]')) return
    const place = placeAt(element, geometry, event.clientX, event.clientY)
    if (!place.beyond) gestures.onCellDoubleClick(place.r, place.c)
  }

  const onContextMenu = (event: MouseEvent) => {
    const target = event.target as Element
    const element = scrollerRef.current
    if (!element?.contains(target) || target.closest('[data-placed-widget], input') || target.closest('[data-editing]')) return
    const { clientX, clientY } = event
    const column = numberOf(target, 'data-column-head')
    const row = numberOf(target, 'data-row-head')
    event.preventDefault()
    if (column !== null) return gestures.onHeaderContextMenu(column, clientX, clientY)
    if (row !== null) return gestures.onRowHeaderContextMenu(row, clientX, clientY)
    const place = placeAt(element, geometry, clientX, clientY)
    if (!place.beyond && !target.closest('[data-select-all]')) gestures.onCellContextMenu(place.r, place.c, clientX, clientY)
  }

  const [lastRow, lastColumn] = [rows.count - 1, columns.count - 1]
  const wholeColumns = selection && selection.r0 === 0 && selection.r1 === lastRow ? ([selection.c0, selection.c1] as const) : null
  const wholeRows = selection && selection.c0 === 0 && selection.c1 === lastColumn ? ([selection.r0, selection.r1] as const) : null
  const columnHeads = {
    axis: columns,
    whole: useStable(wholeColumns),
    touched: useStable(selection && ([selection.c0, selection.c1] as const)),
    groups: tab.colGroups,
    over: headerOver?.kind === 'col' ? headerOver.over : null,
    canGroup: true,
    headers: tab.columns,
    readOnly,
    filterActive: hasFilter,
    filters: tab.filters,
    openFilter,
    onRename: gestures.onHeaderRename,
    onEnterName: gestures.onHeaderNameEntered,
    onEndName: gestures.onHeaderNameEnded,
    onLeaveName: gestures.onHeaderNameLeft,
    onUndo: gestures.onHeaderNameUndo,
  }
  const rowHeads = {
    axis: rows,
    whole: useStable(wholeRows),
    touched: useStable(selection && ([selection.r0, selection.r1] as const)),
    groups: tab.rowGroups,
    over: headerOver?.kind === 'row' ? headerOver.over : null,
    canGroup: true,
    canResize: !!gestures.onRowResizeStart,
  }
  const activeArea = mergedArea(tab, at)
  const marks = {
    rows,
    columns,
    selection,
    active: activeArea,
    fillPreview,
    pointCell: pointed,
    hasHandle: !readOnly && !edit && !!gestures.onFillStart,
  }
  /** The cells of a part and the marks on them. */
  const pane = (part: PaneArea, top: number, left: number) => (
    <>
      <GridPane {...part} {...{ rows, columns, top, left, painter, editing }} />
      <GridMarks area={part} {...{ top, left }} {...marks} />
    </>
  )
  const above = { r0: 0, r1: frozenRows - 1 }
  const beside = { c0: 0, c1: frozenColumns - 1 }
  const place = {
    left: ROW_HEADER + columns.start(activeArea.c0) + (inFrozenColumn ? scrolled.left : 0),
    top: COLUMN_HEADER + rows.start(activeArea.r0) + (inFrozenRow ? scrolled.top : 0),
    width: columns.start(activeArea.c1 + 1) - columns.start(activeArea.c0),
    height: rows.start(activeArea.r1 + 1) - rows.start(activeArea.r0),
  }
  const shown = edit ? '' : painter.display(at.r, at.c)
  // At the lower edge, where it hides no cell that is pointed at first.
  const { scrollLeft = 0, scrollTop = 0, clientHeight = 0 } = scrollerRef.current ?? {}
  const awayPlace = {
    left: ROW_HEADER + scrollLeft,
    top: scrollTop + clientHeight - AWAY.height - AWAY.gap,
    width: AWAY.width,
    height: AWAY.height,
  }

  // Heads, charts and the field of the active cell stand beside the cells, not among them. A table would lay out every row again.
  const grid = { role: 'grid', 'aria-label': tab.name, 'aria-rowcount': rows.count, 'aria-colcount': columns.count }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays out its content in a way of its own
    <div
      ref={scrollerRef}
      role="group"
      tabIndex={-1}
      aria-label={tab.name}
      className={styles.grid}
      style={{ scrollPadding: `${COLUMN_HEADER + frozenHeight}px 0 0 ${ROW_HEADER + frozenWidth}px` }}
      data-sheet-grid=""
      onScroll={onScroll}
      onPointerDown={onPointerDown}
      onClick={onClick}
      onDoubleClick={onDoubleClick}
      onContextMenu={onContextMenu}
      onKeyDown={onKeyDown}
    >
      <div className={styles.content} style={{ width: ROW_HEADER + columns.total, height: COLUMN_HEADER + rows.total }}>
        <div className={styles.top} style={{ height: COLUMN_HEADER + frozenHeight }}>
          <div className={styles.corner} style={{ width: ROW_HEADER + frozenWidth }}>
            <button
              type="button"
              tabIndex={-1}
              className={styles.selectAll}
              style={{ width: ROW_HEADER, height: COLUMN_HEADER }}
              aria-label="Select all cells"
              data-tip="Select all cells"
              data-select-all=""
            />
            {frozenColumns > 0 && (
              <div className={styles.pane} style={{ left: ROW_HEADER, top: 0, width: frozenWidth, height: COLUMN_HEADER }}>
                <ColumnHeads {...columnHeads} from={0} to={frozenColumns - 1} origin={0} />
              </div>
            )}
            {frozenRows > 0 && (
              <div className={styles.pane} style={{ left: 0, top: COLUMN_HEADER, width: ROW_HEADER, height: frozenHeight }}>
                <RowHeads {...rowHeads} from={0} to={frozenRows - 1} origin={0} shift={0} />
              </div>
            )}
            {frozenRows > 0 && frozenColumns > 0 && (
              <div
                className={styles.pane}
                style={{ left: ROW_HEADER, top: COLUMN_HEADER, width: frozenWidth, height: frozenHeight }}
                {...grid}
              >
                {pane({ ...above, ...beside }, 0, 0)}
              </div>
            )}
          </div>
          <div className={styles.pane} style={{ left: ROW_HEADER + frozenWidth, top: 0, right: 0, height: COLUMN_HEADER }}>
            <ColumnHeads {...columnHeads} from={area.c0} to={area.c1} origin={frozenWidth} />
          </div>
          {frozenRows > 0 && (
            <div
              className={styles.pane}
              style={{ left: ROW_HEADER + frozenWidth, top: COLUMN_HEADER, right: 0, height: frozenHeight }}
              {...grid}
            >
              {pane({ ...above, c0: area.c0, c1: area.c1 }, 0, frozenWidth)}
            </div>
          )}
          {frozenRows > 0 && <i className={styles.frozenRowEdge} />}
        </div>
        <div className={styles.below} style={{ height: rows.total - frozenHeight }}>
          <div className={styles.side} style={{ width: ROW_HEADER + frozenWidth }}>
            <div className={styles.pane} style={{ left: 0, top: 0, width: ROW_HEADER, height: '100%' }}>
              <RowHeads {...rowHeads} from={area.r0} to={area.r1} origin={frozenHeight} shift={area.shift} />
            </div>
            {frozenColumns > 0 && (
              <div className={styles.pane} style={{ left: ROW_HEADER, top: 0, width: frozenWidth, height: '100%' }} {...grid}>
                {pane({ ...area, ...beside }, frozenHeight, 0)}
              </div>
            )}
            {frozenColumns > 0 && <i className={styles.frozenColumnEdge} />}
          </div>
          <div className={styles.pane} style={{ left: ROW_HEADER + frozenWidth, top: 0, right: 0, height: '100%' }} {...grid}>
            {pane(area, frozenHeight, frozenWidth)}
          </div>
        </div>
        {children}
        <CellEditor
          fieldRef={field}
          editing={!!edit}
          value={editText}
          place={isAway ? awayPlace : place}
          above={isAway || inFrozenRow || inFrozenColumn}
          label={`${formatCellRef(at.r, at.c)}${shown && `, ${shown}`}`}
          readOnly={readOnly}
          commitOnArrow={edit?.typed ?? false}
          align={formatAt(tab, at.r, at.c)?.align ?? 'left'}
          onEditValue={gestures.onEditValue}
          onCaret={gestures.onCaret}
          onFormulaArrow={gestures.onFormulaArrow}
          onCommitEdit={gestures.onCommitEdit}
          onCancelEdit={gestures.onCancelEdit}
        />
      </div>
      {openFilter !== null && hasFilter && (
        <FilterPopover
          key={openFilter}
          column={openFilter}
          painter={painter}
          scroller={scrollerRef}
          hidden={tab.filters?.[openFilter] ?? []}
          onApply={(hidden) => gestures.onSetColumnFilter(openFilter, hidden)}
          onClose={() => setOpenFilter(null)}
        />
      )}
    </div>
  )
})

/** Two numbers stay the same pair, so that the heads need not be drawn again. */
function useStable(pair: readonly [number, number] | null): readonly [number, number] | null {
  const kept = useRef(pair)
  if (pair?.[0] !== kept.current?.[0] || pair?.[1] !== kept.current?.[1]) kept.current = pair
  return kept.current
}
