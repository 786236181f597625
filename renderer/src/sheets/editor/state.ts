// What the editor of a workbook knows at a moment.
import type { SheetBody } from '../../../../shared/sheets/body.ts'
import type { Line, LineMove } from '../../../../shared/sheets/structure.ts'
import type { CellSearch } from '../grid/painter.ts'
import type { Cell, Selection } from '../grid/types.ts'

/** The part of a formula that was put there by pointing at cells, and the cells it names. */
export interface PointReference {
  from: number
  to: number
  anchor: Cell
  cell: Cell
}
export interface Edit extends Cell {
  /** Begun by typing: arrows then end it, instead of moving through its text. */
  typed: boolean
  /** What stood in the cell when it began. */
  before: string
  /** The tab of the cell, while the formula points at another one. */
  home?: number
}
export interface HeaderDrag {
  kind: Line
  band: readonly [number, number]
  moved: boolean
  over: number
}
export interface OpenDialog {
  id: string
  props?: Readonly<Record<string, unknown>>
}

export interface SheetState {
  body: SheetBody
  /** Rises whenever cells show something else. */
  results: number
  /** The fixed corner of the selection. */
  anchor: Cell
  /** The moving corner. */
  active: Cell
  edit: Edit | null
  editText: string
  point: PointReference | null
  /** A new object scrolls to it; without a row or column the sheet keeps its place in that direction. */
  reveal: Partial<Cell> | null
  fillPreview: Selection | null
  headerDrag: HeaderDrag | null
  pendingMove: (LineMove & { kind: Line; of: SheetBody }) | null
  resize: { kind: Line; index: number; size: number } | null
  notice: string | null
  /** The panel for finding; a new object asks for it again. */
  find: { replace: boolean } | null
  /** What it looks for, marked in the cells. */
  search: CellSearch | null
  dialog: OpenDialog | null
  /** The floating panels, in the order in which they were opened. */
  panels: readonly string[]
  canUndo: boolean
  canRedo: boolean
}

export interface Step {
  body: SheetBody
  anchor: Cell
  active: Cell
}

export const firstState = (body: SheetBody): SheetState => ({
  body,
  results: 0,
  anchor: { r: 0, c: 0 },
  active: { r: 0, c: 0 },
  edit: null,
  editText: '',
  point: null,
  reveal: null,
  fillPreview: null,
  headerDrag: null,
  pendingMove: null,
  resize: null,
  notice: null,
  find: null,
  search: null,
  dialog: null,
  panels: [],
  canUndo: false,
  canRedo: false,
})
