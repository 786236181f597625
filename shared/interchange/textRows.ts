// Cells as plain text: one row a line, tabs between the cells, as every spreadsheet reads and writes them.
import { parseDelimitedText } from '../delimitedText.ts'

export function writeTextRows(rows: readonly (readonly string[])[]): string {
  const cell = (text: string) => (/["\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)
  // One look at a row instead of one at each cell: most rows hold nothing that needs quotes.
  return rows.map((row) => (/["\t\r\n]/.test(row.join('')) ? row.map(cell) : row).join('\t')).join('\n')
}

export const splitTextRows = (text: string): string[][] => parseDelimitedText(text.replace(/\r?\n$/, ''), '\t')

/** Indented prose and code hold tabs too: only lines that all have the same number of cells are a grid. */
export function looksTabular(text: string): boolean {
  const lines = text.replace(/\r\n?/g, '\n').replace(/\n+$/, '').split('\n')
  if (!lines[0]?.includes('\t')) return false
  // A quoted cell may hold line breaks, so its lines alone say nothing.
  if (text.includes('"')) return splitTextRows(text).every((row) => row.length > 1)
  if (lines.some((line) => /^\t/.test(line)) && lines.every((line) => /^\t*[^\t]*$/.test(line))) return false
  const count = lines[0].split('\t').length
  return lines.every((line) => line.split('\t').length === count)
}

const NUMERIC = /^[-+]?[£$€]?\s?\d[\d,.\s]*%?$/

/** Names stand above values: every cell of the first row is a different word, and something below is not. */
export function guessHeaderRow(rows: readonly (readonly string[])[]): boolean {
  const [first, ...rest] = rows
  if (!first || !rest.length) return false
  const names = first.map((cell) => cell.trim())
  if (names.some((name) => !name || name.length > 60 || NUMERIC.test(name)) || new Set(names).size < names.length) return false
  const isUnlike = names.some((_, column) => rest.some((row) => NUMERIC.test((row[column] ?? '').trim())))
  return isUnlike || rest.length > 1
}
