import { expect, test } from 'vitest'
import type { SlideElement } from '../../slides/types.ts'
import { normalizeDesignBody } from '../body.ts'
import type { DesignBody } from '../types.ts'
import { preflightDesign } from './preflight.ts'
import { designTextDigest, typographyFindings } from './typography.ts'

const at = { x: 100, y: 100, w: 384, h: 200, z: 1 }
const design = (elements: readonly object[], more: Partial<DesignBody> = {}) =>
  normalizeDesignBody({ width: 794, height: 1123, elements, ...more })
const text = (
  id: string,
  words: string,
  { color = '#000000', fontSize = 16, ...place }: Partial<{ color: string; fontSize: number; y: number }> = {},
) => ({
  ...at,
  ...place,
  id,
  type: 'text',
  paragraphs: [{ runs: [{ text: words, color, fontSize }] }],
})
const picture = (w: number, more: Partial<SlideElement> = {}) => ({
  ...at,
  id: 'p',
  type: 'image',
  src: 'x',
  naturalW: 1200,
  naturalH: 9000,
  w,
  ...more,
})

test.each([
  ['a picture that is sharp enough', [picture(384)], []],
  ['a soft one', [picture(480)], ['warning image-soft Image is 240 PPI at this size']],
  ['a poor one', [picture(384, { naturalH: 300 } as object)], ['error image-low Image is 144 PPI at this size']],
  ['a drawing', [{ ...picture(480), naturalW: undefined, src: 'data:image/svg+xml,x' }], []],
  ['a hairline', [{ ...at, id: 'l', type: 'line', strokeWidth: 0.3 }], ['warning hairline Rule is thinner than 0.25pt']],
  [
    'a thing at the edge',
    [{ ...at, id: 's', type: 'shape', shape: 'rect', x: 0 }],
    ['warning trim-safety This sits close to the trimmed edge'],
  ],
])('before printing: %s', (_, elements, found) => {
  const findings = preflightDesign(design(elements)).map(({ severity, rule, title }) => `${severity} ${rule} ${title}`)
  expect(findings).toEqual(found)
})

test('what runs off the page is no stray where there is a bleed, and errors come first', () => {
  const edge = { ...at, id: 's', type: 'shape', shape: 'rect', x: 0 }
  const empty = { ...at, id: 'i', type: 'image', src: '' }
  expect(preflightDesign(design([edge], { bleed: 12 }))).toEqual([])
  expect(preflightDesign(design([edge, empty])).map(({ id }) => id)).toEqual(['image-missing:0:i', 'trim-safety:0:s'])
})

test('words that a loose frame cuts off are an error', () => {
  const found = preflightDesign(design([text('a', 'All of it'), text('b', 'Only half')]), { cut: new Set(['b']) })
  expect(found.map(({ id, severity }) => [id, severity])).toEqual([['overset:0:b', 'error']])
})

test('words are compared with what lies behind them', () => {
  const band = { ...at, id: 'band', type: 'shape', shape: 'rect', fill: { type: 'solid', color: '#1f4239' }, z: 0 }
  const rules = (...elements: object[]) => typographyFindings(design(elements)).map(({ rule, title }) => `${rule}: ${title}`)
  expect(rules(band, text('t', 'Wet sleeves', { color: '#ffffff' }))).toEqual([])
  expect(rules(text('t', 'Wet sleeves', { color: '#ffffff' }))).toEqual(['contrast: Text is too pale to read (1.0:1)'])
  expect(rules(band, text('t', 'Wet sleeves', { color: 'rgba(255, 255, 255, 0.85)' }))).toEqual([])
  expect(rules(text('a', 'One'), text('b', 'Two'), text('c', 'Three', { fontSize: 18 }))).toEqual(['hierarchy: Nothing stands out'])
  expect(rules(text('a', 'Spring fair', { fontSize: 64 }), text('b', 'Sunday at ten'))).toEqual([])
})

test('the words are read from top to bottom, and cut where they grow too long', () => {
  const one = design([text('b', 'Second', { y: 300 }), text('a', 'First')])
  expect([designTextDigest(one), designTextDigest(one, 3)]).toEqual(['First\nSecond', 'Fir'])
})

test('a table that runs past its page is an error, a stored drawing is not measured in pixels', () => {
  const table = { ...at, id: 't', type: 'table', cells: [['a']], y: 1000 }
  const rules = (elements: object[], options?: object) => preflightDesign(design(elements, { bleed: 12 }), options).map(({ id }) => id)
  expect(rules([table])).toEqual(['table-cut:0:t'])
  expect(rules([{ ...table, y: 900 }])).toEqual([])
  expect(rules([{ ...table, y: 900 }], { cut: new Set(['t']) })).toEqual(['table-cut:0:t'])
  expect(rules([picture(3000)])).toContain('image-low:0:p')
  expect(rules([picture(600)], { drawings: new Set(['x']) })).toEqual([])
})
