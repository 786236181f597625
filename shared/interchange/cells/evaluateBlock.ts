// The values of a copied block that is computed alone: what its formulas read beyond it is not there.
import { createSheet } from '../../sheets/body.ts'
import { computeSpills, evaluateCellDisplay } from '../../sheets/evaluate.ts'
import { remapFormulaRefs } from '../../sheets/language/rewrite.ts'
import type { CellsBody } from './block.ts'

export interface BlockValues {
  values: string[][]
  formulas: number
  /** Formulas that read cells outside the block. */
  outside: number
}

const isFormula = (text: string) => text.trimStart().startsWith('=')
const NO_PLACE = '#REF!'

export function evaluatePastedBlock({ rows, origin = { r: 0, c: 0 } }: CellsBody): BlockValues {
  const width = rows.reduce((longest, row) => Math.max(longest, row.length), 0)
  const within = (from: number, length: number) => (index: number) => (index >= from && index < from + length ? index - from : undefined)
  const mapRows = within(origin.r, rows.length)
  const mapColumns = within(origin.c, width)
  let formulas = 0
  const lost = new Set<string>()
  const moved = rows.map((row, r) =>
    Array.from({ length: width }, (_, c) => {
      const text = row[c] ?? ''
      if (!isFormula(text)) return text
      formulas++
      const own = remapFormulaRefs(text, mapRows, mapColumns)
      // Another tab is as far away as any other cell that was not copied.
      if (own.split(NO_PLACE).length === text.split(NO_PLACE).length && !/[\w'\]]!/.test(own.replaceAll(NO_PLACE, ''))) return own
      lost.add(`${r},${c}`)
      return `=${NO_PLACE}`
    }),
  )
  if (!formulas) return { values: moved, formulas, outside: 0 }
  const sheet = { ...createSheet('Copied', width, rows.length), rows: moved }
  const sheets = [sheet]
  const spills = computeSpills(sheet, sheets)
  const values = moved.map((row, r) =>
    row.map((text, c) => {
      if (lost.has(`${r},${c}`)) return NO_PLACE
      return isFormula(text) || spills.has(`${r},${c}`) ? evaluateCellDisplay(sheet, r, c, sheets, spills) : text
    }),
  )
  return { values, formulas, outside: lost.size }
}
