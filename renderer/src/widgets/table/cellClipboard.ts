// Cells on the clipboard: as text with tabs, which every spreadsheet reads, and as a table for documents and mails.
import { parseDelimitedText } from '../../../../shared/delimitedText.ts'

const quoted = (cell: string) => (/["\t\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell)
const escaped = (cell: string) =>
  cell.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;').replaceAll('\n', '<br>')

export const cellsAsText = (texts: readonly (readonly string[])[]) => texts.map((line) => line.map(quoted).join('\t')).join('\n')
export const cellsAsHtml = (texts: readonly (readonly string[])[]) =>
  `<table>${texts.map((line) => `<tr>${line.map((cell) => `<td>${escaped(cell)}</td>`).join('')}</tr>`).join('')}</table>`

/** The first table of a page, its texts on one line each. */
export function parseHtmlTable(html: string): string[][] {
  if (!/<table[\s>]/i.test(html)) return []
  const table = new DOMParser().parseFromString(html, 'text/html').querySelector('table')
  return [...(table?.rows ?? [])]
    .map((row) => [...row.cells].map((cell) => (cell.textContent ?? '').replace(/\s+/g, ' ').trim()))
    .filter((line) => line.length)
}

/** Text wins: it is what the user sees copied, and a page wraps it into tables of its own. */
export const readCells = ({ text, html }: { text: string; html: string }): string[][] =>
  text ? parseDelimitedText(text.replace(/\r?\n$/, ''), '\t') : parseHtmlTable(html)
