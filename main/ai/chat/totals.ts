// What anybody works out from the figures of a table. An answer that gives a total has invented nothing.
import { readAmount } from '../../../shared/sheets/numbers.ts'

const COLUMNS = /[|\t]/

/** Of each column with several figures the total and the average, as text. */
export function totalsOf(table: string): string {
  const columns = new Map<number, number[]>()
  for (const line of table.split('\n')) {
    for (const [at, cell] of line.split(COLUMNS).entries()) {
      const amount = readAmount(cell.trim())
      if (amount === undefined) continue
      const known = columns.get(at)
      if (known) known.push(amount)
      else columns.set(at, [amount])
    }
  }
  return [...columns.values()]
    .filter(({ length }) => length > 1)
    .flatMap((amounts) => {
      const total = amounts.reduce((sum, amount) => sum + amount, 0)
      return [total, total / amounts.length]
    })
    .map((figure) => String(Number(figure.toFixed(2))))
    .join('\n')
}
