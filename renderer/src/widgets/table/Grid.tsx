// biome-ignore-all lint/a11y/useSemanticElements: rows that are drawn only where they are seen cannot be a table element
// The table as a sheet: cells are chosen, typed, copied, pasted, filled and moved.
import { type CSSProperties, type DragEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { emptyFieldValue } from '../../../../shared/fieldTypes.ts'
import type { Cells, FieldType, Table, TableRow } from '../../../../shared/records/table.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { hasDocumentDrag, readDocumentDragPayload } from '../../lib/services/dragTypes.ts'
import type { ChangeOptions, TableEdit } from '../../lib/stores/tables.ts'
import { AddColumnMenu, ColumnHeader } from './ColumnHeader.tsx'
import { addColumn, newColumn, removeColumn, renameColumn, retypeColumn, setColumnConfig } from './columnEdits.ts'
import { filterRows } from './filters/rules.ts'
import { GridEditor } from './GridEditor.tsx'
import type { RowActions } from './GridRow.tsx'
import { GridRows } from './GridRows.tsx'
import { type GridKeys, isTyped, pressGridKey } from './gridKeys.ts'
import { layLines } from './gridLines.ts'
import { gridMenus } from './gridMenus.ts'
import { dragFillHandle, pressCells } from './gridPointer.ts'
import { cellOf } from './pointerCells.ts'
import { type Cell, type CellWrites, fillTarget, isSingle, planFill, planPaste, type Range, textsOf } from './ranges.ts'
import styles from './table.module.css'
import type { ArrangedRows, TableViewConfig } from './types.ts'
import { moveTo, useDragReorder } from './useDragReorder.ts'
import { useGridClipboard } from './useGridClipboard.ts'
import { useGridGeometry } from './useGridGeometry.ts'
import { useGridSelection } from './useGridSelection.ts'

export interface GridProps {
  table: Table
  allRows: readonly TableRow[]
  /** What the filter leaves of them, in groups or not. */
  arranged: ArrangedRows
  config: TableViewConfig
  setViewConfig: (config: TableViewConfig) => void
  actions: RowActions
  /** Writes as one step to undo. */
  write: (edit: TableEdit, label: string, options?: ChangeOptions) => Promise<unknown>
  /** Takes pasted rows while no cell is chosen. */
  insertRows: (block: string[][]) => Promise<unknown>
  editable: boolean
  canReorder: boolean
}

const only = ({ r, c }: Cell): Range => ({ r0: r, c0: c, r1: r, c1: c })

export function Grid(props: GridProps) {
  const { table, allRows, arranged, config, setViewConfig, actions, write, insertRows, editable, canReorder } = props
  const { columns } = table.schema
  const scroller = useRef<HTMLDivElement>(null)
  const [notice, setNotice] = useState('')
  const [fill, setFill] = useState<Range | null>(null)
  const [opened, setOpened] = useState({ id: '', count: 0 })

  useEffect(() => {
    if (!notice) return
    const timer = setTimeout(() => setNotice(''), 8000)
    return () => clearTimeout(timer)
  }, [notice])

  const { lines, rows, lineOfRow } = useMemo(() => layLines(arranged, config), [arranged, config])
  const selection = useGridSelection(rows.length, columns.length)
  const { active, range, editing } = selection
  const geometry = useGridGeometry({ scroller, columns, rowCount: allRows.length, lineOfRow, config, setViewConfig, editable })
  const { rowHeight, boxOf } = geometry
  const apply = async ({ cells, create, count, selection: target }: CellWrites, label: string) => {
    selection.selectRange(target)
    if (cells.length || create.length) await write({ cells, create }, `${label} ${count} ${count === 1 ? 'cell' : 'cells'}`)
  }
  const clear = (label = 'Clear') => {
    if (!range) return
    const chosen = columns.slice(range.c0, range.c1 + 1).filter(({ type }) => type !== 'button')
    const cells = (): Cells => Object.fromEntries(chosen.map(({ id, type }) => [id, emptyFieldValue(type)]))
    void write({ cells: rows.slice(range.r0, range.r1 + 1).map(({ id }) => ({ id, cells: cells() })) }, label)
  }
  const paste = async (block: string[][]) => {
    if (!block.length || !editable) return
    if (!range) return insertRows(block)
    const plan = planPaste(block, range, rows, columns)
    const { length } = plan.create
    setNotice(length ? `Added ${length} ${length === 1 ? 'row' : 'rows'} for the rest of the paste.` : '')
    await apply(plan, 'Paste')
  }
  const clipboard = useGridClipboard(scroller, {
    texts: () => range && textsOf(rows, columns, range),
    cut: () => editable && clear('Cut'),
    paste,
  })

  const press: GridKeys['press'] = ({ r, c }) => {
    const [row, column] = [rows[r], columns[c]]
    if (column?.type === 'checkbox' && row) actions.commitCell(row.id, column.id, !row.cells[column.id])
    else if (column?.type === 'button') scroller.current?.querySelector<HTMLElement>(`[data-cell="${r} ${c}"] button`)?.click()
    else return false
    return true
  }

  const open = (cell: Cell) => {
    if (editable && !press(cell)) selection.edit(cell)
  }

  const toggleGroup = useCallback(
    (key: string) => {
      const { group } = config
      if (!group) return
      const { collapsed } = group
      const next = collapsed.includes(key) ? collapsed.filter((one) => one !== key) : [...collapsed, key]
      setViewConfig({ ...config, group: { ...group, collapsed: next } })
    },
    [config, setViewConfig],
  )

  const moveRow = useDragReorder('data-row-index', 'y', (id, over) => {
    const next = moveTo(allRows, id, over)
    if (next) void write({ order: next.map((row) => row.id) }, 'Move row')
  })
  const reorderColumn = (id: string, over: number) => {
    const next = moveTo(columns, id, over)
    if (next) void write({ schema: { columns: next } }, 'Move column')
  }
  const moveColumn = useDragReorder('data-col-index', 'x', reorderColumn)
  const editColumn = (id: string) => setOpened(({ count }) => ({ id, count: count + 1 }))
  const insertColumn = (type: FieldType, at = columns.length) => {
    const column = newColumn(table, type)
    void write(addColumn(table, column, at), 'Add column').then(() => {
      const grid = scroller.current
      const head = grid?.querySelector<HTMLElement>(`[data-col-index="${at}"]`)
      // By hand: scrolling into view would move the desk too.
      if (grid && head) grid.scrollLeft = Math.max(grid.scrollLeft, head.offsetLeft + head.offsetWidth - grid.clientWidth)
      editColumn(column.id)
    })
  }
  const addRow = async () => {
    const blank = { cells: {} } as TableRow
    if (!filterRows(columns, [blank], config.filter).length) setNotice('The new row is hidden by the filter.')
    else selection.select({ r: rows.length, c: 0 })
    const grid = scroller.current
    grid?.focus({ preventScroll: true })
    await write({ create: [{}] }, 'Add row')
    // The button stays under the pointer for the next one.
    requestAnimationFrame(() => grid?.scrollBy(0, rowHeight))
  }
  const menus = gridMenus({
    ...{ table, rows, range, config, setViewConfig, write, editable, clipboard, clear, insertColumn, reorderColumn, editColumn },
    openMenu: (place) => openMenu(place, place.rows),
    select: selection.select,
    openCell: open,
  })

  /** A document dropped on a cell that names documents. */
  const documentCell = (event: DragEvent) => {
    const cell = editable && scroller.current && hasDocumentDrag(event.dataTransfer) ? cellOf(event.target, scroller.current) : null
    const [column, row] = [cell && columns[cell.c], cell && rows[cell.r]]
    return column?.type === 'doc-ref' && row ? { column, row } : null
  }
  const dropDocument = (event: DragEvent) => {
    const found = documentCell(event)
    const payload = found && readDocumentDragPayload(event.dataTransfer)
    if (!found || !payload) return
    event.preventDefault()
    event.stopPropagation()
    const { row, column } = found
    const before = actions.readCell(row.id, column.id)
    const ids = Array.isArray(before) ? before : []
    if (ids.includes(payload.documentId)) return
    actions.commitCell(row.id, column.id, column.config.multi === false ? [payload.documentId] : [...ids, payload.documentId])
  }

  const [editedRow, editedColumn] = editing ? [rows[editing.r], columns[editing.c]] : []
  return (
    <>
      <div
        ref={scroller}
        role="grid"
        tabIndex={0}
        aria-label={table.title}
        aria-rowcount={rows.length + 1}
        aria-colcount={columns.length}
        className={join(styles.grid, 'widget-nodrag')}
        style={{ '--columns': geometry.template } as CSSProperties}
        data-primary-input
        onKeyDown={(event) => {
          // Lists and panels opened from a cell have keys of their own.
          if (!event.currentTarget.contains(event.target as Node) || (event.target as Element).closest('[role=columnheader]')) return
          const isUsed = pressGridKey(event, {
            ...{ selection, columns, rowCount: rows.length, editable, clear, press },
            scrollTo: geometry.scrollTo,
            focus: () => scroller.current?.focus({ preventScroll: true }),
          })
          if (isUsed) event.preventDefault()
          const isCommand = (event.ctrlKey || event.metaKey) && !/^[acvxd]$/i.test(event.key)
          if (isUsed || !(isCommand || event.key === 'Escape')) event.stopPropagation()
        }}
        onMouseDown={(event) => {
          const target = event.target as Element
          if (!event.currentTarget.contains(target) || target.closest('[data-cell-editor], a, [role=columnheader]')) return
          // No text is selected while cells are.
          event.preventDefault()
          event.currentTarget.focus({ preventScroll: true })
        }}
        onContextMenu={(event) => menus.onCell(event, scroller.current)}
        onDragOver={(event) => documentCell(event) && event.preventDefault()}
        onDrop={dropDocument}
      >
        <div role="row" tabIndex={-1} aria-rowindex={1} className={styles.head}>
          <span />
          {columns.map((column, index) => (
            <ColumnHeader
              key={column.id}
              col={column}
              index={index}
              tableId={table.id}
              editable={editable}
              isDragging={moveColumn.dragId === column.id}
              isDragOver={moveColumn.overIndex === index && moveColumn.dragId !== column.id}
              isLast={columns.length === 1}
              onRename={(label) => void write(renameColumn(table, column.id, label), 'Rename column')}
              onRemove={() => void write(removeColumn(table, column.id), `Delete column “${column.label}”`, { toast: true })}
              onSetConfig={(next) => void write(setColumnConfig(table, allRows, column.id, next), 'Change column')}
              onSetType={(type) => {
                const edit = retypeColumn(table, allRows, column.id, type)
                if (edit) void write(edit, `Change the type of “${column.label}”`, { toast: 'swap_horiz' })
              }}
              onContextMenu={(event) => menus.onColumn(event, column, index)}
              onResizeStart={geometry.startResize(index)}
              onReorderDown={(event) => moveColumn.start(event, column.id)}
              openRequest={opened.id === column.id ? opened.count : 0}
            />
          ))}
          {editable && <AddColumnMenu onAdd={insertColumn} />}
        </div>
        <div
          role="rowgroup"
          className={styles.rows}
          style={{ height: lines.length * rowHeight, width: geometry.width }}
          onPointerDown={(event) =>
            scroller.current &&
            pressCells(event, {
              ...{ grid: scroller.current, selection, columnCount: columns.length, moveRow: moveRow.start },
              // A list opens at the second press. A text needs two at once, or a press before typing would add to it.
              open: (cell) => !isTyped(columns[cell.c]?.type) && open(cell),
            })
          }
          onDoubleClick={(event) => {
            const cell = scroller.current && cellOf(event.target, scroller.current)
            if (cell && isTyped(columns[cell.c]?.type)) open(cell)
          }}
        >
          <GridRows
            {...{ scroller, lines, rows, rowHeight, columns, actions, editable, canReorder }}
            draggedRow={moveRow.dragId}
            dropIndex={moveRow.overIndex}
            toggleGroup={toggleGroup}
          />
          {range && !isSingle(range) && <i className={styles.range} style={boxOf(range)} />}
          {active && <i className={styles.active} style={boxOf(only(active))} />}
          {fill && <i className={styles.fill} style={boxOf(fill)} />}
          {range && editable && !editing && (
            <FillHandle
              box={boxOf(range)}
              onPointerDown={(event) =>
                scroller.current &&
                dragFillHandle(event, {
                  grid: scroller.current,
                  find: (cell) => fillTarget(range, cell),
                  show: setFill,
                  fill: (wanted) => wanted && void apply(planFill(range, wanted, rows, columns), 'Fill'),
                })
              }
            />
          )}
          {editing && editedRow && editedColumn && (
            <GridEditor
              row={editedRow}
              column={editedColumn}
              typed={editing.typed}
              style={editorStyle(boxOf(only(editing)))}
              grid={scroller}
              onCommit={(value) => actions.commitCell(editedRow.id, editedColumn.id, value)}
              onClose={selection.stopEditing}
            />
          )}
        </div>
        {editable && (
          <button type="button" className={styles.addRow} onClick={() => void addRow()}>
            <SymbolIcon name="add" size={16} /> New row
          </button>
        )}
      </div>
      {notice && (
        <p className={styles.notice} role="status">
          {notice}
        </p>
      )}
    </>
  )
}

interface Box {
  left: number
  top: number
  width: number
  height: number
}
const editorStyle = ({ left, top, width, height }: Box): CSSProperties => ({ left, top, minWidth: width, minHeight: height })

const FillHandle = ({ box, onPointerDown }: { box: Box; onPointerDown: (event: React.PointerEvent) => void }) => (
  <i
    className={styles.handle}
    title="Drag to fill down or across"
    style={{ left: box.left + box.width, top: box.top + box.height }}
    onPointerDown={onPointerDown}
  />
)
