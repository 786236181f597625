// Amounts for workbook files. Other programs add up only plain numbers, so "$45.20" goes there as 45.2 with a format that shows the same.
import { IS_AMOUNT } from '../grids.ts'
import { cellKey } from './address.ts'
import type { NumberFormat, Sheet } from './body.ts'
import { formatAt } from './formats.ts'
import { plainNumber, readWrittenAmount } from './numbers.ts'

function formatOf(text: string): NumberFormat {
  const decimals = /[.,](\d{1,2})\D*$/.exec(text)?.[1]?.length ?? 0
  if (text.includes('%')) return { kind: 'percent', decimals }
  const symbol = /\p{Sc}|[A-Z]{3}/u.exec(text)?.[0]
  if (symbol) return { kind: 'currency', decimals, symbol: symbol.length > 1 ? `${symbol} ` : symbol }
  return { kind: 'number', decimals, thousands: true }
}

export function withPlainAmounts(sheet: Sheet): Sheet {
  const isWritten = (text: string | undefined) => !!text && !text.startsWith('=') && readWrittenAmount(text) !== undefined
  const columns = sheet.columns.map((_, c) => sheet.rows.some((row) => isWritten(row[c]) && IS_AMOUNT.test(row[c] ?? '')))
  if (!columns.includes(true)) return sheet
  const formats = { ...sheet.formats }
  const rows = sheet.rows.map((row, r) =>
    row.map((text, c) => {
      const amount = columns[c] && isWritten(text) ? readWrittenAmount(text) : undefined
      if (amount === undefined) return text
      formats[cellKey(r, c)] = { numFmt: formatOf(text), ...formatAt(sheet, r, c) }
      return plainNumber(amount)
    }),
  )
  return { ...sheet, rows, formats }
}
