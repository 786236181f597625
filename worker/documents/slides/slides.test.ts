// What a deck keeps on its way to PowerPoint and back.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { strFromU8, unzipSync } from 'fflate'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { readSlides } from './read.ts'
import { writeSlides } from './write.ts'

let square = ''
beforeAll(async () => {
  const png = await sharp({ create: { width: 400, height: 100, channels: 3, background: 'teal' } })
    .webp()
    .toBuffer()
  square = `data:image/webp;base64,${png.toString('base64')}`
})

const box = { x: 640, y: 360, w: 320, h: 180, z: 1 }
const deck = (elements: object[], more: object = {}) =>
  migrateSlidesBody({
    schemaVersion: 2,
    theme: 'midnight',
    slides: [{ id: 's', schemaVersion: 2, elements: elements.map((element, at) => ({ id: `e${at}`, ...box, ...element })), ...more }],
  })
async function slideOf(elements: object[], more?: object): Promise<string> {
  const parts = unzipSync(await writeSlides({ deck: deck(elements, more), title: 'T', files: {} }))
  return strFromU8(parts['ppt/slides/slide1.xml'] ?? new Uint8Array())
}
const text = (...paragraphs: object[]): Partial<SlideElement> => ({ type: 'text', paragraphs }) as never

test('text boxes: one paragraph for its runs, sizes in points, colours in full', async () => {
  const xml = await slideOf([
    text(
      {
        runs: [
          { text: 'Doors ', bold: true, fontSize: 26 },
          { text: 'at 11\u0001', color: '#fff' },
        ],
        align: 'center',
        listStyle: 'bullet',
      },
      { runs: [{ text: '' }] },
      { runs: [{ text: 'End', color: 'rgb(255, 0, 16)' }] },
    ),
  ])
  const paragraphs = xml.match(/<a:p>[\s\S]*?<\/a:p>/g) ?? []
  expect(paragraphs).toHaveLength(3)
  expect(paragraphs[0]?.match(/<a:pPr/g)).toHaveLength(1)
  expect(paragraphs[0]?.match(/<a:buChar/g)).toHaveLength(1)
  expect(paragraphs[0]).toMatch(/algn="ctr"[\s\S]*sz="1950"[\s\S]*>Doors <[\s\S]*"FFFFFF"[\s\S]*>at 11</i)
  expect(paragraphs[2]).toMatch(/"FF0010"/i)
  expect(xml).toMatch(/<a:off x="6095\d{3}" y="3429000"\/>/)
})

test.each([
  ['contain', {}, [320, 80]],
  ['cover', { fit: 'cover' }, [320, 180]],
  ['cropped', { crop: { l: 0.5, t: 0, r: 0, b: 0 } }, [320, 180]],
])('a picture that is %s keeps its proportions', async (_, more, size) => {
  const xml = await slideOf([{ type: 'image', src: square, ...more }])
  const [, cx, cy] = /<p:pic>[\s\S]*?<a:ext cx="(\d+)" cy="(\d+)"/.exec(xml) ?? []
  expect([Number(cx) / 9525, Number(cy) / 9525].map(Math.round)).toEqual(size)
})

test('shapes, lines, charts and tables arrive; one shadow does not grow from shape to shape', async () => {
  const gradient = { type: 'gradient', color: '#0ea5e9', color2: '#fff' }
  const xml = await slideOf(
    [
      ...['rect', 'ellipse', 'triangle'].map((shape) => ({ type: 'shape', shape, fill: gradient, shadow: 'sm' })),
      { type: 'line', x: 300, y: 300, x2: 100, y2: 400, w: 0, h: 0, stroke: '#123', arrowEnd: true },
      { type: 'chart', chart: { type: 'scatter', data: { categories: ['a'], series: [{ name: '', values: [Number.NaN] }] } } },
      { type: 'table', headerRow: true, fontSize: 20, cells: [['Item', 'Cost'], ['Clay']] },
      { type: 'widget', widgetId: 'x' },
    ],
    { notes: 'Speak slowly' },
  )
  expect(xml.match(/0EA5E9/gi)).toHaveLength(3)
  expect(new Set(xml.match(/blurRad="\d+"/g)).size).toBe(1)
  expect(xml).toMatch(/flipH="1"[\s\S]*112233[\s\S]*triangle/)
  expect(xml).toMatch(/sz="1200"[\s\S]*Item/)
  expect(xml).toContain('Embedded work widget')
})

test('a deck comes back with everything in its place', async () => {
  const gone = { type: 'widget', widgetId: 'x' }
  const shown = [
    {
      type: 'shape',
      shape: 'roundRect',
      fill: { type: 'solid', color: '#0ea5e9' },
      border: { color: '#112233', width: 3, style: 'solid' },
    },
    { type: 'line', x: 300, y: 400, w: 0, h: 0, x2: 100, y2: 300, stroke: '#112233', strokeWidth: 4, arrowEnd: true },
    {
      type: 'text',
      rotation: 15,
      vAlign: 'middle',
      ...text(
        { runs: [{ text: 'a', bold: true, color: '#ff0010', fontSize: 26 }, { text: 'b\u00a0' }], align: 'right' },
        { runs: [{ text: '' }] },
        { runs: [{ text: 'c' }] },
      ),
    },
    { type: 'image', src: square, alt: 'Sea' },
    {
      type: 'table',
      headerRow: true,
      cells: [
        ['Item', 'Cost'],
        ['Clay', '£ 4'],
      ],
    },
    {
      type: 'chart',
      chart: {
        type: 'bar',
        title: 'Sales',
        stacked: true,
        data: { categories: ['Jan', 'Feb'], series: [{ name: 'A', values: [1, 2.5] }] },
      },
    },
  ]
  const file = await writeSlides({ deck: deck([...shown, gone], { notes: 'Speak\nslowly' }), title: 'T', files: {} })
  const { body, skippedShapes } = readSlides(file)
  expect(skippedShapes).toBe(0)
  const [slide] = body.slides
  expect(slide).toMatchObject({ notes: 'Speak\nslowly', background: { type: 'solid', color: '#0f172a' } })
  const [shape, line, words, picture, table, chart] = slide?.elements ?? []
  expect(shape).toMatchObject({ ...box, ...shown[0], z: 10 })
  expect(line).toMatchObject({ x: 300, y: 400, x2: 100, y2: 300, stroke: '#112233', arrowEnd: true })
  expect(words).toMatchObject({ ...box, rotation: 15, vAlign: 'middle', fontFamily: 'Inter', z: 12 })
  expect((words as { paragraphs: unknown[] }).paragraphs).toMatchObject([
    { align: 'right', runs: [{ text: 'a', bold: true, color: '#ff0010', fontSize: 26 }, { text: 'b\u00a0' }] },
    { runs: [{ text: '' }] },
    { runs: [{ text: 'c' }] },
  ])
  expect(picture).toMatchObject({ x: 640, y: 410, w: 320, h: 80, alt: 'Sea', src: expect.stringMatching(/^data:image\/png;base64,/) })
  expect(table).toMatchObject({
    headerRow: true,
    cells: [
      ['Item', 'Cost'],
      ['Clay', '£ 4'],
    ],
  })
  expect(chart).toMatchObject({ chart: (shown[5] as { chart: object }).chart })
})

const SAMPLES = new URL('../../../../shared/office-suite/pptx/', import.meta.url)
test.skipIf(!existsSync(SAMPLES))('files that others wrote can be read', () => {
  const empty = readdirSync(SAMPLES).filter((name) => !readSlides(readFileSync(new URL(name, SAMPLES))).body.slides.length)
  expect(empty).toEqual([])
})
