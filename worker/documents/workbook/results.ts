// Results that a file does not hold, since nobody has opened it in a program that computes: so are those that we write ourselves.
import { Calculator } from '../../../shared/sheets/engine/calculator.ts'
import { readWorkbook } from './read.ts'

/** Around a formula without a result, as the usual writers have it. */
const SIGNS = ['</f></c>', '</f><v></v>', '</f><v/>', '</f><v />']

export const lacksResults = (parts: Readonly<Record<string, Uint8Array>>): boolean =>
  Object.entries(parts).some(([name, part]) => {
    if (!/^xl\/worksheets\/[^/]+\.xml$/i.test(name)) return false
    const markup = Buffer.from(part.buffer, part.byteOffset, part.byteLength)
    return SIGNS.some((sign) => markup.includes(sign))
  })

/** What the formulas of a tab give here; those that fail are left out. */
export function* resultsOf(bytes: Uint8Array, tabName: string): Generator<{ r: number; c: number; result: string }> {
  const { body } = readWorkbook(bytes, 'workbook.xlsx')
  const tab = body.sheets.findIndex(({ name }) => name === tabName)
  const calculator = new Calculator(body)
  for (const [r, row] of (body.sheets[tab]?.rows ?? []).entries())
    for (const [c, text] of row.entries()) {
      const result = text.startsWith('=') ? calculator.text(tab, r, c) : '#ERR'
      if (result !== '#ERR') yield { r, c, result }
    }
}
