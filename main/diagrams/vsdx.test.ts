import { strToU8, zipSync } from 'fflate'
import { describe, expect, test } from 'vitest'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { importVsdx, parseVsdx, shapeFromMaster } from './vsdx.ts'

const cells = (values: Record<string, number | string>) =>
  Object.entries(values)
    .map(([name, value]) => `<Cell N='${name}' V='${value}'/>`)
    .join('')
const shape = (id: string, values: Record<string, number | string>, more = '', master = '2') =>
  `<Shape ID='${id}' Type='Shape' Master='${master}'>${cells(values)}${more}</Shape>`
const drawing = (...pages: string[]) =>
  Object.fromEntries([
    ['visio/masters/masters.xml', `<Masters><Master ID='2' Name='x' NameU='Process'/><Master ID="4" NameU="Start&#47;End"/></Masters>`],
    ['visio/pages/pages.xml', `<?xml version='1.0'?><Pages><Page ID='0' NameU='Page-1' Name='Sales &amp; more'/></Pages>`],
    ['visio/pages/_rels/page1.xml.rels', '<Relationships/>'],
    ...pages.map((page, i) => [`visio/pages/page${[1, 10, 2][i]}.xml`, `<PageContents><Shapes>${page}</Shapes></PageContents>`] as const),
  ])
const pack = (parts: Record<string, string>, quote = "'") =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([name, text]) => [name, strToU8(text.replaceAll("'", quote))])))

const boxes = { a: { PinX: 2, PinY: 3, Width: 1.5, Height: 0.75 }, b: { PinX: 2, PinY: 1, Width: 0.1 } }

test.each(["'", '"'])('shapes and connectors, with attributes in %s', async (quote) => {
  const page =
    shape(
      '1',
      boxes.a,
      `<Text><cp IX='0'/>Take  the <fld>order</fld>\n</Text><Shapes>${shape('9', boxes.b, '<Text>inner</Text>')}</Shapes>`,
    ) +
    shape('3', boxes.b, '', '4') +
    shape('5', { BeginX: 1, EndX: 2, PinX: 1, PinY: 1 }, '<Text>yes</Text>') +
    shape('6', { PinY: 1 }) +
    `</Shapes><Connects><Connect FromSheet='5' FromCell='EndX' ToSheet='3'/><Connect FromSheet='5' FromCell='BeginX' ToSheet='1'/><Connect FromSheet='7' FromCell='BeginX' ToSheet='1'/></Connects><Shapes>`
  const result = await parseVsdx(pack(drawing(page), quote))
  expect(result).toEqual({
    ok: true,
    title: 'Sales & more',
    body: {
      version: 1,
      nodes: [
        { id: 'p0_1', x: 40, y: 40, label: 'Take the order', shape: 'process', color: '#2563eb', width: 144, height: 72 },
        { id: 'p0_3', x: 100, y: 244, label: '', shape: 'terminator', color: '#2563eb', width: 24, height: 48 },
      ],
      edges: [{ id: 'p0_5_e0', source: 'p0_1', target: 'p0_3', label: 'yes', style: 'solid' }],
      viewport: { x: 0, y: 0, zoom: 1 },
    },
  })
})

test('pages follow each other in order, 80 apart', async () => {
  const result = await parseVsdx(pack(drawing(shape('1', boxes.a), shape('10', boxes.a), shape('2', boxes.a))))
  expect(result.ok && result.body.nodes.map(({ id, y }) => [id, y])).toEqual([
    ['p0_1', 40],
    ['p1_2', 192],
    ['p2_10', 344],
  ])
})

test.each([
  ['Decision', 'decision'],
  ['Start/End', 'terminator'],
  ['Data', 'data'],
  ['Data store', 'database'],
  ['On-page reference', 'circle'],
  ['Sub-process', 'process'],
  ['Legend', 'process'],
  ['Weekend', 'process'],
])('the stencil shape %s', (master, expected) => {
  expect(shapeFromMaster(master)).toBe(expected)
})

describe('refuses', () => {
  test.each<[string, Uint8Array, string | RegExp]>([
    ['a text file', strToU8('hello'), /^Could not read that Visio file: The file is not an archive/],
    ['an archive without pages', pack({ 'word/document.xml': '<w/>' }), 'No Visio pages found in that file.'],
    [
      'pages with connectors only',
      pack(drawing(shape('1', { BeginX: 1, PinX: 1, PinY: 1 }))),
      'That Visio file has no shapes we can import.',
    ],
    ['a part that unpacks to 70 MB', pack({ 'visio/pages/page1.xml': ' '.repeat(70 * 1024 * 1024) }), /larger than 64 MB/],
  ])('%s', async (_, file, sentence) => {
    const result = await parseVsdx(file)
    expect(result.ok ? 'opened' : result.error).toMatch(sentence)
  })
})

test('a cancelled question imports nothing', async () => {
  setPlatform(createStandInPlatform())
  expect(await importVsdx()).toEqual({ ok: false })
})
