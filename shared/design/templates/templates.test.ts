import { expect, test } from 'vitest'
import { DEFAULT_BRAND_KIT } from '../../records/document.ts'
import { bleedOff } from '../bleed.ts'
import { normalizeDesignBody } from '../body.ts'
import { contrastRatio } from '../brand.ts'
import { typographyFindings } from '../checks/typography.ts'
import { contentOfDesign } from '../describe.ts'
import { rescaleDesign } from '../rescale.ts'
import { findDesignSize } from '../sizes.ts'
import { DESIGN_TEMPLATES } from './catalogue.ts'
import { CONCEPT_LAYOUTS, layoutConcept } from './layouts.ts'
import { brandPalette } from './palette.ts'
import { TRIFOLD_FOLDS, trifold } from './trifold.ts'

const KITS = [
  DEFAULT_BRAND_KIT,
  { ...DEFAULT_BRAND_KIT, colorPrimary: '#1f4239', colorSecondary: '#e0a23b' },
  { ...DEFAULT_BRAND_KIT, colorPrimary: '#111111' },
]
const sizeOf = (id: string) => findDesignSize(id) as { w: number; h: number; category: string }
const problems = (body: unknown) => typographyFindings(normalizeDesignBody(body)).filter(({ severity }) => severity === 'problem')

test('the words of every template can be read, whatever the brand is', () => {
  for (const kit of KITS) {
    for (const { id, sizeId, build } of DESIGN_TEMPLATES) {
      const { w, h } = sizeOf(sizeId)
      expect({ id, found: problems({ width: w, height: h, ...build(w, h, kit) }) }).toEqual({ id, found: [] })
    }
  }
})

test('a trifold closes, and nothing that is read lies over a fold', () => {
  for (const kit of KITS) {
    const { pages, ...design } = normalizeDesignBody(bleedOff(trifold(kit)))
    expect(problems({ ...design, pages })).toEqual([])
    const panels = [TRIFOLD_FOLDS.outside, TRIFOLD_FOLDS.inside].map(([first, second]) => [first, second - first, design.width - second])
    const [[flap = 0, back, cover], [left, middle, folded]] = panels as [number[], number[]]
    // Back to back, and the panel that is folded in has room.
    expect([cover, back, flap]).toEqual([left, middle, folded])
    expect(Math.min(back ?? 0, cover ?? 0) - flap).toBeGreaterThanOrEqual(8)
    for (const [at, { elements }] of pages.entries())
      for (const fold of at ? TRIFOLD_FOLDS.inside : TRIFOLD_FOLDS.outside)
        expect(elements.filter(({ type, x, w }) => type === 'text' && x < fold + 20 && x + w > fold - 20)).toEqual([])
  }
})

test('copy is laid out on pages of every shape', () => {
  const copy = { eyebrow: 'Summer', headline: 'Wet sleeves are a good sign', subhead: 'Six evenings', cta: 'Save a wheel' }
  for (const kit of KITS) {
    for (const layout of CONCEPT_LAYOUTS) {
      for (const size of ['ig-post', 'ig-story', 'slide-169'].map(sizeOf)) {
        const body = layoutConcept(size, kit, { ...copy, layout, background: 'light' })
        expect({ layout, found: problems(body) }).toEqual({ layout, found: [] })
        expect(body.elements.map(({ z }) => z)).toEqual(body.elements.map((_, at) => at + 1))
      }
    }
  }
})

test('a second colour of the brand is used where it can be seen', () => {
  const accentWith = (colorSecondary: string) => brandPalette({ ...DEFAULT_BRAND_KIT, colorSecondary }, 'brand').accent
  expect([accentWith('#f2c14e'), accentWith('#2b6cf0')]).toEqual(['#f2c14e', '#ffffff'])
  const { accent } = brandPalette({ ...DEFAULT_BRAND_KIT, colorPrimary: '#0b1a33' }, 'dark')
  expect(contrastRatio(accent, '#0b1220')).toBeGreaterThan(2.2)
})

test('a smaller page takes everything along, with type that can still be read', () => {
  const run = { text: 'Small', fontSize: 7 }
  const elements = [
    { id: 't', type: 'text', x: 100, y: 200, w: 300, h: 50, z: 1, paragraphs: [{ runs: [run] }] },
    { id: 'l', type: 'line', x: 0, y: 0, w: 100, h: 0, x2: 100, y2: 0, z: 2 },
  ]
  const paragraphStyles = { paragraph: [{ id: 'body', props: { fontSize: 16, lineHeight: 1.4 } }] }
  const body = normalizeDesignBody({
    width: 800,
    height: 1000,
    elements,
    paragraphStyles,
    margins: { top: 80, left: 40 },
    masters: [{ elements }],
  })
  const small = rescaleDesign(body, { w: 400, h: 500, category: 'social' })
  expect(small.elements).toMatchObject([{ x: 50, y: 100, w: 150, h: 25, paragraphs: [{ runs: [{ fontSize: 6 }] }] }, { x2: 50 }])
  expect(small.masters?.[0]?.elements[0]).toMatchObject({ x: 50 })
  expect(small).toMatchObject({
    width: 400,
    margins: { top: 40, left: 20 },
    paragraphStyles: { paragraph: [{ props: { fontSize: 8, lineHeight: 1.4 } }] },
  })
})

test('the words of a page can be laid out anew', () => {
  const template = DESIGN_TEMPLATES.find(({ id }) => id === 'marketing-flyer')
  const { w, h } = sizeOf('flyer-letter')
  const made = normalizeDesignBody({ width: w, height: h, ...template?.build(w, h, DEFAULT_BRAND_KIT) })
  const table = {
    id: 't',
    type: 'table',
    x: 0,
    y: h,
    w,
    h: 9,
    z: 1,
    cells: [
      ['Fee', '£ 3.50'],
      ['', ''],
      ['Tea', 'free'],
    ],
  } as const
  const [page] = made.pages
  const design = normalizeDesignBody({ ...made, pages: [{ ...page, elements: [...(page?.elements ?? []), table] }] })
  const rows = ['Fee · £ 3.50', 'Tea · free'].map((text) => ({ kind: 'paragraph', text }))
  const laidOut = contentOfDesign({ ...design, layoutStyleId: 'report', sourceContent: { blocks: [{ kind: 'paragraph', text: 'Old' }] } })
  expect(laidOut.blocks.slice(-2)).toEqual(rows)
  expect(contentOfDesign(design).blocks).toEqual([
    { kind: 'title', text: 'Event Title' },
    { kind: 'subtitle', text: 'A short, punchy subtitle' },
    { kind: 'list', ordered: false, items: ['Date and time', 'Venue and address', 'What to expect'] },
    { kind: 'paragraph', text: 'Register at yourbrand.example' },
    ...rows,
  ])
})
