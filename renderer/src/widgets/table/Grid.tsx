// biome-ignore-all lint/a11y/useSemanticElements: rows that are drawn only where they are seen cannot be a table element
// The table as a sheet: cells are chosen, typed, copied, pasted, filled and moved.
import { type CSSProperties, type DragEvent, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { chosenBesides } from '../../../../shared/cells/chosenOptions.ts'
import { namingCells } from '../../../../shared/cells/references.ts'
import { counted } from '../../../../shared/counted.ts'
import { emptyFieldValue, takesText } from '../../../../shared/fieldTypes.ts'
import type { Cells, ColumnConfig, FieldType, Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { regionOf } from '../../../../shared/sheets/region.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { sayUnread } from '../../lib/pastePayload/tableImport.ts'
import { hasDocumentDrag, readDocumentDragPayload } from '../../lib/services/dragTypes.ts'
import type { ChangeOptions, TableEdit } from '../../lib/stores/tables.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { attachmentIds } from '../fields/attachmentDrop.ts'
import { readFileRecords } from '../fields/fileRecords.ts'
import { loadRelatedTable } from '../fields/relations.tsx'
import { readRecordNames, shownName } from '../fields/shownNames.ts'
import { AddColumnMenu, ColumnHeader } from './ColumnHeader.tsx'
import { addColumn, hasTimes, newColumn, removeColumn, renameColumn, retypeColumn, setColumnConfig } from './columnEdits.ts'
import { cellsOfGroup, groupKeyOf } from './filters/groups.ts'
import { filterRows } from './filters/rules.ts'
import { GridEditor } from './GridEditor.tsx'
import type { RowActions } from './GridRow.tsx'
import { GridRows } from './GridRows.tsx'
import { beginCell, type GridKeys, isTyped, pressGridKey } from './gridKeys.ts'
import { layLines, toggleGroup } from './gridLines.ts'
import { gridMenus } from './gridMenus.ts'
import { dragFillHandle, pressCells } from './gridPointer.ts'
import { cellOf } from './pointerCells.ts'
import { type Cell, type CellWrites, columnsForRest, fillTarget, isSingle, planFill, planPaste, type Range, textsOf } from './ranges.ts'
import styles from './table.module.css'
import type { ArrangedRows, TableViewConfig } from './types.ts'
import { moveTo, useDragReorder } from './useDragReorder.ts'
import { useGridClipboard } from './useGridClipboard.ts'
import { useGridGeometry } from './useGridGeometry.ts'
import { useGridSelection } from './useGridSelection.ts'
import { useWordsWithoutKeys } from './useWordsWithoutKeys.ts'

export interface GridProps {
  table: Table
  allRows: readonly TableRow[]
  /** What the filter leaves of them, in groups or not. */
  arranged: ArrangedRows
  config: TableViewConfig
  setViewConfig: (config: TableViewConfig) => void
  actions: RowActions
  /** Writes as one step to undo. */
  write: (edit: TableEdit, label: string, options?: ChangeOptions) => Promise<readonly TableRow[]>
  /** Takes pasted rows while no cell is chosen. */
  insertRows: (block: string[][]) => Promise<unknown>
  onChooseRow?: (id: string) => void
  /** Whether that row was added by whoever is at work here. */
  isAdded?: (id: string | undefined) => boolean
  editable: boolean
  canReorder: boolean
}

const only = ({ r, c }: Cell): Range => ({ r0: r, c0: c, r1: r, c1: c })

export function Grid(props: GridProps) {
  const { table, allRows, arranged, config, setViewConfig, actions, write, insertRows, onChooseRow, isAdded, editable, canReorder } = props
  const { columns } = table.schema
  const scroller = useRef<HTMLDivElement>(null)
  const [notice, setNotice] = useState('')
  const [fill, setFill] = useState<Range | null>(null)
  const [opened, setOpened] = useState({ id: '', count: 0 })
  // A column that was taken back and comes again does not open once more: the panel would take the keys of the next step.
  if (opened.id && !columns.some(({ id }) => id === opened.id)) setOpened({ ...opened, id: '' })

  useEffect(() => {
    if (!notice) return
    const end = () => setNotice('')
    const timer = setTimeout(end, 8000)
    // What it tells of may have been taken back.
    const unsubscribe = useUndoStore.subscribe(({ future }, before) => future.length > before.future.length && end())
    return () => {
      clearTimeout(timer)
      unsubscribe()
    }
  }, [notice])

  const { lines, rows, lineOfRow } = useMemo(() => layLines(arranged, config), [arranged, config])
  const selection = useGridSelection(rows, columns)
  const { active, range, editing } = selection
  const activeId = active && rows[active.r]?.id
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another row is news
  useEffect(() => {
    if (activeId) onChooseRow?.(activeId)
  }, [activeId])
  // A name typed into a column of links needs its records with the first letter.
  useEffect(() => {
    if (editable) for (const { type, config } of columns) if (type === 'relation' && config.tableId) loadRelatedTable(config.tableId)
  }, [editable, columns])
  const geometry = useGridGeometry({ scroller, columns, rowCount: allRows.length, lineOfRow, config, setViewConfig, editable })
  const { rowHeight, boxOf } = geometry
  const latest = useRef({ rows, geometry, selection })
  latest.current = { rows, geometry, selection }
  const apply = async ({ cells, create, count, selection: target }: CellWrites, label: string, added: readonly TableColumn[] = []) => {
    const now = latest.current.selection
    // Whoever went on while the clipboard was read stays there.
    const isStill = !now.editing && JSON.stringify(now.range) === JSON.stringify(range)
    if (isStill) selection.selectRange({ ...target, c1: Math.min(target.c1, columns.length + added.length - 1) })
    const schema = added.length ? { schema: { ...table.schema, columns: [...table.schema.columns, ...added] } } : {}
    if (cells.length || create.length) await write({ cells, create, ...schema }, `${label} ${count} ${count === 1 ? 'cell' : 'cells'}`)
  }
  const clear = (label: 'Clear' | 'Cut' = 'Clear') => {
    // The menu of a cell chooses it first, and offers this before that is drawn.
    const { rows, selection } = latest.current
    const { range } = selection
    if (!range) return
    // A text does not always bring files and records back, so cutting leaves them where they are.
    const isTaken = (column: TableColumn) => (label === 'Cut' ? takesText(column) : column.type !== 'button')
    const chosen = columns.slice(range.c0, range.c1 + 1).filter(isTaken)
    if (!chosen.length) return
    const cells = (): Cells => Object.fromEntries(chosen.map(({ id, type }) => [id, emptyFieldValue(type)]))
    void write({ cells: rows.slice(range.r0, range.r1 + 1).map(({ id }) => ({ id, cells: cells() })) }, label)
  }

  // A second change of the columns can come before the first has been drawn, and must not take it back.
  const newest = useRef({ drawn: table, table })
  if (newest.current.drawn !== table) newest.current = { drawn: table, table }
  const changeColumns = async (make: (known: Table) => TableEdit | null, label: string, options?: ChangeOptions) => {
    const edit = make(newest.current.table)
    if (!edit) return
    if (edit.schema) newest.current.table = { ...newest.current.table, schema: edit.schema }
    await write(edit, label, options)
  }
  const setConfig = (column: TableColumn, next: ColumnConfig) => {
    const lost = chosenBesides(next.options ?? [], column, allRows).map(({ label }) => `“${label}”`)
    const label = lost.length ? `Delete the option ${lost.join(', ')}` : 'Change column'
    const said = !next.withTime && hasTimes(column, allRows) ? `Took the times out of “${column.label}”.` : undefined
    const options = said ? { toast: 'schedule', said } : { toast: lost.length > 0 }
    void changeColumns((known) => setColumnConfig(known, allRows, column.id, next), label, options)
  }
  const setType = async ({ id, type: before }: TableColumn, type: FieldType) => {
    // In rows out of sight nobody has read the names of their files.
    if (before === 'attachment') await readFileRecords(allRows.flatMap(({ cells }) => attachmentIds(cells[id])))
    const known = newest.current.table
    const changed = retypeColumn(known, allRows, id, type, namingCells(known.schema.columns, shownName))
    if (!changed) return
    const { edit, unread } = changed
    // Its name may have been typed just now.
    const label = known.schema.columns.find((column) => column.id === id)?.label
    const said = unread.length ? `Changed the type of “${label}”. ${sayUnread(unread, 'the new one')}.` : undefined
    void changeColumns(() => edit, `Change the type of “${label}”`, { toast: 'swap_horiz', said })
  }
  const paste = async (block: string[][]) => {
    if (!block.length || !editable) return
    if (!range) return insertRows(block)
    const added = columnsForRest(block, range, columns)
    const width = Math.max(range.c1 - range.c0 + 1, ...block.map((line) => line.length))
    const linked = columns.slice(range.c0, range.c0 + width).filter(({ type }) => type === 'relation')
    const idsNamed = linked.length ? await readRecordNames(linked) : undefined
    const plan = planPaste(block, range, rows, [...columns, ...added], regionOf(), idsNamed)
    const { length } = plan.create
    const more = [length && counted(length, 'row'), added.length && counted(added.length, 'column')].filter(Boolean)
    const news = [
      plan.unread.length && `${sayUnread(plan.unread)}, so nothing was written there.`,
      more.length && `Added ${more.join(' and ')} for the rest of the paste.`,
    ]
    setNotice(news.filter(Boolean).join(' '))
    await apply(plan, 'Paste', added)
  }
  const clipboard = useGridClipboard(scroller, {
    texts() {
      const named = namingCells(columns, shownName)
      return range && textsOf(rows, columns, range, regionOf(), named)
    },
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

  const focus = () => scroller.current?.focus({ preventScroll: true })
  const leaveEditor = () => {
    const wrong = scroller.current?.querySelector<HTMLInputElement>('[data-cell-editor] [aria-invalid]')
    const isLong = (wrong?.value.replace(/\D/g, '').length ?? 0) > 15
    const why = isLong ? 'has more digits than a number holds' : 'is not a number'
    setNotice(wrong ? `“${wrong.value.trim()}” ${why}, so the cell stays as it was.` : '')
    focus()
  }
  const open = (cell: Cell) => {
    if (editable && !press(cell)) selection.edit(cell)
  }

  const onToggleGroup = useCallback((key: string) => setViewConfig(toggleGroup(config, key)), [config, setViewConfig])

  const moveRow = useDragReorder('data-row-index', 'y', (id, over) => {
    const next = moveTo(allRows, id, over)
    if (next) void write({ order: next.map((row) => row.id) }, 'Move row')
  })
  const reorderColumn = (id: string, over: number) => {
    const move = ({ schema }: Table) => {
      const next = moveTo(schema.columns, id, over)
      return next && { schema: { columns: next } }
    }
    void changeColumns(move, 'Move column')
  }
  const moveColumn = useDragReorder('data-col-index', 'x', reorderColumn)
  const dropColumn = ({ id, label }: TableColumn) => {
    // Its own name would take the keyboard away with it, and the next keys would be the desk's.
    focus()
    void changeColumns((known) => removeColumn(known, id), `Delete column “${label}”`, { toast: true })
  }
  const editColumn = (id: string) => setOpened(({ count }) => ({ id, count: count + 1 }))
  const insertColumn = (type: FieldType, at = columns.length) => {
    const column = newColumn(table, type)
    void typeIntoNext(async () => {
      await changeColumns((known) => addColumn(known, column, at), 'Add column')
      // Once the column has its name, typing goes on in its first cell.
      selection.select({ r: 0, c: at })
      const grid = scroller.current
      const head = grid?.querySelector<HTMLElement>(`[data-col-index="${at}"]`)
      // By hand: scrolling into view would move the desk too.
      if (grid && head) grid.scrollLeft = Math.max(grid.scrollLeft, head.offsetLeft + head.offsetWidth - grid.clientWidth)
      // There the keyboard is again when the name is done.
      focus()
      editColumn(column.id)
    })
  }
  const isNewRowShown = () => filterRows(columns, [{ cells: {} } as TableRow], config.filter).length > 0
  const added = useRef('')
  const isNew = ({ r }: Cell, isWritten: boolean) =>
    !!arranged.groups && rows[r]?.id === added.current && (isWritten || Object.values(rows[r].cells).some(Boolean))
  const begun = arranged.groups && editing ? rows[editing.r] : undefined
  // One that was left empty is new as well: with its words it moves among the others.
  useLayoutEffect(() => {
    if (begun && !Object.values(begun.cells).some(Boolean)) added.current = begun.id
  }, [begun])
  /** The rows before one is added somewhere among them: it gets the next key as soon as it is seen, before the core has answered. */
  const awaiting = useRef<{ known: ReadonlySet<string>; c: number; isInserted: boolean } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only other rows are news
  useLayoutEffect(() => {
    const { known, c = 0, isInserted } = awaiting.current ?? {}
    const r = known ? rows.findIndex(({ id }) => !known.has(id)) : -1
    if (r < 0) return
    awaiting.current = null
    if (!isInserted) added.current = rows[r]?.id ?? ''
    selection.select({ r, c })
    geometry.scrollTo({ r, c })
  }, [rows])
  /** The new row was not saved and has gone again: its place is that of an old one. */
  const leaveUnsaved = () => latest.current.selection.editing || selection.clear()
  const addAmong = async (c: number, cells: Cells, isInserted: boolean, createBefore?: string) => {
    // Nothing is typed over a row that is there already.
    selection.clear()
    awaiting.current = { known: new Set(allRows.map(({ id }) => id)), c, isInserted }
    const column = columns.find(({ id }) => id === config.group?.columnId)
    const group = column && groupKeyOf(column, cells[column.id]).key
    if (group && config.group?.collapsed.includes(group)) onToggleGroup(group)
    const [row] = await write({ create: [cells], ...(createBefore && { createBefore }) }, 'Add row')
    if (row) return
    awaiting.current = null
    leaveUnsaved()
  }
  const addRow = async (c = 0) => {
    focus()
    if (arranged.groups) return addAmong(c, {}, false)
    selection.select({ r: rows.length, c })
    const grid = scroller.current
    // Only sideways: the row itself is still to come.
    if (rows.length) geometry.scrollTo({ r: rows.length - 1, c })
    const [row] = await write({ create: [{}] }, 'Add row')
    if (!row) return leaveUnsaved()
    requestAnimationFrame(() => {
      const r = latest.current.rows.findIndex(({ id }) => id === row.id)
      // Somebody else's new row may have come first.
      const isBelow = r > rows.length && latest.current.selection.active?.r === rows.length && !latest.current.selection.editing
      if (isBelow) selection.select({ r, c })
      // The button stays under the pointer for the next one.
      grid?.scrollBy(0, rowHeight)
    })
  }
  /** In the group of its neighbour. */
  const insertRow = (createBefore: string | undefined, c: number, beside: TableRow) =>
    addAmong(c, config.group ? cellsOfGroup(columns, config.group, beside) : {}, true, createBefore)
  // Who corrects the last row that a filter shows does not mean to add one that it hides.
  const takesMore = () => !arranged.groups && (isNewRowShown() || !!isAdded?.(rows.at(-1)?.id))
  /** Who writes a list of choices goes on in the next row, as with any other list. */
  const goOnBelow = ({ r }: Cell, c: number) => {
    if (isNew({ r, c }, true)) return void addRow(c)
    if (r >= rows.length - 1) return takesMore() ? void addRow(c) : selection.stopEditing()
    selection.select({ r: r + 1, c })
    geometry.scrollTo({ r: r + 1, c })
  }
  const keys: GridKeys = {
    ...{ selection, columns, rowCount: rows.length, editable, clear, press },
    isNew,
    goOnBelow(c) {
      if (!takesMore() && !(selection.active && isNew(selection.active, true))) return false
      leaveEditor()
      void addRow(c)
      return true
    },
    tellAstray: () => setNotice('No cell is chosen, so nothing is written.'),
    isFirstBlank: !String(rows[0]?.cells[columns[0]?.id ?? ''] ?? ''),
    scrollTo: geometry.scrollTo,
    focus,
    leaveEditor,
  }
  const activeMark = useRef<HTMLElement>(null)
  const composed = useWordsWithoutKeys(scroller, activeMark, editable, (words) => {
    // Its field has the keyboard before the next letter comes.
    if (rows.length && columns.length) flushSync(() => void beginCell(words, keys))
  })
  const menus = gridMenus({
    ...{ table, allRows, rows, range, config, setViewConfig, write, editable, clipboard, clear },
    ...{ insertColumn, reorderColumn, editColumn, dropColumn },
    openMenu: (place) => openMenu(place, place.rows),
    select: selection.select,
    openCell: open,
    insertRow: (...place) => void insertRow(...place),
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
          if (!event.currentTarget.contains(event.target as Node)) return
          // So have the names of columns, the heads of groups and the button below the rows.
          const isOnButton =
            (event.target as Element).closest('button') && !(event.target as Element).closest('[data-cell], [data-cell-editor]')
          const isUsed = !isOnButton && pressGridKey(event, keys)
          if (isUsed) event.preventDefault()
          const isCommand = (event.ctrlKey || event.metaKey) && !/^[acvxd]$/i.test(event.key)
          if (isUsed || !(isCommand || event.key === 'Escape')) event.stopPropagation()
        }}
        onMouseDown={(event) => {
          const target = event.target as Element
          if (!event.currentTarget.contains(target) || target.closest('[data-cell-editor], a')) return
          // No text is selected while cells are. And behind the name or the menu of a column typing goes on in the chosen cell.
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
              isDragAfter={columns.findIndex(({ id }) => id === moveColumn.dragId) < index}
              isLast={columns.length === 1}
              onRename={(label) => void changeColumns((known) => renameColumn(known, column.id, label), 'Rename column')}
              onRemove={() => dropColumn(column)}
              onSetConfig={(next) => setConfig(column, next)}
              onSetType={(type) => setType(column, type)}
              onContextMenu={(event) => menus.onColumn(event, column, index)}
              onResizeStart={geometry.startResize(index)}
              onReorderDown={(event) => moveColumn.start(event, column.id)}
              openRequest={opened.id === column.id ? opened.count : 0}
            />
          ))}
          {editable && (
            <span role="columnheader" tabIndex={-1} className={styles.lastHead}>
              <AddColumnMenu onAdd={insertColumn} />
            </span>
          )}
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
            toggleGroup={onToggleGroup}
          />
          {range && !isSingle(range) && <i className={styles.range} style={boxOf(range)} />}
          {active && (
            <i ref={activeMark} className={styles.active} style={boxOf(only(active))}>
              {composed}
            </i>
          )}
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
              onCommit={(...given) => actions.commitCell(editedRow.id, editedColumn.id, ...given)}
              onClose={(isEntered) => {
                leaveEditor()
                if (isEntered) goOnBelow(editing, selection.begun)
                else selection.stopEditing()
              }}
            />
          )}
        </div>
        {editable && (
          <div role="row" tabIndex={-1} aria-rowindex={rows.length + 2}>
            <div role="gridcell" tabIndex={-1}>
              <button type="button" className={styles.addRow} onClick={() => void addRow()}>
                <SymbolIcon name="add" size={16} /> New row
              </button>
            </div>
          </div>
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
