// What a right-click offers on a cell, on the number of a row and on the head of a column.
import type { MouseEvent } from 'react'
import { cellDisplayText } from '../../../../shared/cells/cellText.ts'
import { MENU, shortcutOf } from '../../../../shared/commands.ts'
import type { FieldType, Table, TableColumn, TableRow } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { type ContextMenuItem, joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import type { ChangeOptions, TableEdit } from '../../lib/stores/tables.ts'
import { buildTableColumnMenu } from '../kit/menus.ts'
import { isGroupable } from './filters/groups.ts'
import { cellOf } from './pointerCells.ts'
import type { Cell, Range } from './ranges.ts'
import type { TableViewConfig } from './types.ts'
import type { GridClipboard } from './useGridClipboard.ts'

export interface MenuPlace {
  clientX: number
  clientY: number
  columnLabel: string
  cellText: string
  rowId: string | null
  rows: readonly ContextMenuItem[]
}

interface GridMenuOptions {
  table: Table
  /** In the table's own order, also those that the view hides or shows elsewhere. */
  allRows: readonly TableRow[]
  rows: readonly TableRow[]
  range: Range | null
  config: TableViewConfig
  setViewConfig: (config: TableViewConfig) => void
  write: (edit: TableEdit, label: string, options?: ChangeOptions) => Promise<unknown>
  editable: boolean
  openMenu: (place: MenuPlace) => void
  select: (anchor: Cell, focus?: Cell) => void
  openCell: (cell: Cell) => void
  /** Above that row, or below all, with the keyboard in this column and in the group of its neighbour. */
  insertRow: (before: string | undefined, c: number, beside: TableRow) => void
  insertColumn: (type: FieldType, at: number) => void
  reorderColumn: (id: string, to: number) => void
  editColumn: (id: string) => void
  dropColumn: (column: TableColumn) => void
  clipboard: GridClipboard
  clear: () => void
}

const command = (id: 'cut' | 'copy' | 'paste', onClick: () => unknown): MenuAction => ({
  label: MENU[id].label,
  icon: MENU[id].icon,
  shortcut: shortcutOf(id, api.platform) || undefined,
  onClick,
})
const counted = (count: number) => (count === 1 ? 'row' : `${count} rows`)

export function gridMenus(options: GridMenuOptions) {
  const { table, allRows, rows, range, config, editable, write, openMenu, select, clipboard, clear } = options
  const { columns } = table.schema

  const cellRows = (chosen: readonly TableRow[], c: number, cell: Cell | null): ContextMenuItem[] => {
    const [first] = chosen
    const last = chosen.at(-1) ?? first
    if (!editable || !first || !last) return [command('copy', clipboard.copy)]
    const next = allRows[allRows.findIndex(({ id }) => id === last.id) + 1]
    return joinMenuGroups([
      // A press on a file in the cell opens the file, so the cell needs another way in.
      cell ? [{ label: 'Edit cell', icon: 'edit', shortcut: 'F2', onClick: () => options.openCell(cell) }] : [],
      [
        command('cut', clipboard.cut),
        command('copy', clipboard.copy),
        command('paste', clipboard.paste),
        { label: 'Clear', icon: 'backspace', onClick: clear },
      ],
      [
        { label: 'Insert row above', icon: 'add_row_above', onClick: () => options.insertRow(first.id, c, first) },
        { label: 'Insert row below', icon: 'add_row_below', onClick: () => options.insertRow(next?.id, c, last) },
        {
          label: `Duplicate ${counted(chosen.length)}`,
          icon: 'content_copy',
          onClick: () =>
            write({ create: chosen.map(({ cells }) => ({ ...cells })), createBefore: next?.id }, `Duplicate ${counted(chosen.length)}`),
        },
      ],
      [
        {
          label: `Delete ${counted(chosen.length)}`,
          icon: 'delete',
          danger: true,
          onClick: () => write({ remove: chosen.map(({ id }) => id) }, `Delete ${counted(chosen.length)}`, { toast: true }),
        },
      ],
    ])
  }

  return {
    onCell(event: MouseEvent, grid: Element | null) {
      const target = event.target as Element
      if (!grid?.contains(target)) return
      const isText = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
      if (isText && target.type !== 'checkbox' && target.selectionStart !== target.selectionEnd) return event.stopPropagation()
      const numbered = target.closest('[role=rowheader]')?.closest<HTMLElement>('[data-row-index]')
      const cell = numbered ? { r: Number(numbered.dataset.rowIndex), c: 0 } : cellOf(target, grid)
      const row = cell && rows[cell.r]
      if (!cell || !row) return
      event.preventDefault()
      event.stopPropagation()
      const isChosen = range && cell.r >= range.r0 && cell.r <= range.r1 && cell.c >= range.c0 && cell.c <= range.c1
      if (!isChosen) select(cell, numbered ? { r: cell.r, c: columns.length - 1 } : cell)
      const column = numbered ? undefined : columns[cell.c]
      openMenu({
        clientX: event.clientX,
        clientY: event.clientY,
        columnLabel: column?.label ?? '',
        cellText: column ? cellDisplayText(column, row.cells[column.id]) : '',
        rowId: row.id,
        rows: cellRows(
          isChosen ? rows.slice(range.r0, range.r1 + 1) : [row],
          cell.c,
          column && column.type !== 'checkbox' && column.type !== 'button' ? cell : null,
        ),
      })
    },
    onColumn(event: MouseEvent | { clientX: number; clientY: number }, column: TableColumn, index: number) {
      if ('preventDefault' in event) {
        event.preventDefault()
        event.stopPropagation()
      }
      if (!editable) return
      const groupedByThis = config.group?.columnId === column.id
      const items = buildTableColumnMenu(
        { index, columnCount: columns.length, groupable: isGroupable(column), groupedByThis },
        {
          insert: (side, type) => options.insertColumn(type, side === 'left' ? index : index + 1),
          move: (side) => options.reorderColumn(column.id, side === 'left' ? index - 1 : index + 1),
          edit: () => options.editColumn(column.id),
          groupByThis: () =>
            options.setViewConfig({
              ...config,
              group: groupedByThis ? undefined : { columnId: column.id, collapsed: [], direction: config.group?.direction ?? 'asc' },
            }),
          remove: () => options.dropColumn(column),
        },
      )
      openMenu({ clientX: event.clientX, clientY: event.clientY, columnLabel: column.label, cellText: '', rowId: null, rows: items })
    },
  }
}
