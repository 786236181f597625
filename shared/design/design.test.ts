// Stored designs of any age read back whole, and their pages as they are printed.
import { expect, test } from 'vitest'
import { normalizeDesignBody } from './body.ts'
import { brandKitWarnings, brandSwatches, contrastRatio, readableTextOn, updateSwatch } from './brand.ts'
import { masterForPage, resolveMasterElements } from './pages.ts'
import { designPrintHtml, designPrintSize, designToHtmlAllPages } from './render/pagesHtml.ts'
import { normalizeContent, parsePlainText } from './text.ts'
import type { DesignElement } from './types.ts'

const box = { x: 0, y: 0, w: 100, h: 50, z: 1 }
const shape = (id: string, more: object = {}) => ({ id, type: 'shape', shape: 'rect', ...box, ...more }) as DesignElement
const words = (id: string, text: string, more: object = {}) =>
  ({ id, type: 'text', ...box, paragraphs: [{ runs: [{ text }] }], ...more }) as DesignElement

test.each([null, 7, 'x', {}])('%j is an empty square design', (raw) => {
  expect(normalizeDesignBody(raw)).toEqual({
    schemaVersion: 1,
    width: 1080,
    height: 1080,
    background: { type: 'solid', color: '#ffffff' },
    elements: [],
    pages: [{ id: 'pg-1', background: { type: 'solid', color: '#ffffff' }, elements: [] }],
    activePage: 0,
    category: 'custom',
    brandApplied: false,
    editingMasterId: null,
  })
})

test('sizes are clamped, ids are free, and the open page is the same list as on top', () => {
  const design = normalizeDesignBody({
    width: 5,
    height: 100.6,
    pages: [{ id: 'pg-1', elements: [shape('a')] }, {}, { id: '' }],
    activePage: 1.5,
    columns: { count: 35.4, gutter: -3 },
    swatches: [
      { id: 'x', color: '' },
      { id: 'y', color: '#123456' },
    ],
    masters: [{ name: 'Own' }, {}],
    stories: { a: '# Hi', b: { blocks: [] } },
    editingMasterId: 'master-1',
  })
  expect(design).toMatchObject({
    width: 16,
    height: 101,
    activePage: 2,
    columns: { count: 20, gutter: 0 },
    swatches: [{ id: 'y', name: 'Colour 1' }],
    masters: [
      { id: 'master-1', name: 'Own' },
      { id: 'master-2', name: 'Master B' },
    ],
    editingMasterId: null,
  })
  expect(design.pages.map(({ id }) => id)).toEqual(['pg-1', 'pg-2', 'pg-3'])
  expect(design.elements).toBe(design.pages[2]?.elements)
  expect(Object.keys(design.stories ?? {})).toEqual(['a'])
  expect(normalizeDesignBody(JSON.parse(JSON.stringify(design)))).toEqual(design)
})

test.each([
  ['# One\n# Two\n####### no\n#no', ['title One', 'heading Two', 'paragraph ####### no #no']],
  ['- a\n* b\n1. c', ['list a,b', 'list c']],
  ['1. a\n2) b\n1. c\n\n4. d\n12. February: opening\nat six', ['list a,b,c', 'paragraph 4. d', 'paragraph 12. February: opening at six']],
  ['7. March: last day\n\nx\n\ny', ['paragraph 7. March: last day', 'paragraph x', 'paragraph y']],
  ['> Slow \u2014 Ada\n> Fast\n> - Bob\n> - Cid', ['quote Slow|Ada', 'quote Fast|Bob', 'quote - Cid']],
  ['Opening day\n\nCome and see.\n\nDoors at 11.', ['title Opening day', 'subtitle Come and see.', 'paragraph Doors at 11.']],
  ['Two words.\n\nx', ['paragraph Two words.', 'paragraph x']],
  [`[^${'a'.repeat(32)}]: note\n---`, ['footnote note', 'divider ']],
])('%j', (text, blocks) => {
  const shown = parsePlainText(text).blocks.map((block) => {
    const own = block as { kind: string; text?: string; items?: string[]; attribution?: string }
    return `${own.kind} ${own.items?.join() ?? own.text ?? ''}${own.attribution ? `|${own.attribution}` : ''}`
  })
  expect(shown).toEqual(blocks)
})

test('blocks that hold nothing are dropped', () => {
  const raw = [
    { kind: 'heading', level: 7, text: 'h' },
    { kind: 'list', items: ['', 4] },
    { kind: 'image' },
    { kind: 'footnote', id: ' a ', text: 'n' },
  ]
  expect(normalizeContent({ blocks: raw }).blocks).toEqual([
    { kind: 'heading', level: 1, text: 'h' },
    { kind: 'footnote', id: 'a', text: 'n' },
  ])
})

test('masters number their pages, hidden layers and broken elements are not drawn', () => {
  const design = normalizeDesignBody({
    pages: [
      { id: 'a', elements: [shape('s', { layerId: 'off' }), { id: 'bad' }, words('t', 'own')] },
      { id: 'b', masterId: null },
    ],
    masters: [{ id: 'm', elements: [words('n', '{#} of {pages}')] }],
    layers: [{ id: 'off', visible: false }],
    pageNumberStart: 5,
  })
  expect(masterForPage(design, design.pages[1])).toBeUndefined()
  const html = designToHtmlAllPages(design)
  expect(html).toMatch(/>5 of 2<[\s\S]*>own</)
  expect(html.match(/5 of 2/g)).toHaveLength(1)
  expect(html.match(/page-break-after/g)).toHaveLength(1)
  expect(html).not.toContain('background:transparent')
  expect(resolveMasterElements({ elements: design.masters?.[0]?.elements ?? [] }, { page: 9, pages: 9 })).not.toBe(
    design.masters?.[0]?.elements,
  )
})

test('bleed and crop marks stand around the page; lines of a story lie where they were laid', () => {
  const line = { x: 5, y: 6, w: 80, lh: 20, size: 16, family: 'Inter', color: '#111111', align: 'justify', text: 'Laid out', bullet: '•' }
  const design = normalizeDesignBody({ width: 300, height: 200, bleed: 9, elements: [words('f', '', { flowLines: [line] })] })
  expect(designPrintSize(design)).toEqual({ bleed: 9, markMargin: 24, pageWidth: 366, pageHeight: 266 })
  expect(designPrintSize(design, { cropMarks: false }).pageWidth).toBe(318)
  const html = designPrintHtml(design)
  expect(html.match(/<line /g)).toHaveLength(8)
  expect(html).toContain('<line x1="33" y1="10" x2="33" y2="24"/>')
  expect(html).toMatch(/left:5px;top:6px;width:80px;line-height:20px;[^"]*text-align-last:justify">Laid out</)
})

test('a swatch recolours what it fills, on every page; the brand keeps its own', () => {
  const fill = { type: 'solid', color: '#000000', swatchId: 's', tint: 50 }
  const design = normalizeDesignBody({
    pages: [{ elements: [shape('a', { fill })] }, { elements: [shape('b', { fill })] }],
    swatches: [
      { id: 's', color: '#000000' },
      { id: 'l', color: '#fff', locked: true },
    ],
  })
  const next = updateSwatch(design, 's', { color: '#0000ff' })
  expect(next.pages.map(({ elements }) => (elements[0] as { fill: { color: string } }).fill.color)).toEqual(['#8080ff', '#8080ff'])
  expect(next.elements).toBe(next.pages[0]?.elements)
  expect(updateSwatch(design, 's', { color: '#000000' })).toBe(design)
  expect(updateSwatch(design, 'l', { color: '#000000' })).toBe(design)
  expect(brandSwatches().map(({ id }) => id)).toEqual(['brand-primary', 'black', 'white', 'paper', 'ink'])
  expect(contrastRatio('#fff', '000')).toBeCloseTo(21)
  expect([readableTextOn('#fde047'), readableTextOn('#1e3a8a')]).toEqual(['#1c1917', '#ffffff'])
  expect(brandKitWarnings({ colorPrimary: '#ffff00', fontHeading: '', fontBody: '' })).toHaveLength(1)
})
