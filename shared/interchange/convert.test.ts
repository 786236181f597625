import { expect, it } from 'vitest'
import type { SnippetBody, SnippetKind } from '../records/snippet.ts'
import { parseCellsPayload, writeCellsPayload } from './cells/block.ts'
import { evaluatePastedBlock } from './cells/evaluateBlock.ts'
import { cellsMarkup } from './cells/look.ts'
import { renderCellsSvg } from './cells/picture.ts'
import { form, paragraphNode, tableNode } from './forms.ts'
import { nodesToMarkdown } from './markdown/write.ts'
import { extractFirstTable } from './nodes.ts'
import { formsForBody } from './offers/formsOfBody.ts'
import { convertBodyTo, convertOfferTo } from './paste/convert.ts'

const line = (text: string, marks?: { type: string }[]) => ({
  type: 'paragraph',
  content: [{ type: 'text', text, ...(marks && { marks }) }],
})
const BOLD = [{ type: 'bold' }]
const cell = (type: string, text: string) => ({ type, content: [line(text)] })
const row = (type: string, ...texts: string[]) => ({ type: 'tableRow', content: texts.map((text) => cell(type, text)) })
const table = { type: 'table', content: [row('tableHeader', 'Item', 'Price'), row('tableCell', 'Pens', '3')] }

const BODIES: { readonly [K in SnippetKind]: Extract<SnippetBody, { kind: K }> } = {
  doc: {
    kind: 'doc',
    content: [
      { type: 'heading', attrs: { level: 2 }, content: [{ type: 'text', text: 'Terms' }] },
      line('Pay soon', [{ type: 'bold' }]),
      table,
    ],
    text: '',
  },
  widget: { kind: 'widget', widgetKind: 'sticky', title: '', content: 'Call the bank', width: 2, height: 2, color: null },
  sheet: {
    kind: 'sheet',
    rows: [
      ['Item', 'Price'],
      ['Pens', '=B4*2'],
      ['', '3'],
    ],
    origin: { r: 1, c: 0 },
    formats: { '0,0': { bg: '#ffee00' }, '1,1': { numFmt: { kind: 'currency', decimals: 2, symbol: '$' } } },
  },
  slide: {
    kind: 'slide',
    elements: [
      { id: 't', type: 'text', x: 0, y: 0, w: 200, h: 40, z: 1, paragraphs: [{ runs: [{ text: 'Title' }] }] },
      { id: 's', type: 'shape', shape: 'rect', x: 0, y: 60, w: 100, h: 60, z: 0, fill: { type: 'solid', color: '#e0e7ff' } },
    ],
  },
  design: {
    kind: 'design',
    elements: [{ id: 't', type: 'text', x: 0, y: 0, w: 200, h: 40, z: 1, paragraphs: [{ runs: [{ text: 'Title' }] }] }],
  },
  diagram: {
    kind: 'diagram',
    nodes: [
      { id: 'a', x: 0, y: 0, label: 'Start', shape: 'process', color: '#2563eb' },
      { id: 'b', x: 240, y: 0, label: 'End', shape: 'process', color: '#2563eb' },
    ],
    edges: [{ id: 'e', source: 'a', target: 'b' }],
  },
  draw: {
    kind: 'draw',
    objects: [
      {
        id: 'r',
        type: 'path',
        path: {
          subpaths: [
            {
              closed: true,
              nodes: [
                { x: 0, y: 0 },
                { x: 99, y: 0 },
                { x: 99, y: 60 },
              ],
            },
          ],
        },
        fill: { type: 'solid', color: '#6d5dfc' },
      },
    ],
    assets: {},
    swatches: [],
  },
}

/** What the first part of each outcome is; a sentence is a refusal. */
const EXPECTED: { readonly [K in SnippetKind]: Partial<Record<SnippetKind, string>> } = {
  doc: { doc: 'heading', sheet: 'Terms', slide: 'text', design: 'text', diagram: 'note', draw: 'text', widget: 'page' },
  widget: { doc: 'paragraph', sheet: 'Call the bank', slide: 'text', design: 'text', diagram: 'note', draw: 'text', widget: 'sticky' },
  sheet: { doc: 'table', sheet: 'Item', slide: 'table', design: 'table', diagram: 'table-header', draw: 'image', widget: 'markdown' },
  slide: { doc: 'image', sheet: 'Title', slide: 'text', design: 'text', diagram: 'image', draw: 'image', widget: 'image' },
  design: { doc: 'paragraph', sheet: 'Title', slide: 'text', design: 'text', diagram: 'note', draw: 'text', widget: 'page' },
  diagram: { doc: 'image', sheet: 'Start', slide: 'image', design: 'image', diagram: 'process', draw: 'image', widget: 'image' },
  draw: {
    doc: 'image',
    sheet: 'Cells cannot hold pictures. Put it on a slide, in a document or on a desk instead.',
    slide: 'image',
    design: 'image',
    diagram: 'image',
    draw: 'path',
    widget: 'image',
  },
}

function firstOf(body: SnippetBody): unknown {
  if (body.kind === 'doc') return (body.content[0] as { type: string }).type
  if (body.kind === 'sheet') return body.rows[0]?.[0]
  if (body.kind === 'widget') return body.widgetKind
  if (body.kind === 'diagram') return (body.nodes[0] as { shape: string }).shape
  return ((body.kind === 'draw' ? body.objects : body.elements)[0] as { type: string }).type
}

const kinds = Object.keys(BODIES) as SnippetKind[]
it.each(kinds.flatMap((source) => kinds.map((target) => [source, target] as const)))('%s into %s', (source, target) => {
  const before = JSON.stringify(BODIES[source])
  const converted = convertBodyTo(BODIES[source], target)
  expect(converted.ok ? firstOf(converted.body) : converted.reason).toBe(EXPECTED[source][target])
  expect(JSON.stringify(BODIES[source])).toBe(before)
  expect(formsForBody(BODIES[source])[0]?.kind).toBe('native')
})

it('cells go elsewhere with the values they show and the colours they have', () => {
  const text = convertBodyTo(BODIES.sheet, 'doc')
  expect(JSON.stringify(text)).toContain('"$6.00"')
  expect(JSON.stringify(text)).toContain('"background":"#ffee00"')
  expect(text).toMatchObject({ lossy: ['Formulas come across as their current values.'] })
  expect(convertBodyTo(BODIES.sheet, 'slide')).toMatchObject({
    body: {
      elements: [
        {
          cells: [
            ['Item', 'Price'],
            ['Pens', '$6.00'],
            ['', '3'],
          ],
          fills: { '0,0': '#ffee00' },
        },
      ],
    },
  })
  const rows = [['<b>', '12']]
  expect(cellsMarkup({ rows, header: false, body: { kind: 'sheet', rows, formats: { '0,0': { color: 'red;} x', bold: true } } } })).toBe(
    '<table><tr><td><span style="font-weight:bold">&lt;b&gt;</span></td><td style="text-align:right"><p style="text-align:right">12</p></td></tr></table>',
  )
})

it('texts that look like figures, days or formulas say so to other spreadsheets', () => {
  const rows = [['007', '1-2', '=1+1', '+44 (0)20', '-5', '2026-01-15', '0.5']]
  const cells = cellsMarkup({ rows, header: false, body: { kind: 'sheet', rows } }).match(/<td[^>]*>/g) ?? []
  expect(cells.map((cell) => /sdnum="[^"]*@".*'\\@'/.test(cell))).toEqual([true, true, true, false, false, false, false])
})

it('a block is computed alone', () => {
  const block = {
    kind: 'sheet' as const,
    origin: { r: 1, c: 1 },
    rows: [
      ['=B2+1', '=B3+C3', '=Other!A1'],
      ['2', '3', '=A1'],
    ],
  }
  expect(evaluatePastedBlock(block)).toMatchObject({
    values: [
      [expect.anything(), '5', '#REF!'],
      ['2', '3', '#REF!'],
    ],
    formulas: 4,
    outside: 2,
  })
})

it('reads only cells that are sound', () => {
  const body = {
    kind: 'sheet' as const,
    rows: [['a'], ['b']],
    origin: { r: -1, c: 0 },
    colWidths: { 0: 120, x: 50, 2: 0 },
    merges: 'x' as never,
  }
  expect(parseCellsPayload(writeCellsPayload({ body, values: [['a']] }))).toEqual({
    body: { kind: 'sheet', rows: [['a'], ['b']], colWidths: { 0: 120 } },
  })
  expect(parseCellsPayload('{"kind":"ombrix-cells","version":9}')).toHaveProperty('refused')
  expect(
    ['', 'x', '{"kind":"other"}', '{"kind":"ombrix-cells","version":1,"body":{"kind":"sheet","rows":[[]]}}'].map(parseCellsPayload),
  ).toEqual([null, null, null, null])
})

it('draws cells as they look, cut where they are too long', () => {
  const rows = [
    ['', ''],
    ['', 'A & B'],
    ['', 'word '.repeat(90)],
  ]
  const picture = renderCellsSvg(rows, { kind: 'sheet', rows, colWidths: { 1: 100 } })
  expect(picture).toMatchObject({ value: { width: 101, height: 49 }, lossy: ['Some cell text is cut short in the picture.'] })
  expect(picture?.value.svg).toContain('A &amp; B')
  expect(renderCellsSvg([['']], { kind: 'sheet', rows: [] })).toBeNull()
})

it.each([
  [[line('Price: ', [{ type: 'bold' }])], '**Price:** '],
  [
    [{ type: 'heading', attrs: { level: 9 }, content: [{ type: 'text', text: 'a' }, { type: 'hardBreak' }, { type: 'text', text: 'b' }] }],
    '###### a b',
  ],
  [[{ type: 'codeBlock', content: [{ type: 'text', text: '```' }] }], '~~~\n```\n~~~'],
  [[{ type: 'blockquote', content: [line('a'), line('b')] }], '> a\n>\n> b'],
  [[{ type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: true }, content: [line('x')] }] }], '- [x] x'],
  [[{ type: 'paragraph', content: [...line('a').content, { type: 'hardBreak' }] }], 'a'],
  [[line('1. not a list'), line('a*b')], '1\\. not a list\n\na\\*b'],
  [[line('---'), line('1.'), line('-> https://x.org/_a_ &lt;')], '\\---\n\n1\\.\n\n-> https://x.org/_a_ \\&lt;'],
  [
    [
      {
        type: 'paragraph',
        content: [
          ...line('a', BOLD).content,
          ...line('b', [...BOLD, { type: 'italic' }]).content,
          ...line('c:', BOLD).content,
          ...line('d').content,
        ],
      },
    ],
    '**a*b*c**:d',
  ],
  [
    [
      {
        type: 'table',
        content: [
          row('tableHeader', 'a*b', '|'),
          { type: 'tableRow', content: [{ type: 'tableCell', content: [line('x', BOLD), line('y')] }] },
        ],
      },
    ],
    '| a\\*b | \\| |\n| --- | --- |\n| **x**<br>y |  |',
  ],
])('writes %j as Markdown', (nodes, text) => expect(nodesToMarkdown(nodes)).toBe(text))

it('merged cells keep those beside and below them in their columns', () => {
  const merged = (text: string, attrs: object) => ({ ...cell('tableCell', text), attrs: { ...attrs } })
  const content = [
    { type: 'tableRow', content: [merged('a', { rowspan: 2 }), merged('b', { colspan: 2 })] },
    { type: 'tableRow', content: [cell('tableCell', 'c'), merged('d', { rowspan: 2 })] },
    { type: 'tableRow', content: [cell('tableCell', 'e'), cell('tableCell', 'f')] },
  ]
  expect(extractFirstTable([{ type: 'table', content }])?.rows).toEqual([
    ['a', 'b', ''],
    ['', 'c', 'd'],
    ['e', 'f', ''],
  ])
})

it('says why something cannot go in', () => {
  const widget = (widgetKind: string, content = '') => ({ ...BODIES.widget, widgetKind, content })
  expect(convertBodyTo(widget('sticky'), 'doc')).toEqual({ ok: false, reason: 'This work widget is empty, so there is nothing to insert.' })
  expect(convertBodyTo(widget('table', 'id'), 'doc')).toMatchObject({ reason: expect.stringContaining('linked to its table') })
  expect(convertOfferTo({ forms: [form('link', { href: 'javascript:alert(1)' })] }, 'doc')).toMatchObject({ ok: false })
  expect(convertOfferTo({ forms: [], refused: 'Too new.' }, 'doc')).toEqual({ ok: false, reason: 'Too new.' })
})

it('a table stays one in a drawing, and what a drawing or a diagram cannot hold is named', () => {
  const rows = [
    ['Clay', '5'],
    ['Ash', '2'],
  ]
  const table = convertOfferTo({ forms: [form('rows', { rows, header: false }), form('text', 'Clay\t5\nAsh\t2')] }, 'draw')
  expect(table).toMatchObject({ body: { objects: [{ type: 'image' }] }, lossy: ['The table comes in as a picture.'] })
  const letter = [paragraphNode('Dear'), { type: 'image', attrs: { src: 'a.png' } }, tableNode({ rows, header: false })]
  const offer = { forms: [form('docNodes', letter), form('text', 'Dear')] }
  const lost = ['Pictures are left out.', 'Tables become lines of text.']
  expect(convertOfferTo(offer, 'draw')).toMatchObject({ body: { objects: [{ text: 'Dear' }] }, lossy: lost })
  expect(convertOfferTo(offer, 'diagram')).toMatchObject({
    body: { nodes: [{ label: 'Dear' }, { label: 'Clay · 5' }, {}] },
    lossy: [...lost, expect.any(String)],
  })
  // Only the first few are told.
  expect(convertOfferTo(offer, 'slide')).toMatchObject({ lossy: lost })
  expect(convertOfferTo(offer, 'design')).toMatchObject({ lossy: ['Pictures are left out.', 'Tables become paragraphs.'] })
})
