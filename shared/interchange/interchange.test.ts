/*
 * Runs the helpers for tab-separated rows, copied text, Markdown and picture size on small inputs
 * and compares the results exactly. The grid test draws random cells and needs writer and reader
 * to undo each other, while the other tests pin single decisions with fixed inputs. Nodes are
 * built by hand as plain objects, so no editor is needed and no test depends on another.
 */
import * as fc from 'fast-check'
import { expect, it } from 'vitest'
import { markdownTable, sniffSvgSize } from './forms.ts'
import { nodesToMarkdown } from './markdown/write.ts'
import { copiedTextOfNodes } from './nodes.ts'
import { guessHeaderRow, looksTabular, splitTextRows, writeTextRows } from './textRows.ts'

it('reads back every grid it writes', () => {
  // Tab, line break and quote are the signs that the format itself uses, so the drawn cells keep
  // forcing the writer to quote.
  const cell = fc.string({ unit: fc.constantFrom('a', 'ß', '"', '\t', '\n', ' ', ',') })
  const grid = fc
    .integer({ min: 2, max: 4 })
    .chain((width) => fc.array(fc.array(cell, { minLength: width, maxLength: width }), { minLength: 1, maxLength: 5 }))
  fc.assert(fc.property(grid, (rows) => void expect(splitTextRows(writeTextRows(rows))).toEqual(rows)))
})

// Uneven rows are no cells: the indented code splits into one cell and then two. A line break
// inside quotes does not end a row.
it.each([
  ['a\tb\n1\t2\n', true],
  ['a\tb', true],
  ['one line', false],
  ['def f():\n\treturn 1', false],
  ['a\tb\nc', false],
  ['a\t"two\nlines"\nb\tc', true],
])('%j as cells: %s', (text, expected) => expect(looksTabular(text)).toBe(expected))

// A number in the first row, a name that occurs twice or the lack of a second row each speak
// against a header.
it.each([
  [
    [
      ['Name', 'Cost'],
      ['Clay', '640'],
    ],
    true,
  ],
  [
    [
      ['Clay', '640'],
      ['Tea', '95'],
    ],
    false,
  ],
  [
    [
      ['a', 'a'],
      ['1', '2'],
    ],
    false,
  ],
  [[['only', 'one']], false],
])('names above values in %j: %s', (rows, expected) => expect(guessHeaderRow(rows)).toBe(expected))

it.each([
  ['<svg width="50%" viewBox="0 0 640 480">', { w: 640, h: 480 }],
  ['<SVG width="200px">', { w: 200, h: 200 }],
  ['<svg>', { w: 300, h: 150 }],
])('the size of %s', (markup, size) => expect(sniffSvgSize(markup)).toEqual(size))

it('copies the words around a footnote as one line', () => {
  const text = (words: string) => ({ type: 'text', text: words })
  const paragraph = { type: 'paragraph', content: [text('by '), text('2.40 m'), { type: 'footnote' }, text(', with a beam')] }
  expect(copiedTextOfNodes([paragraph, { type: 'blockquote', content: [paragraph, paragraph] }])).toBe(
    'by 2.40 m, with a beam\n\nby 2.40 m, with a beam\nby 2.40 m, with a beam',
  )
})

// The paragraph that is wholly deleted goes without leaving a blank line, but copied alone it
// keeps its words.
it('copies a text with suggested changes as it will read', () => {
  const text = (words: string, ...marks: string[]) => ({ type: 'text', text: words, marks: marks.map((type) => ({ type })) })
  const [old, next] = [text('Pay 90', 'deletion'), text('Pay 80', 'insertion')]
  const gone = { type: 'paragraph', content: [text('Cash only.', 'deletion')] }
  const nodes = [gone, { type: 'paragraph', content: [old, next, text(' euros')] }]
  expect([copiedTextOfNodes(nodes), nodesToMarkdown(nodes)]).toEqual(['Pay 80 euros', 'Pay 80 euros'])
  expect(copiedTextOfNodes([gone])).toBe('Cash only.')
})

it('keeps cells inside their Markdown table', () => {
  expect(markdownTable([['a|b', 'c\nd'], ['1']])).toBe('| a\\|b | c d |\n| --- | --- |\n| 1 |  |')
})
