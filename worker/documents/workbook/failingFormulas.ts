// Formulas whose functions are known here, but not in this use: the result that the file holds is worth more than an error.
import type { NamedRanges, Sheet } from '../../../shared/sheets/body.ts'
import { Calculator } from '../../../shared/sheets/engine/calculator.ts'
import { newScan, readShape } from '../../../shared/sheets/engine/scan.ts'

export interface Place {
  tab: number
  r: number
  c: number
}
const isFormula = (text: string) => text.charCodeAt(0) === 61

interface Sample {
  place: Place
  text: string
}
/** The sheets with these formulas in their places. */
function withFormulas(sheets: readonly Sheet[], samples: Iterable<Sample>): Sheet[] {
  const changed = sheets.map((sheet) => ({ ...sheet, rows: [...sheet.rows] }))
  for (const { place, text } of samples) {
    const rows = changed[place.tab]?.rows ?? []
    rows[place.r] = (rows[place.r] ?? []).with(place.c, text)
  }
  return changed
}

/** Puts results into the rows in place of such formulas, and tells how many. `resultOf` is undefined where the file has none. */
export function keepFailing(sheets: readonly Sheet[], names: NamedRanges, resultOf: (place: Place) => string | undefined): number {
  const scan = newScan()
  // Formulas filled down a column differ only in their cells: one of them speaks for all.
  const samples = new Map<string, Sample>()
  const results = sheets.map((sheet, tab) => {
    const rows = sheet.rows.map((row, r) => {
      if (!row.some(isFormula)) return row
      return row.map((text, c) => {
        if (!isFormula(text)) return text
        const place = { tab, r, c }
        const result = resultOf(place)
        const shape = result !== undefined && text.includes('(') ? readShape(text, 1, scan) : ''
        if (shape && !samples.has(shape)) samples.set(shape, { place, text })
        return result ?? ''
      })
    })
    return { ...sheet, rows }
  })
  if (!samples.size) return 0
  const calculator = new Calculator({ sheets: withFormulas(results, samples.values()), names })
  const fails = ({ place: { tab, r, c } }: Sample) => calculator.text(tab, r, c) === '#ERR'
  const suspects = [...samples].filter(([, sample]) => fails(sample))
  // Each alone among results: one that only reads another's error is sound.
  const failing = new Set(
    suspects.flatMap(([shape, sample]) => {
      calculator.update({ sheets: withFormulas(results, [sample]), names })
      return fails(sample) ? [shape] : []
    }),
  )
  if (!failing.size) return 0
  let count = 0
  for (const [tab, { rows }] of sheets.entries())
    for (const [r, row] of rows.entries())
      for (const [c, text] of row.entries()) {
        const result = isFormula(text) && failing.has(readShape(text, 1, scan)) ? resultOf({ tab, r, c }) : undefined
        if (result === undefined) continue
        row[c] = result
        count += 1
      }
  return count
}
