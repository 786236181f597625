// Reads comma- or tab-separated text as spreadsheet programs write it.

/** Rows of cell texts, all as long as the longest. */
export function parseDelimitedText(text: string, delimiter = ','): string[][] {
  const rows = parseDelimitedRows(text, delimiter)
  const width = rows.reduce((longest, cells) => Math.max(longest, cells.length), 0)
  for (const cells of rows) while (cells.length < width) cells.push('')
  return rows
}

/** Each row as long as it is written. A quote opens quoting only at the start of a cell. */
export function parseDelimitedRows(text: string, delimiter = ','): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let at = text.startsWith('\ufeff') ? 1 : 0
  const breaks = delimiter === '\t' ? /[\t\r\n]/g : new RegExp(`[${delimiter.replace(/[\\\]^-]/g, '\\$&')}\\r\\n]`, 'g')
  const endRow = () => {
    rows.push(row)
    row = []
  }
  while (at < text.length) {
    let cell = ''
    if (text[at] === '"') {
      at++
      for (;;) {
        const quote = text.indexOf('"', at)
        const end = quote < 0 ? text.length : quote
        cell += text.slice(at, end)
        at = end + 1
        if (text[at] !== '"' || quote < 0) break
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
