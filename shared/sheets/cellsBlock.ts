// Cells that are taken out of a workbook file, and why some cannot be.
import type { CellFormat, Merge } from './body.ts'

export interface CellsBlock {
  kind: 'sheet'
  rows: string[][]
  /** Where they lay in their tab. */
  origin: { r: number; c: number }
  formats?: Record<string, CellFormat>
  merges?: Merge[]
  colWidths?: Record<number, number>
}
export type CellsRefusal = 'missing' | 'protected' | 'unreadable' | 'empty' | 'bytes' | 'too-large'
/** `notes`: what of the workbook stayed behind, in sentences. */
export type FirstSheet =
  { ok: true; body: CellsBlock; sheetName: string; notes: string[] } | { ok: false; code: CellsRefusal; reason: string }

export const MOST_DROPPED_BYTES = 10 * 1024 * 1024

const REASONS = {
  missing: 'This file is no longer in Files.',
  protected: 'This workbook is password-protected, so it cannot be read. Remove the password in Excel and drop it again.',
  unreadable: 'This file could not be read as an Excel workbook. It may be damaged.',
  empty: 'The first sheet of this workbook is empty, so there is nothing to insert.',
  bytes: "This file's contents are not on this device yet.",
} as const
export const refuseCells = (code: keyof typeof REASONS): FirstSheet => ({ ok: false, code, reason: REASONS[code] })

function megabytes(bytes: number): string {
  const size = bytes / 1024 / 1024
  return `${size >= 10 ? Math.round(size) : Math.round(size * 10) / 10} MB`
}
export const refuseLargeFile = (bytes: number): FirstSheet => ({
  ok: false,
  code: 'too-large',
  reason: `This workbook is ${megabytes(bytes)}. Workbooks up to ${megabytes(MOST_DROPPED_BYTES)} can be dropped in as a table.`,
})
export const refuseManyCells = (count: number, most: number): FirstSheet => ({
  ok: false,
  code: 'too-large',
  reason: `The first sheet has ${count.toLocaleString('en-GB')} cells. Up to ${most.toLocaleString('en-GB')} can be dropped in as a table.`,
})
