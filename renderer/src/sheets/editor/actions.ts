// Everything that a user can do with a sheet, by name. Menus, strips, rail and keys reach it through the commands.

import { counted } from '../../../../shared/counted.ts'
import { formatRange } from '../../../../shared/sheets/address.ts'
import type { CellFormat, NumberFormat } from '../../../../shared/sheets/body.ts'
import { currencyOf, currencyOfRegion } from '../../../../shared/sheets/currencies.ts'
import { changeFormats, formatAt } from '../../../../shared/sheets/formats.ts'
import { deleteLines, type Line } from '../../../../shared/sheets/structure.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import type { Cell, Selection } from '../grid/types.ts'
import { mergeOf, setCell, toggleMerge } from '../tools/cells.ts'
import { dataRegion } from '../tools/region.ts'
import { sortSheet, withoutTotals } from '../tools/sort.ts'
import { clearCells, pasteFromClipboard } from './clipboard.ts'
import { commitEdit } from './editing.ts'
import { insertLine, selectedBand, wholeLines } from './heads.ts'
import { makeRoomForFigures } from './roomForFigures.ts'
import type { SheetSession } from './session.ts'
import { addTab } from './tabs.ts'

export interface SheetActions {
  readonly activeFormat: CellFormat | undefined
  readonly isMerged: boolean
  readonly canUndo: boolean
  readonly canRedo: boolean
  readonly filterActive: boolean
  undo(): void
  redo(): void
  cut(): void
  copy(): void
  paste(): Promise<void>
  deleteSelection(): void
  selectAll(): void
  find(): void
  findAndReplace(): void
  /** Laid over the formats of the selected cells; undefined takes a field away. */
  format(part: { [Field in keyof CellFormat]: CellFormat[Field] | undefined }): void
  numberFormat(format: NumberFormat): void
  mergeCells(): void
  conditionalFormat(): void
  insertRowAbove(): void
  insertRowBelow(): void
  insertColLeft(): void
  insertColRight(): void
  deleteRow(): void
  deleteCol(): void
  insertPivot(): void
  insertSparkline(): void
  insertLookup(): void
  addSheet(): void
  namedRanges(): void
  sort(direction: 'asc' | 'desc'): void
  toggleFilter(): void
  dataValidation(): void
  query(): void
  macros(): void
  pageSetup(): void
}

export const activeFormatOf = (session: SheetSession): CellFormat | undefined => {
  const { r0, c0 } = session.selection
  const { active } = session.state
  const merged = mergeOf(session.sheet, session.selection)
  return merged ? formatAt(session.sheet, r0, c0) : formatAt(session.sheet, active.r, active.c)
}

/** The sign that the selected amounts have already, else the first on the sheet: nobody's euros become dollars. */
function currencyIn({ sheet, selection }: SheetSession): string | undefined {
  const whole = { r0: 0, c0: 0, r1: sheet.rows.length - 1, c1: sheet.columns.length - 1 }
  for (const { r0, c0, r1, c1 } of [selection, whole]) {
    for (let r = r0; r <= Math.min(r1, sheet.rows.length - 1); r++) {
      for (let c = c0; c <= c1; c++) {
        const format = formatAt(sheet, r, c)?.numFmt
        const sign = format?.kind === 'currency' ? format.symbol : currencyOf(sheet.rows[r]?.[c] ?? '')
        if (sign) return sign
      }
    }
  }
  return undefined
}

/** Null when nothing is left of it. */
function layOver(before: CellFormat | undefined, part: object): CellFormat | null {
  const fields = Object.entries({ ...before, ...part }).filter(([, value]) => value !== undefined && value !== false)
  const format: CellFormat = Object.fromEntries(fields)
  if (format.numFmt?.kind === 'general') delete format.numFmt
  return Object.keys(format).length ? format : null
}

export function createSheetActions(session: SheetSession): SheetActions {
  const rangeOf = ({ r0, c0, r1, c1 }: Selection) => formatRange({ r1: r0, c1: c0, r2: r1, c2: c1 })
  const range = () => rangeOf(session.selection)
  const command = (name: 'copy' | 'cut') => {
    commitEdit(session)
    session.focus()
    // Through the page's own event, which may write every form without asking.
    document.execCommand(name)
  }
  const format = (part: Parameters<SheetActions['format']>[0], run?: string) => {
    commitEdit(session)
    // Cells with the same format before have the same one after: many cells cost one.
    const made = new Map<CellFormat | undefined, CellFormat | null>()
    const changed = (before: CellFormat | undefined): CellFormat | null => {
      const known = made.get(before)
      if (known !== undefined) return known
      const next = layOver(before, part)
      made.set(before, next)
      return next
    }
    const { selection, filteredRows } = session
    session.change((sheet) => changeFormats(sheet, selection, changed, filteredRows), run === undefined ? {} : { run })
  }
  /** What is selected afterwards: a whole line when whole lines were, else the cell. */
  const selectAt = (kind: Line, at: number) => {
    if (selectedBand(session, kind)) return wholeLines(session, kind, at)
    const { active } = session.state
    const to: Cell = kind === 'row' ? { r: at, c: active.c } : { r: active.r, c: at }
    return { anchor: to, active: to, reveal: to }
  }
  const insert = (kind: Line, after: boolean) => () => {
    commitEdit(session)
    const { r0, c0, r1, c1 } = session.selection
    const [first, last] = kind === 'row' ? [r0, r1] : [c0, c1]
    const at = after ? last + 1 : first
    insertLine(session, kind, at, selectAt(kind, at))
  }
  const remove = (kind: Line) => () => {
    commitEdit(session)
    const { r0, c0, r1, c1 } = session.selection
    const [first, last] = kind === 'row' ? [r0, r1] : [c0, c1]
    const { body } = session.state
    const next = deleteLines(body, session.tab, kind, first, last, kind === 'row' ? session.filteredRows : undefined)
    if (next === body) session.tell(`A sheet keeps at least one ${kind === 'row' ? 'row' : 'column'}.`)
    else session.changeBody(next, selectAt(kind, first))
  }
  const dialog = (id: string) => () => {
    commitEdit(session)
    session.openDialog(id, { range: range() })
  }

  return {
    get activeFormat() {
      return activeFormatOf(session)
    },
    get isMerged() {
      return mergeOf(session.sheet, session.selection) !== undefined
    },
    get canUndo() {
      return session.state.canUndo
    },
    get canRedo() {
      return session.state.canRedo
    },
    get filterActive() {
      return session.sheet.filters !== undefined
    },
    // What is being typed is a step like any other.
    undo() {
      commitEdit(session)
      session.undo()
    },
    redo() {
      commitEdit(session)
      session.redo()
    },
    cut: () => command('cut'),
    copy: () => command('copy'),
    async paste() {
      commitEdit(session)
      await pasteFromClipboard(session)
      session.focus()
    },
    deleteSelection: () => void clearCells(session),
    selectAll() {
      const { rows, columns } = session.sheet
      session.select({ r: rows.length - 1, c: columns.length - 1 }, { r: 0, c: 0 }, false)
    },
    find: () => session.openFind(false),
    findAndReplace: () => session.openFind(true),
    format: (part) => format(part),
    numberFormat(numFmt) {
      commitEdit(session)
      const symbol = numFmt.kind === 'currency' && (currencyIn(session) ?? currencyOfRegion())
      const run = 'number format'
      format({ numFmt: symbol ? { ...numFmt, symbol } : numFmt }, run)
      makeRoomForFigures(session, session.selection, run)
    },
    mergeCells() {
      commitEdit(session)
      const { selection } = session
      const { r0, c0, r1, c1 } = selection
      const filled = () => session.sheet.rows.slice(r0, r1 + 1).flatMap((row) => row.slice(c0, c1 + 1).filter(Boolean)).length
      const before = filled()
      session.change((sheet) => toggleMerge(sheet, selection), { anchor: { r: r1, c: c1 }, active: { r: r0, c: c0 } })
      const emptied = before - filled()
      if (!emptied) return
      const text = `Only the first cell keeps its content: ${counted(emptied, 'cell')} emptied. Undo brings ${emptied === 1 ? 'it' : 'them'} back.`
      showNotice({ text, icon: 'info' }, 10_000)
    },
    conditionalFormat: dialog('conditionalFormat'),
    insertRowAbove: insert('row', false),
    insertRowBelow: insert('row', true),
    insertColLeft: insert('col', false),
    insertColRight: insert('col', true),
    deleteRow: remove('row'),
    deleteCol: remove('col'),
    insertPivot() {
      commitEdit(session)
      const { sheet, selection, cellText } = session
      session.openDialog('pivot', { range: rangeOf(withoutTotals(sheet, dataRegion(sheet, selection, cellText), cellText)) })
    },
    insertSparkline() {
      commitEdit(session)
      const { r0, c1 } = session.selection
      const source = range()
      const row = session.sheet.rows[r0] ?? []
      const to = { r: r0, c: c1 + 1 }
      // The next one that is free: what people wrote there is theirs.
      while (row[to.c]) to.c += 1
      session.change((sheet) => setCell(sheet, to.r, to.c, `=SPARKLINE(${source})`), { anchor: to, active: to, reveal: to })
    },
    insertLookup: dialog('lookup'),
    addSheet: () => addTab(session),
    namedRanges: dialog('namedRanges'),
    sort(direction) {
      commitEdit(session)
      const answer = sortSheet(session.sheet, { column: session.state.active.c, direction, selection: session.selection }, session.cellText)
      if ('refused' in answer) session.tell(answer.refused)
      else session.change(() => answer.sheet)
    },
    toggleFilter() {
      session.change((sheet) => {
        if (!sheet.filters) return { ...sheet, filters: {} }
        // Rows would stay hidden without a funnel to bring them back.
        const { filters: _, ...rest } = sheet
        return rest
      })
    },
    dataValidation: dialog('dataValidation'),
    query: dialog('query'),
    macros: dialog('macros'),
    pageSetup: dialog('pageSetup'),
  }
}
