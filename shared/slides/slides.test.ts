import fc from 'fast-check'
import { expect, test } from 'vitest'
import { docBodyToText } from '../contentText/documentText.ts'
import { elementHtml } from '../design/render/elementHtml.ts'
import { checkDeckAccessibility } from './accessibility.ts'
import {
  alignElements,
  besides,
  boundsOf,
  copyElements,
  distributeElements,
  inFront,
  moveElement,
  reorderElements,
  resizeElement,
} from './arrange.ts'
import { emptySlidesBody, migrateSlidesBody } from './deck.ts'
import { freePlace } from './freePlace.ts'
import { paragraphsOfNodes } from './fromNodes.ts'
import { slideInk } from './ink.ts'
import { applyLayout, layoutPlaceholders } from './layouts.ts'
import { shapeInk, wordInsets } from './shapeWords.ts'
import { findStarterSlide, STARTER_SLIDES } from './starters.ts'
import { elementText, listNumber, replaceInRuns, withPlainText } from './text.ts'
import { applyThemeToDeck, BUILTIN_THEMES, changeTheme, resolveTheme } from './themes.ts'
import type { ShapeElement, Slide, SlideElement, TextElement } from './types.ts'

const text = (id: string, words: string, more: Partial<TextElement> = {}): TextElement => ({
  id,
  type: 'text',
  x: 0,
  y: 0,
  w: 10,
  h: 10,
  z: 1,
  paragraphs: words.split('\n').map((line) => ({ runs: [{ text: line }] })),
  ...more,
})
const shape = (id: string, x: number, y: number, w = 10, h = 10, z = 1): ShapeElement => ({
  id,
  type: 'shape',
  shape: 'rect',
  x,
  y,
  w,
  h,
  z,
})
const slide = (elements: SlideElement[], id = 's'): Slide => ({ id, elements, schemaVersion: 2 })
const words = (element: SlideElement | undefined) => (element?.type === 'text' ? elementText(element) : undefined)

test('slides of the first format become boxes of text', () => {
  const { slides, theme, size } = migrateSlidesBody({
    slides: [
      { id: 'a', title: 'Plan', bullets: ['a', ' ', 'b'], layout: 'bullets' },
      { id: 'b', title: '', bullets: ['x'], layout: 'section' },
    ],
  })
  expect([theme, size]).toEqual(['ombri-default', { w: 1280, h: 720 }])
  expect(slides[0]).toMatchObject({
    layout: 'title-content',
    transition: 'none',
    elements: [{ x: 80, y: 60, w: 1120, h: 130, vAlign: 'top' }, { paragraphs: [{ listStyle: 'bullet' }, {}] }],
  })
  expect(slides.map(({ elements }) => elements.map(words))).toEqual([['Plan', 'a\nb'], ['Untitled']])
})

test('a sound deck comes back as it is, and one that is not keeps whatever can be shown', () => {
  const sound = { slides: [slide([text('t', 'x')]), slide([], 's2')], schemaVersion: 2 }
  expect(migrateSlidesBody(sound)).toBe(sound)
  const kept = migrateSlidesBody({
    slides: [
      { id: 'a', title: 'Old', elements: [text('t', 'mine'), { id: 'bad', type: 'rocket' }, { ...text('n', ''), x: Number.NaN }] },
      { ...slide([]), id: 'a' },
    ],
  })
  expect(kept.slides.map(({ elements }) => elements.map(words))).toEqual([['mine'], []])
  expect(new Set(kept.slides.map(({ id }) => id)).size).toBe(2)
  for (const broken of [null, 7, [], { schemaVersion: 2 }]) expect(migrateSlidesBody(broken).slides).toHaveLength(1)
  expect(words(emptySlidesBody().slides[0]?.elements[0])).toBe('Title slide')
})

test('a theme restyles titles and text, and nothing else', () => {
  const own = text('own', 'x')
  const deck = migrateSlidesBody({
    slides: [slide([text('t', 'x', { styleRole: 'title' }), text('b', 'y', { styleRole: 'body' }), own])],
    schemaVersion: 2,
  })
  const midnight = resolveTheme('midnight')
  const [first] = applyThemeToDeck(deck, midnight).slides
  expect(first?.background).toEqual({ type: 'solid', color: '#0f172a' })
  expect(first?.elements).toMatchObject([
    { paragraphs: [{ runs: [{ bold: true, fontSize: 54, color: '#f8fafc' }] }] },
    { paragraphs: [{ runs: [{ fontSize: 26, color: '#cbd5e1' }] }] },
    own,
  ])
  const mine = (color: string) => ({ ...text('t', 'Mine'), paragraphs: [{ runs: [{ text: 'Mine', color }] }] })
  const [restyled] = changeTheme({ ...deck, slides: [slide([mine('#1c1917'), mine('#ff0000'), mine('#6d5dfc')])] }, midnight).slides
  expect(restyled?.elements).toMatchObject([mine(midnight.textColor), mine('#ff0000'), mine(midnight.accent)])
  // White on a bar of its own colour is white there in every theme.
  const bar = { ...shape('bar', 0, 0), w: 900, h: 900, z: 0 }
  const dressed = changeTheme({ ...deck, theme: 'bold', slides: [slide([bar, mine('#ffffff')])] }, midnight).slides
  expect(dressed[0]?.elements).toMatchObject([bar, mine('#ffffff')])
  expect([resolveTheme('none'), resolveTheme(undefined)]).toEqual([BUILTIN_THEMES[0], BUILTIN_THEMES[0]])
})

test('another layout moves what is there and leaves no empty boxes behind', () => {
  const theme = resolveTheme(null)
  const start = slide([...layoutPlaceholders('two-content', theme), shape('mine', 5, 5)])
  const filled = { ...start, elements: start.elements.map((one, at) => (at < 2 ? withPlainText(one as TextElement, `t${at}`) : one)) }
  const next = applyLayout(filled, 'title', theme)
  expect(next.elements.map((one) => words(one) ?? one.id)).toEqual(['t0', 't1', 'mine'])
  expect(next.elements[0]).toMatchObject({ x: 140, y: 250, w: 1000, h: 140 })
  expect(applyLayout(slide([]), 'nonsense', theme).elements).toHaveLength(2)
})

test.each([
  [['Hello ', 'world'], [[4, 8]], 'X', ['HellX', 'rld']],
  [['ab', 'cd'], [[0, 4]], '', ['']],
  [['ab', 'cd'], [[2, 2]], '-', ['ab-', 'cd']],
  [['ab', 'cd'], [[2, 3]], '-', ['ab', '-d']],
  [
    ['cat cat'],
    [
      [0, 3],
      [4, 7],
    ],
    'dog',
    ['dog dog'],
  ],
])('replacing in %j at %j', (runs, ranges, replacement, expected) => {
  const given = runs.map((words) => ({ text: words }))
  const places = ranges.map(([start = 0, end = 0]) => ({ start, end }))
  expect(replaceInRuns(given, places, replacement).map((run) => run.text)).toEqual(expected)
})

test('typing keeps the look of all other words', () => {
  const element = text('t', '', {
    paragraphs: [{ runs: [{ text: 'One ' }, { text: 'bold', bold: true }] }, { runs: [{ text: 'last' }], listStyle: 'bullet' }],
  })
  expect(withPlainText(element, elementText(element))).toBe(element)
  const { paragraphs } = withPlainText(element, 'One bolder\nnew\nlast')
  expect(paragraphs).toEqual([
    { runs: [{ text: 'One ' }, { text: 'bolder', bold: true }] },
    { runs: [{ text: 'new' }] },
    element.paragraphs[1],
  ])
  fc.assert(fc.property(fc.string(), fc.string(), (a, b) => elementText(withPlainText(text('t', a), b)) === b))
})

test.each([
  ['a number after a line without one begins at 1', 'none number number', '1 2'],
  ['what lies deeper does not end a list', 'number >bullet >number number', '1 1 2'],
  ['another line does', 'number number none number', '1 2 1'],
])('%s', (_what, lines, expected) => {
  const paragraphs = lines.split(' ').map((line) => ({
    runs: [{ text: 'x' }],
    listStyle: line.replace('>', '') as 'number',
    bulletLevel: line.startsWith('>') ? 1 : 0,
  }))
  const numbers = paragraphs.map(({ listStyle }, at) => (listStyle === 'number' ? listNumber(paragraphs, at) : undefined))
  expect(numbers.filter(Boolean).join(' ')).toBe(expected)
})

test('a list that goes on from 4 says so in a text box too', () => {
  const item = (text: string) => ({ type: 'listItem', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] })
  const list = { type: 'orderedList', attrs: { start: 4 }, content: [item('Glaze'), item('Fire')] }
  const paragraphs = paragraphsOfNodes([list], resolveTheme('light'))
  expect(paragraphs.map(({ runs, listStyle }) => [runs[0]?.text, listStyle])).toEqual([
    ['4. Glaze', undefined],
    ['5. Fire', undefined],
  ])
})

test('behind a merged or empty cell, figures of a table stay in their columns', () => {
  const cell = (text: string, colspan = 1) => ({
    type: 'tableCell',
    attrs: { colspan },
    content: [{ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }],
  })
  const row = (...content: object[]) => ({ type: 'tableRow', content })
  const table = { type: 'table', content: [row(cell('Gate'), cell(''), cell('3,875.00')), row(cell('Balance', 2), cell('−2,634.50'))] }
  // Copied as a whole, or some cells of it.
  for (const nodes of [[table], table.content])
    expect(paragraphsOfNodes(nodes as never, resolveTheme('light')).map(({ runs }) => runs[0]?.text)).toEqual([
      'Gate\t\t3,875.00',
      'Balance\t\t−2,634.50',
    ])
})

test('words in a shape stand inside its outline, in a colour that can be read there', () => {
  const written = (more: Partial<ShapeElement>): ShapeElement => ({ ...shape('s', 0, 0, 200, 100), ...more })
  expect(wordInsets(written({ shape: 'ellipse', insets: { top: 0, right: 0, bottom: 0, left: 0 } }))).toEqual({
    top: 14.6,
    right: 29.3,
    bottom: 14.6,
    left: 29.3,
  })
  expect(wordInsets(written({ shape: 'triangle' }))).toMatchObject({ top: 54.8, left: 59.6 })
  expect(
    [{ type: 'solid', color: '#0f172a' } as const, { type: 'gradient', color: '#ffffff', color2: '#fef9c3' } as const, undefined].map(
      (fill) => shapeInk(fill ? { fill } : {}),
    ),
  ).toEqual(['#ffffff', '#1c1917', undefined])
  const words = { paragraphs: [{ runs: [{ text: 'Kiln & clay' }] }], fill: { type: 'solid', color: '#0f172a' } } as const
  expect(elementHtml(written(words as never))).toMatch(/color:#ffffff[^>]*>.*Kiln &amp; clay/)
  expect(docBodyToText('slides', { slides: [slide([written(words as never)])] })).toContain('Kiln & clay')
})

test('elements line up, spread out and change their order', () => {
  const three = [shape('a', 0, 0), shape('b', 50, 5), shape('c', 100, 0, 20)]
  const all = new Set(['a', 'b', 'c'])
  const xs = (elements: readonly SlideElement[]) => elements.map(({ x }) => x)
  expect(xs(alignElements(three, all, 'right'))).toEqual([110, 110, 100])
  expect(xs(distributeElements([shape('a', 0, 0), shape('b', 15, 0), shape('c', 100, 0)], all, 'h'))).toEqual([0, 50, 100])
  // A group stays as it is among itself.
  const grouped = [...three.slice(0, 2).map((element) => ({ ...element, groupId: 'g' })), three[2] as SlideElement]
  expect(xs(alignElements(grouped, all, 'right'))).toEqual([60, 110, 100])
  expect(xs(distributeElements(grouped, all, 'h'))).toEqual([0, 50, 100])
  expect(xs(alignElements(grouped, new Set(['a', 'b']), 'left'))).toEqual([0, 0, 100])
  const order = (elements: readonly SlideElement[]) =>
    inFront(elements)
      .map(({ id }) => id)
      .join('')
  const front = reorderElements(three, new Set(['a']), 'front')
  expect([
    order(front),
    order(reorderElements(three, new Set(['a']), 'forward')),
    order(reorderElements(front, new Set(['a']), 'backmost')),
    order(reorderElements(three, new Set(['a', 'b']), 'forward')),
    order(reorderElements(three, new Set(['c']), 'back')),
  ]).toEqual(['bca', 'bac', 'abc', 'cab', 'acb'])
  const copies = copyElements(
    [
      { ...shape('a', 0, 0), groupId: 'g' },
      { ...shape('b', 0, 0), groupId: 'g' },
    ],
    three,
    { x: 20, y: 20 },
  )
  expect([copies[0]?.groupId === copies[1]?.groupId, copies[0]?.groupId === 'g', copies[0]?.x, copies[0]?.z]).toEqual([true, false, 20, 11])
})

test('a copy lies a little aside, and never leaves the page by it', () => {
  const shift = (x: number, y: number, w: number, h: number) => Object.values(besides({ x, y, w, h }, { w: 800, h: 600 }))
  expect([shift(10, 10, 100, 50), shift(700, 550, 100, 50)]).toEqual([
    [20, 20],
    [-20, -20],
  ])
  // A picture that runs over both edges, and something from a far larger page.
  expect([shift(-15, 0, 830, 600), shift(900, 700, 900, 20)]).toEqual([
    [0, 0],
    [-900, -120],
  ])
})

test('a line keeps its direction', () => {
  const line: SlideElement = { id: 'l', type: 'line', x: 100, y: 100, w: 50, h: 0, z: 1, x2: 150, y2: 40 }
  expect(moveElement(line, 10, 10)).toMatchObject({ x: 110, y: 110, x2: 160, y2: 50 })
  // It runs up to the right, so its lower left corner is where it begins.
  expect(resizeElement(line, { x: 100, y: 40, w: 100, h: 30 })).toMatchObject({ x: 100, y: 70, x2: 200, y2: 40 })
  expect(boundsOf([line])).toEqual({ x: 100, y: 40, w: 50, h: 60 })
})

test('what a deck lacks for those who do not see it', () => {
  const picture = { ...shape('i', 0, 0), type: 'image', src: 'x', alt: ' ' } as unknown as SlideElement
  const titled = slide([text('t', 'Title', { styleRole: 'title' })])
  const issues = checkDeckAccessibility({ slides: [titled, slide([picture]), slide([]), slide([text('x', 'y')])] })
  expect(issues.map(({ message }) => message.split(' — ')[0])).toEqual(['1 image missing alt text', 'Slides 2, 4 have no title text'])
  expect(checkDeckAccessibility({ slides: [titled] })).toEqual([])
})

test('every starter fits on a slide of every theme', () => {
  for (const theme of BUILTIN_THEMES) {
    for (const starter of STARTER_SLIDES) {
      const elements = starter.build(theme)
      expect(elements.every(({ x, y, w, h }) => x >= 0 && y >= 0 && x + w <= 1280 && y + h <= 720)).toBe(true)
      expect(new Set(elements.map(({ id }) => id)).size).toBe(elements.length)
    }
  }
  expect(findStarterSlide('cover')?.build(resolveTheme('midnight'))[0]).toMatchObject({ fill: { color: '#38bdf8' } })
})

test.each([
  ['#0f172a', '#ffffff'],
  ['#fdfaf3', '#1c1917'],
  ['url(x)', '#1c1917'],
])('words on a slide of the colour %s are %s', (color, ink) => {
  expect(slideInk({ background: { type: 'solid', color } }, resolveTheme('ombri-default'))).toBe(ink)
})

test('something new stands beside the words of a slide, and smaller where that helps', () => {
  const text = (y: number, h: number, count: number): SlideElement => ({
    ...{ id: `${y}`, z: 1, type: 'text', x: 80, y, w: 1120, h },
    paragraphs: Array.from({ length: count }, () => ({ runs: [{ text: 'Words', fontSize: 26 }] })),
  })
  const page = { w: 1280, h: 720 }
  const chart = { w: 640, h: 380 }
  expect(freePlace(page, [], chart)).toEqual({ x: 320, y: 170, ...chart })
  // The box of the list is high, its two lines are not.
  const place = freePlace(page, [text(40, 80, 1), text(150, 500, 2)], chart)
  expect(place).toMatchObject({ x: 320, ...chart })
  expect(place?.y).toBeGreaterThanOrEqual(240)
  expect(freePlace(page, [text(40, 80, 1), text(150, 500, 6)], chart)).toMatchObject({ w: 416, h: 247 })
  expect(freePlace(page, [text(40, 640, 17)], chart)).toBeNull()
})
