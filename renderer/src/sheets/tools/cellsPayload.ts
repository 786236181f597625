// A block of cells with its formats, merges and validations, as it travels from one sheet to another.

import type { CellsBody, CellsPayload } from '../../../../shared/interchange/cells/block.ts'
import { cellsOfSheet } from '../../../../shared/interchange/cells/fromSheet.ts'
import {
  cellKey,
  columnLetters,
  formatCellRef,
  formatRange,
  MAX_COLUMNS,
  MAX_ROWS,
  parseRange,
  type Rect,
} from '../../../../shared/sheets/address.ts'
import type { CellFormat, Merge, Sheet, ValidationRule } from '../../../../shared/sheets/body.ts'
import { shiftFormulaRefs } from '../../../../shared/sheets/language/rewrite.ts'
import { sanitizeCellFormat, sanitizeValidationRule } from '../../../../shared/sheets/sanitise.ts'
import type { Cell, Selection } from '../grid/types.ts'
import { growRangeToMerges, inOwnCurrency, longestRow, writeBlockAt } from './cells.ts'

const meet = (one: Rect, { r0, c0, r1, c1 }: Selection): Rect | null => {
  const met = { r1: Math.max(one.r1, r0), c1: Math.max(one.c1, c0), r2: Math.min(one.r2, r1), c2: Math.min(one.c2, c1) }
  return met.r1 > met.r2 || met.c1 > met.c2 ? null : met
}
const moved = ({ r1, c1, r2, c2 }: Rect, r: number, c: number): Rect => ({ r1: r1 + r, c1: c1 + c, r2: r2 + r, c2: c2 + c })
const inside = (merge: Merge, { r0, c0, r1, c1 }: Selection) => merge.r1 >= r0 && merge.r2 <= r1 && merge.c1 >= c0 && merge.c2 <= c1

/** The cells of a selection, grown to whole merges; null when there is nothing in them. */
export function buildCellsSnippetBody(sheet: Sheet, selection: Selection): CellsBody | null {
  const { r0, c0, r1, c1 } = growRangeToMerges(sheet, selection)
  return cellsOfSheet(sheet, { r1: r0, c1: c0, r2: r1, c2: c1 })
}

/** What is left of a rectangle around an area. */
function around(rect: Rect, hole: Rect): Rect[] {
  const pieces = [
    { ...rect, r2: Math.min(rect.r2, hole.r1 - 1) },
    { ...rect, r1: Math.max(rect.r1, hole.r2 + 1) },
    { r1: Math.max(rect.r1, hole.r1), r2: Math.min(rect.r2, hole.r2), c1: rect.c1, c2: Math.min(rect.c2, hole.c1 - 1) },
    { r1: Math.max(rect.r1, hole.r1), r2: Math.min(rect.r2, hole.r2), c1: Math.max(rect.c1, hole.c2 + 1), c2: rect.c2 },
  ]
  return pieces.filter((piece) => piece.r1 <= piece.r2 && piece.c1 <= piece.c2)
}

const placeOf = (key: string): Cell => {
  const comma = key.indexOf(',')
  return { r: Number(key.slice(0, comma)), c: Number(key.slice(comma + 1)) }
}

/** Those around the block stay, those of the block move there. Many cells look alike and share one record. */
function joinFormats(
  around: Sheet['formats'],
  block: CellsBody['formats'],
  { at, range: { r0, c0, r1, c1 } }: { at: Cell; range: Selection },
): Record<string, CellFormat> {
  const formats: Record<string, CellFormat> = {}
  for (const [key, format] of Object.entries(around ?? {})) {
    const { r, c } = placeOf(key)
    if (r < r0 || r > r1 || c < c0 || c > c1) formats[key] = format
  }
  const known = new Map<string, CellFormat | null>()
  for (const [key, format] of Object.entries(block ?? {})) {
    const { r, c } = placeOf(key)
    if (!(r >= 0 && r <= r1 - r0 && c >= 0 && c <= c1 - c0)) continue
    const look = JSON.stringify(format)
    let clean = known.get(look)
    if (clean === undefined) {
      clean = sanitizeCellFormat(format)
      known.set(look, clean)
    }
    if (clean) formats[cellKey(at.r + r, at.c + c)] = clean
  }
  return formats
}

/** Lays the block into a tab with all that it brings, or says why it cannot. */
export function insertCellsPayload(
  sheet: Sheet,
  { body }: CellsPayload,
  at: Cell,
): { sheet: Sheet; range: Selection } | { declined: string } {
  const [height, width] = [body.rows.length, longestRow(body.rows)]
  const range = { r0: at.r, c0: at.c, r1: at.r + height - 1, c1: at.c + width - 1 }
  const size = `${height} × ${width}`
  const start = formatCellRef(at.r, at.c)
  if (range.r1 >= MAX_ROWS)
    return { declined: `The ${size} block would run past the sheet's last row (${MAX_ROWS.toLocaleString('en-GB')}) from ${start}.` }
  if (range.c1 >= MAX_COLUMNS)
    return { declined: `The ${size} block would run past the sheet's last column (${columnLetters(MAX_COLUMNS - 1)}) from ${start}.` }
  const area: Rect = { r1: range.r0, c1: range.c0, r2: range.r1, c2: range.c1 }
  const cut = sheet.merges?.find((merge) => meet(merge, range) && !inside(merge, range))
  if (cut) {
    const words = `The block at ${formatRange(area)} would cut through the merged cells ${formatRange(cut)}.`
    return { declined: `${words} Unmerge them or choose another cell.` }
  }
  const { origin } = body
  const [down, right] = origin ? [at.r - origin.r, at.c - origin.c] : [0, 0]
  const block: string[][] = []
  for (const [i, row] of body.rows.entries()) {
    const written = Array.from({ length: width }, (_, j) => row[j] ?? '')
    for (const [j, text] of written.entries()) {
      if (!text.trimStart().startsWith('=') || (!down && !right)) continue
      const shifted = shiftFormulaRefs(text, down, right)
      if (shifted.split('#REF!').length > text.split('#REF!').length) {
        const cell = formatCellRef(at.r + i, at.c + j)
        const words = `Placed at ${start}, the formula landing in ${cell} would point above row 1 or left of column A.`
        return { declined: `${words} Insert the block lower down or further right.` }
      }
      written[j] = shifted
    }
    block.push(written)
  }
  const keptMerges = (sheet.merges ?? []).filter((merge) => !meet(merge, range))
  const next = { ...writeBlockAt({ ...sheet, merges: keptMerges }, at.r, at.c, block) }
  if (sheet.formats || body.formats) next.formats = joinFormats(sheet.formats, body.formats, { at, range })
  const merges: Merge[] = []
  for (const merge of body.merges ?? []) {
    const own = moved(merge, at.r, at.c)
    const isSound = own.r2 >= own.r1 && own.c2 >= own.c1 && (own.r2 > own.r1 || own.c2 > own.c1) && inside(own, range)
    const overlaps = merges.some((one) => one.r1 <= own.r2 && one.r2 >= own.r1 && one.c1 <= own.c2 && one.c2 >= own.c1)
    if (isSound && !overlaps) merges.push(own)
  }
  if (sheet.merges || merges.length) next.merges = [...keptMerges, ...merges]
  else delete next.merges
  const rules = (body.validations ?? []).flatMap(({ rule, strict, ...rect }): ValidationRule[] => {
    const clean = sanitizeValidationRule(rule)
    const place = moved(rect, at.r, at.c)
    if (!clean || !inside(place, range)) return []
    const id = `dv-${crypto.randomUUID().slice(0, 8)}`
    return [{ id, range: formatRange(place), rule: clean, ...(strict === true && { strict: true }) }]
  })
  const keptRules = (sheet.validations ?? []).flatMap((validation): ValidationRule[] => {
    const rect = parseRange(validation.range)
    if (!rect || !meet(rect, range)) return [validation]
    return around(rect, area).map((piece, index) => ({
      ...validation,
      range: formatRange(piece),
      id: index ? `${validation.id}-${crypto.randomUUID().slice(0, 4)}` : validation.id,
    }))
  })
  if (sheet.validations || rules.length) next.validations = [...keptRules, ...rules]
  return { sheet: inOwnCurrency(next, range), range }
}
