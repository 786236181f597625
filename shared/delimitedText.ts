// Reads text whose fields are parted by commas, semicolons or tabs, as spreadsheet programs write it.

/** Rows of cell texts, all as long as the longest. */
export function parseDelimitedText(text: string, delimiter = ','): string[][] {
  const rows = parseDelimitedRows(text, delimiter)
  const width = rows.reduce((longest, cells) => Math.max(longest, cells.length), 0)
  for (const cells of rows) while (cells.length < width) cells.push('')
  return rows
}

/**
 * Each row as long as it is written. A quote opens quoting only at the start of a cell, and only when another one ends it: a single
 * one too many would take the rest of the file into one cell. Whoever takes no more than `most` cells gets a few more than that.
 */
export function parseDelimitedRows(text: string, delimiter = ',', most = Number.POSITIVE_INFINITY): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let widest = 0
  let at = text.startsWith('\ufeff') ? 1 : 0
  const breaks = delimiter === '\t' ? /[\t\r\n]/g : new RegExp(`[${delimiter.replace(/[\\\]^-]/g, '\\$&')}\\r\\n]`, 'g')
  const endRow = () => {
    rows.push(row)
    widest = Math.max(widest, row.length)
    row = []
  }
  while (at < text.length && row.length <= most && rows.length * widest <= most) {
    let cell = ''
    if (text[at] === '"') {
      const start = at++
      for (;;) {
        const quote = text.indexOf('"', at)
        if (quote < 0) {
          cell = ''
          at = start
          break
        }
        cell += text.slice(at, quote)
        at = quote + 1
        if (text[at] !== '"') break
        cell += '"'
        at++
      }
    }
    breaks.lastIndex = at
    const end = breaks.exec(text)?.index ?? text.length
    row.push(cell + text.slice(at, end))
    at = end
    if (text[at] === delimiter) {
      at++
      // A delimiter at the very end is followed by one more, empty cell.
      if (at >= text.length) row.push('')
    } else if (at < text.length) {
      at += text[at] === '\r' && text[at + 1] === '\n' ? 2 : 1
      endRow()
    }
  }
  if (row.length) endRow()
  return rows
}

const DELIMITERS = [',', ';', '\t', '|']
const LOOKED_THROUGH = { characters: 65_536, rows: 100 }
const NAMED_DELIMITER = /^\ufeff?sep=(.)\r?\n/i

/** How often each sign stands outside quotes, by row that has any; `lines`: how many hold anything. */
function countSigns(text: string, takesQuotes = true): { rows: Map<string, number>[]; lines: number } {
  let lines = 0
  let isBlank = true
  const rows: Map<string, number>[] = []
  let row = new Map<string, number>()
  let isQuoted = false
  const end = Math.min(text.length, LOOKED_THROUGH.characters)
  for (let at = 0; at < end && rows.length < LOOKED_THROUGH.rows; at++) {
    const sign = text[at] ?? ''
    if (sign.trim()) isBlank = false
    if (sign === '"') isQuoted = takesQuotes && !isQuoted
    else if (isQuoted) continue
    else if (sign === '\n') {
      if (row.size) rows.push(row)
      row = new Map()
      if (!isBlank) lines++
      isBlank = true
    } else if (DELIMITERS.includes(sign)) row.set(sign, (row.get(sign) ?? 0) + 1)
  }
  if (row.size) rows.push(row)
  // A quote that nothing ends would hide every row.
  return isQuoted && rows.length < 2 ? countSigns(text, false) : { rows, lines: lines + (isBlank ? 0 : 1) }
}

/** What parts the fields: the sign that cuts most rows into equally many. Decimal commas and commas in sentences do so less often. */
export function findDelimiter(text: string): string {
  const { rows, lines } = countSigns(text)
  let best = { delimiter: ',', rows: 0, count: 0 }
  for (const delimiter of DELIMITERS) {
    const alike = new Map<number, number>()
    for (const row of rows) {
      const count = row.get(delimiter)
      if (count) alike.set(count, (alike.get(count) ?? 0) + 1)
    }
    for (const [count, found] of alike) {
      if (found > best.rows || (found === best.rows && count > best.count)) best = { delimiter, rows: found, count }
    }
  }
  // One semicolon in a few lines parts nothing: it stands in the words of a file with one column.
  return best.count === 1 && best.rows * 2 < lines ? ',' : best.delimiter
}

/** The rows of a file whose delimiter nobody knows; some programs name it in a first line of its own. */
export function parseSeparatedRows(text: string, most?: number): string[][] {
  const named = NAMED_DELIMITER.exec(text)
  if (named) return parseDelimitedRows(text.slice(named[0].length), named[1], most)
  return parseDelimitedRows(text, findDelimiter(text), most)
}

/** Programs part fields by semicolons where the comma stands before decimals: there "1.250" is twelve hundred and fifty. */
export const isPartedBySemicolons = (text: string): boolean => (NAMED_DELIMITER.exec(text)?.[1] ?? findDelimiter(text)) === ';'

/** A copied text as rows when it is plainly a table: every line has as many fields, and no sentence has such commas. */
export function splitSeparatedText(text: string): string[][] | null {
  if (text.includes('\t') || !/\n./.test(text)) return null
  const delimiter = findDelimiter(text)
  const signs = text.replace(/"(?:[^"]|"")*"/g, '')
  if (!signs.includes(delimiter) || signs.includes(`${delimiter} `)) return null
  const rows = parseDelimitedText(text, delimiter)
  const isEven = parseDelimitedRows(text, delimiter).every((row) => row.length === rows[0]?.length)
  // Amounts with decimal commas below one another.
  const isAmounts =
    delimiter === ',' && rows.every((row) => row.length === 2 && /^[-+]?\d+$/.test(row[0] ?? '') && /^\d{1,2}$/.test(row[1] ?? ''))
  return isEven && !isAmounts ? rows : null
}
