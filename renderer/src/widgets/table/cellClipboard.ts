// Cells on the clipboard: as text with tabs, which every spreadsheet reads, and as a table for documents and mails.
import { writeTextRows } from '../../../../shared/interchange/textRows.ts'

const escaped = (cell: string) =>
  cell.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;').replaceAll('\n', '<br>')

export const cellsAsText = writeTextRows
export const cellsAsHtml = (texts: readonly (readonly string[])[]) =>
  `<table>${texts.map((line) => `<tr>${line.map((cell) => `<td>${escaped(cell)}</td>`).join('')}</tr>`).join('')}</table>`
