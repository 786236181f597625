// The words of a letter that came only with its look: they are quoted in answers, found, and shown below its subject.
import { convert, type Element, type Formatter } from 'html-to-text'

const MOST_HTML = 1_000_000
const DEEPEST = 500

/** Ends a line of its own, other than the words of a cell. */
const BREAKS = new Set(['p', 'div', 'table', 'ul', 'ol', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'pre', 'br', 'hr'])
const isOneLine = ({ children = [] }: Element, depth = 20): boolean =>
  depth > 0 && children.every((one) => !BREAKS.has(one.name ?? '') && isOneLine(one, depth - 1))
const formatters: Record<string, Formatter> = {
  row(row, walk, builder) {
    builder.openBlock({ leadingLineBreaks: 1 })
    walk(row.children, builder)
    builder.closeBlock({ trailingLineBreaks: 1 })
  },
  /** Figures of neighbouring cells would read as one; the cells that only lay out a page break lines anyway. */
  cell(cell, walk, builder) {
    let before = cell.prev
    while (before && !before.name) before = before.prev
    if (before && isOneLine(before) && isOneLine(cell)) builder.addLiteral('\t')
    walk(cell.children, builder)
  },
}
const selectors = [
  { selector: 'img', format: 'skip' },
  { selector: 'tr', format: 'row' },
  { selector: 'td', format: 'cell' },
  { selector: 'th', format: 'cell' },
]
export const plainText = (html: string): string =>
  convert(html.slice(0, MOST_HTML), { wordwrap: false, limits: { maxDepth: DEEPEST }, formatters, selectors })
    .replace(/ +\t/g, '\t')
    .trim()
