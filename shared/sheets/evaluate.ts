// The results of a sheet for whoever shows or copies it. Calls with the same workbook share one calculator; an editor
// that changes its workbook keeps a `Calculator` of its own and hands it each new body.
import { cellKey } from './address.ts'
import type { NamedRanges, Sheet } from './body.ts'
import { Calculator } from './engine/calculator.ts'

interface Known {
  names: NamedRanges | undefined
  calculator: Calculator
}
const calculators = new WeakMap<readonly Sheet[], Known>()

/** The calculator of a workbook's tabs, made when first asked for. */
export function calculatorFor(sheets: Sheet[], names?: NamedRanges): Calculator {
  const known = calculators.get(sheets)
  if (known && known.names === names) return known.calculator
  const calculator = new Calculator(names ? { sheets, names } : { sheets })
  calculators.set(sheets, { names, calculator })
  return calculator
}

// A sheet that is not among the workbook's tabs is computed alone.
const alone = new WeakMap<Sheet, Sheet[]>()
function placeOf(sheet: Sheet, workbook: Sheet[]): [Sheet[], number] {
  const index = workbook.findIndex((tab) => tab === sheet || tab.id === sheet.id)
  if (index >= 0 && workbook[index]?.rows === sheet.rows) return [workbook, index]
  const only = alone.get(sheet) ?? [sheet]
  alone.set(sheet, only)
  return [only, 0]
}

/** What a cell shows before its number format. */
export function evaluateCellDisplay(
  sheet: Sheet,
  r: number,
  c: number,
  workbook: Sheet[],
  spills?: ReadonlyMap<string, string>,
  names?: NamedRanges,
): string {
  const spilled = spills?.get(cellKey(r, c))
  if (spilled !== undefined) return spilled
  const [sheets, index] = placeOf(sheet, workbook)
  return calculatorFor(sheets, names).text(index, r, c)
}

/** What the results of array formulas cover, by cell key, anchors included. */
export function computeSpills(sheet: Sheet, workbook: Sheet[], names?: NamedRanges): Map<string, string> {
  const [sheets, index] = placeOf(sheet, workbook)
  return calculatorFor(sheets, names).spills(index)
}
