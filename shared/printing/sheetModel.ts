// A tab of a spreadsheet as the printer needs it. All lengths are pixels.
import type { Merge } from '../sheets/body.ts'

export interface PrintCell {
  text: string
  svg?: string
  /** From 0 to 1. */
  bar?: { pct: number; color: string }
  icon?: { char: string; color: string }
  bold?: true
  italic?: true
  underline?: true
  color?: string
  bg?: string
  fontFamily?: string
  align: 'left' | 'center' | 'right'
  /** How far a text runs on over the empty cells beside it. */
  room?: number
  /** How high the cell is, where a text has room to go on below. */
  wraps?: number
}
/** Lies over the grid, counted from its corner without the repeated rows. */
export interface PrintOverlay {
  x: number
  y: number
  w: number
  h: number
  label: string
  html?: string
}
/** Stands on a page after the grid. */
export interface PrintBlock {
  label: string
  html?: string
  w: number
  h: number
}
export interface SheetPrintModel {
  sheetName: string
  /** `isFree`: there only for words that run on from the columns before. */
  cols: { c: number; w: number; isFree?: true }[]
  rows: { r: number; h: number }[]
  /** At the top of every page. */
  repeatRows?: { r: number; h: number }[]
  cells: Record<string, PrintCell>
  merges?: Merge[]
  overlays?: PrintOverlay[]
  blocks?: PrintBlock[]
  showGridlines: boolean
}
