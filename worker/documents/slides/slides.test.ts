// What a deck keeps on its way to PowerPoint and back.
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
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
  expect(xml).toMatch(/sz="1500"[\s\S]*Item/)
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
      shadow: 'md',
      cornerRadius: 40,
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
    { type: 'image', src: square, alt: 'Sea', cornerRadius: 20, border: { color: '#112233', width: 4, style: 'dashed' } },
    {
      type: 'table',
      headerRow: true,
      accent: '#aabbcc',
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
  const drawn = Object.entries(unzipSync(file)).find(([name]) => /charts\/chart\d+\.xml$/.test(name))
  expect(strFromU8(drawn?.[1] ?? new Uint8Array()), 'all bars of a series have its colour').toMatch(/<c:ser>(?!.*<c:dPt>)/s)
  const { body, skippedShapes } = readSlides(file)
  expect(skippedShapes).toBe(0)
  const [slide] = body.slides
  expect(slide).toMatchObject({ notes: 'Speak\nslowly', background: { type: 'solid', color: '#0f172a' } })
  const [shape, line, words, picture, table, chart] = slide?.elements ?? []
  expect(shape).toMatchObject({ ...box, ...shown[0], z: 10 })
  expect(line).toMatchObject({ x: 300, y: 400, x2: 100, y2: 300, stroke: '#112233', arrowEnd: true })
  expect(words).toMatchObject({ ...box, rotation: 15, vAlign: 'middle', fontFamily: 'Inter, sans-serif', z: 12 })
  expect((words as { paragraphs: unknown[] }).paragraphs).toMatchObject([
    { align: 'right', runs: [{ text: 'a', bold: true, color: '#ff0010', fontSize: 26 }, { text: 'b\u00a0' }] },
    { runs: [{ text: '' }] },
    { runs: [{ text: 'c' }] },
  ])
  expect(picture).toMatchObject({ x: 640, y: 410, w: 320, h: 80, alt: 'Sea', src: expect.stringMatching(/^data:image\/png;base64,/) })
  expect(picture).toMatchObject({ border: { color: '#112233', width: 4, style: 'dashed' } })
  expect(table).toMatchObject({
    headerRow: true,
    accent: '#aabbcc',
    cells: [
      ['Item', 'Cost'],
      ['Clay', '£ 4'],
    ],
  })
  expect(chart).toMatchObject({ chart: (shown[5] as { chart: object }).chart })
})

test('groups stay groups where that changes nothing of the look', async () => {
  const look = { type: 'shape', shape: 'rect', fill: { type: 'solid', color: '#0ea5e9' }, y: 100, w: 80, h: 200 }
  const bar = (x: number, z: number, groupId?: string) => ({ ...look, x, z, groupId })
  const gone = { type: 'image', src: 'gone', z: 0 }
  // One lies beside the first group; another covers half of the second one, and is covered by the rest.
  const shown = [gone, bar(100, 1, 'a'), bar(900, 2), bar(200, 3, 'a'), bar(300, 4, 'a'), bar(600, 5, 'b'), bar(640, 6), bar(680, 7, 'b')]
  const file = await writeSlides({ deck: deck(shown), title: 'T', files: {} })
  const elements = readSlides(file).body.slides[0]?.elements ?? []
  const [own] = elements.flatMap(({ groupId }) => groupId ?? [])
  expect(elements.map(({ x, groupId }) => [x, groupId])).toEqual([
    [900, undefined],
    ...[100, 200, 300].map((x) => [x, own]),
    ...[600, 640, 680].map((x) => [x, undefined]),
  ])
  const xml = strFromU8(unzipSync(file)['ppt/slides/slide1.xml'] ?? new Uint8Array())
  const ids = [...xml.matchAll(/cNvPr id="(\d+)"/g)].map(([, id]) => id)
  expect(new Set(ids).size).toBe(ids.length)
})

const NAMES =
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:r="r"'
const INCH = 914_400
const frame = (x: number, y: number, w: number, h: number, more = '') =>
  `<a:xfrm ${more}><a:off x="${x * INCH}" y="${y * INCH}"/><a:ext cx="${w * INCH}" cy="${h * INCH}"/></a:xfrm>`
const held = (place: string, inside = '', text = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr id="1" name=""/><p:nvPr>${place}</p:nvPr></p:nvSpPr><p:spPr>${inside}</p:spPr><p:txBody><a:bodyPr/>${text}</p:txBody></p:sp>`
const said = (text: string, look = '', paragraph = '') => `<a:p>${paragraph}<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r></a:p>`
const form = (preset: string, place: string, color = 'FF0000') =>
  held('', `${place}<a:prstGeom prst="${preset}"/><a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`)

/** A deck as other programs write it: what a slide leaves out, its layout says. */
function foreignDeck({ width, slide, layout = '' }: { width: number; slide: string; layout?: string }): Uint8Array {
  const page = (kind: string, inside: string) => `<p:${kind} ${NAMES}><p:cSld><p:spTree>${inside}</p:spTree></p:cSld></p:${kind}>`
  const leads = (target: string) => `<Relationships><Relationship Id="r1" Target="${target}"/></Relationships>`
  const parts = {
    'ppt/presentation.xml': `<p:presentation ${NAMES}><p:sldSz cx="${width * INCH}" cy="${7.5 * INCH}"/></p:presentation>`,
    'ppt/slides/slide1.xml': page('sld', slide),
    'ppt/slides/_rels/slide1.xml.rels': leads('../slideLayouts/slideLayout1.xml'),
    'ppt/slideLayouts/slideLayout1.xml': page('sldLayout', layout),
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, part]) => [name, strToU8(part)])))
}

test('columns, groups, arrows and words look as they did, also on a narrower paper', () => {
  const group = `<p:grpSp><p:grpSpPr>${frame(6, 4, 2, 1).replace('</a:xfrm>', `<a:chOff x="0" y="0"/><a:chExt cx="${4 * INCH}" cy="${2 * INCH}"/></a:xfrm>`)}</p:grpSpPr>${form('ellipse', frame(2, 0, 2, 2))}${form('chevron', frame(0, 0, 2, 2))}</p:grpSp>`
  const line = `<p:cxnSp><p:spPr>${frame(1, 5, 2, 1, 'rot="5400000"')}<a:ln><a:solidFill><a:srgbClr val="00FF00"/></a:solidFill><a:tailEnd type="triangle"/></a:ln></p:spPr></p:cxnSp>`
  const file = foreignDeck({
    width: 10,
    layout:
      held('<p:ph type="title"/>', frame(1, 0.5, 8, 1)) +
      held('<p:ph idx="1"/>', frame(1, 2, 4, 2)) +
      held('<p:ph idx="2"/>', frame(5, 2, 4, 2)),
    slide:
      held('<p:ph type="title"/>', '', said('Where we stand', 'i="1" sz="4000"')) +
      held('<p:ph idx="1"/>', '', said('left') + said('deeper', '', '<a:pPr lvl="1"/>')) +
      held('<p:ph idx="2"/>', '', said('right')) +
      form('heart', frame(0, 6, 1, 1), '0000FF') +
      group +
      line,
  })
  const { body, skippedShapes } = readSlides(file)
  const [title, left, right, box, ellipse, chevron, arrow] = body.slides[0]?.elements ?? []
  // 96 to the inch, and 160 left free on both sides.
  expect(title).toMatchObject({
    styleRole: 'title',
    x: 266,
    paragraphs: [{ runs: [{ text: 'Where we stand', italic: true, fontSize: 53 }] }],
  })
  expect([left?.x, right?.x]).toEqual([266, 650])
  expect(left).toMatchObject({ paragraphs: [{ runs: [{ text: 'left' }] }, { bulletLevel: 1, runs: [{ text: 'deeper' }] }] })
  expect([box, skippedShapes]).toMatchObject([{ type: 'shape', shape: 'rect', fill: { color: '#0000ff' } }, 1])
  expect(ellipse).toMatchObject({ type: 'shape', shape: 'ellipse', x: 832, y: 384, w: 96, h: 96 })
  const outline = { path: 'M0 0L48 0L96 48L48 96L0 96L48 48Z', w: 96, h: 96 }
  expect(chevron).toMatchObject({
    type: 'shape',
    x: 736,
    y: 384,
    w: 96,
    h: 96,
    groupId: ellipse?.groupId,
    fill: { color: '#ff0000' },
    outline,
  })
  expect(arrow).toMatchObject({ type: 'line', x: 400, y: 432, x2: 304, y2: 624, arrowEnd: true })
})

test('words stand in the shape that holds them, on both ways', async () => {
  const ellipse = {
    type: 'shape',
    shape: 'ellipse',
    fill: { type: 'solid', color: '#0ea5e9' },
    vAlign: 'bottom',
    insets: { top: 4, right: 30, bottom: 8, left: 0 },
    ...text({
      align: 'center',
      runs: [
        { text: 'Glaze ', fontSize: 24 },
        { text: 'twice', bold: true, color: '#ff0010', fontSize: 32 },
      ],
    }),
  }
  const [shape, ...others] =
    readSlides(await writeSlides({ deck: deck([{ ...ellipse, type: 'shape' }]), title: 'T', files: {} })).body.slides[0]?.elements ?? []
  expect([shape, others]).toMatchObject([{ ...box, ...ellipse, type: 'shape', z: 10 }, []])

  const filled = `${frame(1, 1, 3, 1)}<a:prstGeom prst="rect"/><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>`
  const written = (wrap: string) =>
    held('', filled, said('A sentence that is longer than its box')).replace('<a:bodyPr/>', `<a:bodyPr wrap="${wrap}"/>`)
  const typesOf = (slide: string) => readSlides(foreignDeck({ width: 13.333, slide })).body.slides[0]?.elements.map(({ type }) => type)
  expect([typesOf(written('square')), typesOf(written('none'))]).toEqual([['shape'], ['shape', 'text']])
})

test('gradients and what shines through come back as they were', async () => {
  const shown = [
    { type: 'shape', shape: 'rect', fill: { type: 'gradient', color: '#0ea5e9', color2: '#ffee00', angle: 45 }, opacity: 0.4 },
    { ...text({ align: 'justify', runs: [{ text: 'DRAFT' }] }), opacity: 0.2 },
    { type: 'image', src: square, opacity: 0.5 },
    { type: 'line', x2: 700, y2: 400, stroke: '#112233', opacity: 0.5 },
    { type: 'shape', shape: 'rect', fill: { type: 'none' }, border: { color: '#112233', width: 4, style: 'dotted' } },
  ]
  const elements = readSlides(await writeSlides({ deck: deck(shown), title: 'T', files: {} })).body.slides[0]?.elements
  expect(elements).toMatchObject(shown.map(({ src: _, ...element }: { src?: string }) => element))
  expect(elements?.[2]).not.toHaveProperty('alt')
})

test('arrows and speech bubbles keep their form and their words on both ways', async () => {
  const filled = (preset: string, place: string, words: string) =>
    held('', `${place}<a:prstGeom prst="${preset}"/><a:solidFill><a:srgbClr val="FF0000"/></a:solidFill>`, said(words))
  const slide = filled('rightArrow', frame(1, 1, 2, 1, 'flipH="1"'), 'Back') + filled('wedgeEllipseCallout', frame(5, 1, 2, 1), 'Hot!')
  const { body } = readSlides(foreignDeck({ width: 13.333, slide }))
  const [arrow, bubble] = body.slides[0]?.elements ?? []
  // Pointing to the left, with a head as long as half of its height.
  expect(arrow).toMatchObject({
    shape: 'rect',
    outline: { path: 'M192 24L48 24L48 0L0 48L48 96L48 72L192 72Z' },
    paragraphs: [{ runs: [{ text: 'Back' }] }],
  })
  expect(bubble).toMatchObject({ shape: 'ellipse', paragraphs: [{ runs: [{ text: 'Hot!' }] }] })
  const back = readSlides(await writeSlides({ deck: body, title: 'T', files: {} })).body.slides[0]?.elements ?? []
  expect(back).toMatchObject([arrow, { ...bubble, shape: 'rect', outline: { w: 192, h: 96 } }])
  // Its arc has become curves that end where it did.
  const endsOf = (element: SlideElement | undefined) =>
    element?.type === 'shape' ? element.outline?.path.match(/[\d.]+ [\d.]+(?=L|Z)/g) : null
  expect(endsOf(back[1])).toEqual(endsOf(bubble))
})

test('numbers of lists, raised figures and what nobody should see or read on', () => {
  const item = (words: string, numbering: string, look = '') => said(words, look, `<a:pPr>${numbering}</a:pPr>`)
  const letters = '<a:buAutoNum type="alphaLcParenR" startAt="2"/>'
  const slide = held(
    '',
    frame(0, 0, 4, 4),
    item('two', letters) +
      item('three', letters) +
      item('first', '<a:buAutoNum type="arabicPeriod"/>') +
      item('23', '', 'baseline="30000"'),
  ).replace('>first', '>first</a:t></a:r><a:r><a:rPr strike="sngStrike"/><a:t>640')
  const comments = strToU8(`<p:cmLst ${NAMES}><p:cm/><p:cm/></p:cmLst>`)
  const parts = { ...unzipSync(foreignDeck({ width: 10, slide })), 'ppt/comments/comment1.xml': comments }
  const { body, notKept } = readSlides(zipSync(parts))
  const [box] = body.slides[0]?.elements ?? []
  const lines = box && 'paragraphs' in box ? box.paragraphs : undefined
  expect(lines?.map(({ runs, listStyle }) => [runs.map((run) => run.text).join(''), listStyle])).toEqual([
    ['b) two', 'none'],
    ['c) three', 'none'],
    ['first640', 'number'],
    ['²³', undefined],
  ])
  expect(notKept).toBe('1 struck-out text, 2 comments')
})

test('a numbered list comes back as one, and an item of two lines does not begin it anew', async () => {
  const linesOf = (file: Uint8Array) => {
    const [found] = readSlides(file).body.slides[0]?.elements ?? []
    const lines = found && 'paragraphs' in found ? found.paragraphs : undefined
    return lines?.map(({ runs, listStyle }) => [runs[0]?.text, listStyle])
  }
  const lines = ['one', '', 'two', '>in', 'three', 'no item', 'one'].map((line) => [line, line === 'no item' ? 'none' : 'number'])
  const given = lines.map(([line = '', listStyle]) => ({ runs: [{ text: line }], listStyle, bulletLevel: line.startsWith('>') ? 1 : 0 }))
  expect(linesOf(await writeSlides({ deck: deck([text(...given)]), title: 'T', files: {} }))).toEqual(lines)

  const item = (words: string) => said(words, '', '<a:pPr><a:buAutoNum type="arabicPeriod"/></a:pPr>')
  const broken = item('one').replace('</a:p>', '<a:br/><a:r><a:t>more</a:t></a:r></a:p>')
  expect(linesOf(foreignDeck({ width: 10, slide: held('', frame(0, 0, 4, 4), broken + item('two')) }))).toEqual([
    ['one', 'number'],
    ['more', 'none'],
    ['2. two', 'none'],
  ])
})

test('a tint and a shade are reckoned in light, as other programs do', () => {
  const shade = (change: string) =>
    form('rect', frame(0, 0, 1, 1), '4F81BD').replace('<a:srgbClr val="4F81BD"/>', `<a:srgbClr val="4F81BD">${change}</a:srgbClr>`)
  const { body } = readSlides(foreignDeck({ width: 10, slide: shade('<a:tint val="40000"/>') + shade('<a:shade val="50000"/>') }))
  expect(body.slides[0]?.elements.map((element) => element.type === 'shape' && element.fill)).toMatchObject([
    { color: '#d0d8e8' },
    { color: '#385d8a' },
  ])
})

test('a box that never breaks its lines has room for its words in any font', () => {
  const words = said('Opening hours', 'sz="2400"', '<a:pPr algn="ctr"/>')
  const boxOfWords = (wrap: string) => {
    const slide = held('', frame(4, 2, 1, 0.5), words).replace('<a:bodyPr/>', `<a:bodyPr wrap="${wrap}"/>`)
    const [box] = readSlides(foreignDeck({ width: 10, slide })).body.slides[0]?.elements ?? []
    return box ?? { x: 0, w: 0 }
  }
  const [broken, whole] = [boxOfWords('square'), boxOfWords('none')]
  expect(whole.w).toBeGreaterThan(2 * broken.w)
  expect(whole.x + whole.w / 2).toBeCloseTo(broken.x + broken.w / 2, -1)
})

test('merged and coloured cells, how their words look and the widths of columns come back', async () => {
  const merged = {
    type: 'table',
    cells: [
      ['Both', '', 'c'],
      ['d', 'e', 'f'],
    ],
    merges: [{ r: 0, c: 0, rows: 1, cols: 2 }],
    fills: { '1,2': '#ffcc00' },
    looks: {
      '0,2': { align: 'right' },
      '1,0': { bold: true, color: '#c00000' },
      '1,1': { italic: true, underline: true, align: 'center' },
    },
    columnWidths: [1, 1, 2],
  }
  const { body } = readSlides(await writeSlides({ deck: deck([merged]), title: 'T', files: {} }))
  const [table] = body.slides[0]?.elements ?? []
  expect(table).toMatchObject({ cells: merged.cells, merges: merged.merges })
  expect(table).toHaveProperty('looks', merged.looks)
  if (table?.type !== 'table') throw new Error('The table is gone.')
  expect(table.fills?.['1,2']?.toLowerCase()).toBe('#ffcc00')
  const [first = 0, , last = 0] = table.columnWidths ?? []
  expect(last / first).toBeCloseTo(2, 1)
})
