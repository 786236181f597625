import { DOMParser } from '@xmldom/xmldom'
import { expect, test } from 'vitest'
import type { DrawGroup, DrawNode, DrawPathObject, DrawText } from '../doc/types.ts'
import { factsOf } from '../geometry/facts.ts'
import { pathToSvgD } from '../geometry/path.ts'
import { parseCssColor } from './colours.ts'
import { isSafeValue } from './fallbacks.ts'
import { drawsTooMuch } from './growth.ts'
import { buildImportedDrawing, importSvgText, rasteriseImportFallbacks, type SvgImportOptions } from './importSvg.ts'
import { parseSvgLength } from './lengths.ts'
import { gradientToV1 } from './older.ts'
import { parseSvgPathData } from './pathData.ts'
import { decodeSvgBytes, sanitizeSvgText } from './safety.ts'
import { parseSvgTransform } from './transforms.ts'
import type { XmlNode } from './tree.ts'

const parse = (text: string) => {
  const errorHandler = (level: string, message: string) => {
    if (level !== 'warning') throw new Error(message)
  }
  return new DOMParser({ errorHandler }).parseFromString(text, 'text/xml') as unknown as XmlNode
}
const read = (inner: string, options: Partial<SvgImportOptions> = {}, root = 'width="200" height="100"') => {
  let count = 0
  const text = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" ${root}>${inner}</svg>`
  return importSvgText(text, parse, { mode: 'import', newId: (prefix) => `${prefix}-${++count}`, ...options })
}
const nodes = (inner: string, options?: Partial<SvgImportOptions>): readonly DrawNode[] =>
  read(inner, options).layers.flatMap((layer) => layer.nodes)
const first = <Kind extends DrawNode = DrawPathObject>(inner: string) => nodes(inner)[0] as Kind
const box = (node: DrawNode) => {
  const { h = 0, w = 0, x = 0, y = 0 } = factsOf(node).bounds ?? {}
  return [x, y, w, h].map((value) => Math.round(value * 100) / 100)
}

test('values are read as browsers read them, and nothing else is', () => {
  const colours = [
    '#ABC',
    '#abcd',
    '#12345',
    'rgb(255 0 0 / 50%)',
    'rgba(0, 0, 0, 2)',
    'hsl(120, 100%, 50%)',
    'rebeccapurple',
    'currentColor',
  ]
  expect(colours.map((text) => parseCssColor(text)).map((found) => found && `${found.hex} ${Math.round(found.alpha * 100)}`)).toEqual([
    ...['#aabbcc 100', '#aabbcc 87', undefined, '#ff0000 50', '#000000 100', '#00ff00 100', '#663399 100', undefined],
  ])
  const context = { vw: 200, vh: 100, fontSize: 10 }
  expect(['12pt', '50%', '2em', '1e8', 'auto'].map((text) => parseSvgLength(text, 'x', context))).toEqual([
    16,
    100,
    20,
    undefined,
    undefined,
  ])
  const transforms = ['translate(10px, 5px)', 'rotate(0.25turn)', 'Rotate(3)', 'rotate(1 2)', 'scale(2,)']
  expect(transforms.map((text) => parseSvgTransform(text)?.map((value) => Math.round(value)))).toEqual([
    [1, 0, 0, 1, 10, 5],
    [0, 1, -1, 0, 0, 0],
    undefined,
    undefined,
    [2, 0, 0, 2, 0, 0],
  ])
})

test('path data is read up to its first error', () => {
  const cases: [data: string, path: string, error?: string][] = [
    ['M10 10 20 20 30 30', 'M 10 10 L 20 20 L 30 30'],
    ['m 10 10 l 5 0 z l 1 1', 'M 10 10 L 15 10 Z M 10 10 L 11 11'],
    ['M 0 0 L 10 0 L 0 0 Z', 'M 0 0 L 10 0 Z'],
    ['M0 0h10v10H0z', 'M 0 0 L 10 0 L 10 10 L 0 10 Z'],
    ['M0,0 C 0,0 10,10', '', 'bad numbers for "C"'],
    ['M 0 0 L 1e8 0', '', 'a coordinate is out of range'],
    ['L 10 10', '', 'path data must start with a move'],
    ['M0 0 L10 10 Z 5 5', 'M 0 0 L 10 10 Z', 'numbers after a close'],
    ['M0 0a5 5 0 1110 0', 'M 0 0 C 0 -2.761 2.239 -5 5 -5 C 7.761 -5 10 -2.761 10 0'],
  ]
  for (const [data, path, error] of cases) {
    const found = parseSvgPathData(data)
    expect([pathToSvgD(found.path), found.error], data).toEqual([path, error])
  }
  expect(parseSvgPathData(`M0 0${'L1 1'.repeat(50)}`, 10).error).toBe('too many points')
})

test('rules of style sheets, attributes and important ones hold in their order', () => {
  const style =
    '<style>rect, circle:hover { fill: red } g > rect.a { fill: lime } .b { fill: blue !important } @media all { rect { fill: pink } }</style>'
  const fills = (inner: string) => (first<DrawPathObject>(`${style}${inner}`).fill as { color: string }).color
  const rect = (more = '') => `<rect width="9" height="9" fill="gray" ${more}/>`
  expect(fills(rect())).toBe('#ff0000')
  expect(fills(rect('style="fill:teal"'))).toBe('#008080')
  expect(fills(rect('class="b" style="fill:teal"'))).toBe('#0000ff')
  const group = first<DrawGroup>(`${style}<g>${rect('class="a"')}</g>`)
  expect(group.children[0]).toMatchObject({ fill: { color: '#00ff00' } })
  expect(read(`${style}${rect()}`).report.lines()).toEqual(['1 CSS rule uses a selector OmbrixDraw does not evaluate and was skipped.'])
})

test('shapes keep their kinds, strokes and gradients', () => {
  expect(first('<rect width="40" height="20" rx="5"/>')).toMatchObject({ shapeKind: 'roundRect', cornerRadius: 5 })
  expect(first('<rect width="40" height="20" rx="5" transform="scale(2 1)"/>')).not.toHaveProperty('shapeKind')
  expect(first('<line x2="9" y2="9" stroke="red" stroke-width="2" transform="scale(3)"/>').stroke).toMatchObject({ width: 6 })
  expect(first('<path d="M0 0h9" stroke="red" stroke-dasharray="5"/>').stroke?.dash).toEqual([5, 5])
  const gradient =
    '<linearGradient id="g" gradientUnits="userSpaceOnUse" x1="50" x2="150"><stop/><stop offset="1" stop-color="red"/></linearGradient>'
  const painted = (more: string) => first(`${gradient}<rect x="50" width="100" height="10" ${more}/>`).fill
  expect(painted('fill="url(#g)"')).toMatchObject({ type: 'linear', from: { x: 0, y: 0 }, to: { x: 1, y: 0 } })
  expect(painted('fill="url(#none) lime"')).toMatchObject({ color: '#00ff00' })
  expect(painted('fill="url(#none)"')).toEqual({ type: 'none' })
  const marked = first<DrawGroup>(
    '<marker id="m" markerWidth="4" markerHeight="4" orient="auto"><rect width="4" height="4"/></marker><path d="M10 10H50" stroke="red" marker-start="url(#m)" marker-end="url(#m)"/>',
  )
  expect([marked.name, ...marked.children.map(box)]).toEqual(['Path with markers', [10, 10, 40, 0], [10, 10, 4, 4], [50, 10, 4, 4]])
})

test('what is used, clipped and nested lies where it is seen', () => {
  const symbol = '<symbol id="s" viewBox="0 0 10 10"><rect width="10" height="10"/></symbol>'
  expect(box(first(`${symbol}<use href="#s" x="20" y="5" width="50" height="50"/>`))).toEqual([20, 5, 50, 50])
  const clip = '<clipPath id="c" clipPathUnits="objectBoundingBox"><rect width="0.5" height="1"/></clipPath>'
  const clipped = first<DrawGroup>(`${clip}<rect x="10" width="80" height="40" transform="rotate(90)" clip-path="url(#c)"/>`)
  expect(clipped).toMatchObject({ clip: true, children: [{}, { name: 'Clipping path', fill: { type: 'none' } }] })
  expect(box(clipped.children[1] as DrawNode)).toEqual([-40, 10, 40, 40])
  expect(read('<g id="a"><use href="#a"/><rect width="1" height="1"/></g>').report.lines()).toEqual([
    '1 <use> refers to itself and was skipped.',
  ])
})

test('lines of text become one text, in the fonts that files name', () => {
  const [text] = nodes(
    '<text font-size="16" font-family="MyriadPro-BoldIt"><tspan x="5" y="20">One</tspan><tspan x="5" y="40">Two</tspan></text>',
  ) as [DrawText]
  expect(text).toMatchObject({ text: 'One\nTwo', lineHeight: 1.25, fontFamily: "'Myriad Pro'", fontWeight: 700, italic: true, x: 5, y: 4 })
  expect(first<DrawText>('<text x="100" font-size="10" text-anchor="middle">Hello</text>')).toMatchObject({
    w: 41,
    x: 79.5,
    align: 'center',
  })
  expect(first<DrawText>('<text transform="rotate(30)">a</text>').rotation).toBeCloseTo(30)
  expect(first<DrawText>('<text y="50" font-size="10" dominant-baseline="central">a</text>').y).toBeCloseTo(43.6)
})

test('a file opened by itself brings its page and its layers', () => {
  const page = '<rect width="100%" height="100%" fill="#eee"/>'
  const opened = read(`${page}<g id="Sky"><rect width="9" height="9"/></g><g style="display:none"><rect width="9" height="9"/></g>`, {
    mode: 'open',
  })
  const doc = buildImportedDrawing(opened, (prefix) => `${prefix}-made`)
  expect(doc.artboards[0]).toMatchObject({ w: 200, h: 100, background: { color: '#eeeeee' } })
  expect(doc.layers.map(({ name, visible }) => [name, visible])).toEqual([
    ['Sky', true],
    ['Layer 2', false],
  ])
  expect(read('', {}, 'width="200" viewBox="0 0 400 200"')).toMatchObject({ width: 200, height: 100 })
})

test('for a drawing in the older form groups are released and masks cut', () => {
  const inner = `<clipPath id="c"><rect width="50" height="50"/></clipPath><g opacity="0.5"><rect width="9" height="9" opacity="0.5"/><rect x="9" width="9" height="9"/></g>
    <g clip-path="url(#c)"><circle cx="50" cy="25" r="10"/><circle cx="25" cy="25" r="10"/><circle cx="90" cy="25" r="10"/></g>`
  const { layers, report } = read(inner, { structure: 'v1' })
  const made = layers[0]?.nodes as DrawPathObject[]
  expect(made.map(({ opacity, shapeKind }) => [opacity, shapeKind])).toEqual([
    [0.25, 'rect'],
    [0.5, 'rect'],
    [undefined, undefined],
    [undefined, 'ellipse'],
  ])
  expect(report.lines()).toEqual([
    expect.stringContaining('1 group had its opacity applied'),
    expect.stringContaining('1 shape was cut to its clipping mask'),
    expect.stringContaining('3 groups were released'),
  ])
  const linear = (from: number, to: number) => {
    let count = 0
    const stops = [0, 1].map((offset) => ({ offset, color: offset ? '#ffffff' : '#000000' }))
    const paint = gradientToV1({ type: 'linear', stops, from: { x: from, y: 0.5 }, to: { x: to, y: 0.5 } }, () => count++)
    return [paint.type === 'linear' && paint.stops.map(({ offset }) => offset), count]
  }
  expect([linear(0.25, 0.75), linear(-1, 2)]).toEqual([
    [[0, 0.25, 0.75, 1], 0],
    [[0, 1], 1],
  ])
})

test('what objects cannot hold becomes a picture that holds nothing foreign', async () => {
  const inner = `<style>.f{filter:url(#f)}</style><filter id="f"><feGaussianBlur stdDeviation="2"/></filter><mask id="m"><rect width="50" height="50" fill="white"/></mask>
    <rect class="f" width="100" height="50" fill="red" onclick="alert(1)"/><g mask="url(#m)"><rect width="20" height="20"/><image href="http://example.org/a.png" width="5" height="5"/></g>`
  const texts: string[] = []
  const made = await rasteriseImportFallbacks(read(inner), async (svg) => {
    texts.push(svg)
    return texts.length === 1 ? { src: 'data:image/png;base64,AAAA', part: { x: 0, y: 0, w: 0.5, h: 1 } } : undefined
  })
  expect(made.layers[0]?.nodes).toMatchObject([{ type: 'image', name: 'Rasterised filter', x: -10, y: -5, w: 60, h: 60 }])
  expect(Object.keys(made.assets)).toHaveLength(1)
  expect(texts.join()).toContain('feGaussianBlur')
  expect(texts.join()).not.toMatch(/onclick|example\.org|<script/)
  expect(made.report.lines()).toEqual([
    '1 filter and 1 mask were not editable here and were rasterised as an embedded image.',
    '1 element (mask) could not be rasterised and was left out.',
  ])
  expect(['url(#a)', 'red', 'url(http://x)', 'u\\72l(x)', 'image-set("x" 1x)', 'url( "//x")'].map(isSafeValue)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ])
})

test('hostile files are refused, or made harmless', () => {
  const entity = (value: string) => `<!DOCTYPE svg [<!-- it's --><!ENTITY a ${value}>]><svg/>`
  const refused: [text: string, reason: string][] = [
    [entity('SYSTEM "file:///etc/passwd"'), 'the file declares an external entity ("a"), which is never loaded'],
    [entity('"&b;&b;"'), 'the entity "a" refers to another entity, which is not allowed'],
    [entity('"<script/>"'), 'the entity "a" contains markup, which is not allowed'],
    [`<!DOCTYPE svg [<!ENTITY % p "x">]><svg/>`, 'the file declares a parameter entity, which is not allowed'],
    ['<!DOCTYPE svg [', 'the file has an unterminated DOCTYPE'],
    ['<!DOCTYPE svg><!DOCTYPE svg><svg/>', 'the file has more than one DOCTYPE'],
    [`<!DOCTYPE svg [<!ENTITY a "${'x'.repeat(60)}">]><svg>${'&a;'.repeat(40)}</svg>`, 'entity expansion makes the file too large'],
  ]
  for (const [text, reason] of refused) expect(() => sanitizeSvgText(text, 2000), text.slice(0, 60)).toThrow(reason)
  expect(sanitizeSvgText(entity('"&#233;"').replace('<svg/>', '<a b="&a;"/>')).text).toBe('<a b="&#233;"/>')

  const deep = read(`${'<g>'.repeat(3000)}<rect width="1" height="1"/>${'</g>'.repeat(3000)}`)
  expect(deep.report.lines()).toEqual(['Content nested deeper than 60 levels was not imported.'])
  // Each level uses the one before it ten times: a billion shapes.
  const levels = Array.from({ length: 9 }, (_, at) => `<g id="l${at + 1}">${`<use href="#l${at}"/>`.repeat(10)}</g>`).join('')
  const limits = { maxElements: 5000, maxDepth: 60, maxUses: 1000, maxNodes: 500 }
  const bomb = read(`<defs><rect id="l0" width="1" height="1"/>${levels}</defs><use href="#l9"/>`, { limits })
  expect(bomb.report.lines()[0]).toMatch(/^The file (?:makes|reuses)/)
  // The same where the browser itself would have to draw it.
  const [pattern, embedded] = [
    `<pattern id="p" width="9" height="9"><use href="#l9"/></pattern>`,
    `<svg xmlns="http://www.w3.org/2000/svg">`,
  ]
  const inside = `<defs><rect id="l0" width="1" height="1"/>${levels}${pattern}</defs><rect width="50" height="50" fill="url(#p)"/>`
  expect(read(inside).fallbacks.map(({ markup }) => markup())).toEqual([undefined])
  for (const address of [`,${encodeURIComponent(`${embedded}${inside}</svg>`)}`, `;base64,${btoa(`${embedded}${inside}</svg>`)}`])
    expect(read(`<image width="9" height="9" href="data:image/svg+xml${address}"/>`).report.lines(), address.slice(0, 9)).toEqual([
      '1 embedded SVG image repeats its content too often to be drawn and was not imported.',
    ])
  const styled = inside.replace('fill="url(#p)"', 'class="a b"')
  const heavy = [inside, `<style>.c, g > .b {fill:url(#p)}</style>${styled}`, inside.replaceAll('#', '&#35;')]
  expect(heavy.map((text) => drawsTooMuch(`<svg>${text}</svg>`))).toEqual([true, true, true])
  const usual = `<style>.a{fill:url(#p)}</style><pattern id="p"><path/></pattern><g id="self">${'<path class="a"/>'.repeat(5000)}<use href="#self"/></g>`
  expect(drawsTooMuch(`<svg>${usual}</svg>`)).toBe(false)
  // Each of many words must not have its whole line looked through.
  expect(read(`<text>${'w '.repeat(200_000)}${'<tspan dx="1">a</tspan>'.repeat(20_000)}</text>`).report.counts.texts).toBe(1)

  const script = read('<script>alert(1)</script><rect width="1" height="1"/><image href="file:///etc/passwd" width="9" height="9"/>')
  expect(script.report.lines()).toEqual([
    expect.stringContaining('never loads files'),
    expect.stringContaining('nothing in an imported file is ever run'),
  ])
  expect(() => importSvgText('<html/>', parse, { mode: 'import', newId: String })).toThrow('This file is XML but not SVG.')
  expect(() => importSvgText('<svg', parse, { mode: 'import', newId: String })).toThrow('This is not a readable SVG file')
})

test('the text of a file is found in its own encoding', () => {
  const latin = Uint8Array.from('<?xml version="1.0" encoding="ISO-8859-1"?><a>é</a>', (sign) => sign.charCodeAt(0))
  const utf16 = new Uint8Array([0xff, 0xfe, ...new Uint8Array(Uint16Array.from('<a>é</a>', (sign) => sign.charCodeAt(0)).buffer)])
  expect([latin, utf16, new TextEncoder().encode('\uFEFF<a>é</a>')].map(decodeSvgBytes)).toEqual([
    expect.stringContaining('é'),
    '<a>é</a>',
    '<a>é</a>',
  ])
})

test('what a file shows comes in as browsers show it, or the report says what is lost', () => {
  const seen = (inner: string, root?: string) => {
    const { layers, report } = read(inner, {}, root)
    const flat = (node: DrawNode): string[] => {
      const { blend, opacity } = node as DrawGroup
      const look = [opacity !== undefined && `${opacity}`, blend].filter(Boolean).join(' ')
      const own = node.type === 'text' ? `${node.text} ${Math.round(node.x)}` : node.type === 'image' ? 'image' : box(node).join(' ')
      return node.type === 'group' ? [`(${look}`, ...node.children.flatMap(flat), ')'] : [look ? `${own} ${look}` : own]
    }
    return [...layers.flatMap(({ nodes: made }) => made.flatMap(flat)), ...report.lines()]
  }
  const rect = (more = '') => `<rect width="20" height="10" ${more}/>`
  const cases: [name: string, inner: string, found: string[], root?: string][] = [
    ['columns stay columns', '<text y="9"><tspan x="5">Name</tspan><tspan x="90">Price</tspan></text>', ['(', 'Name 5', 'Price 90', ')']],
    [
      'lines a step below each other',
      '<text x="5" font-size="10"><tspan x="5" dy="1em">A</tspan><tspan x="5" dy="1.5em">B</tspan></text>',
      ['A\nB 5'],
    ],
    ['a place without words is no line', '<text x="9" y="3"> <tspan y="20">One</tspan></text>', ['One 9']],
    ['an outline behind its letters', '<text x="5" stroke="white" paint-order="stroke">A</text>', ['(', 'A 5', 'A 5', ')']],
    ['the file itself is see-through', rect(), ['(0.5', '0 0 20 10', ')'], 'width="200" height="100" opacity="0.5"'],
    ['the ground of the file', rect(), ['0 0 200 100', '0 0 20 10'], 'width="200" height="100" style="background-color:#eee"'],
    ['in another language', rect('systemLanguage="ru"'), []],
    [
      'blending stays within',
      `<g style="isolation:isolate">${rect('style="mix-blend-mode:multiply"')}</g>`,
      ['(0.9999', '0 0 20 10 multiply', ')'],
    ],
    [
      'an arc is one piece, and its markers are as see-through as it is',
      '<marker id="m" markerWidth="2" markerHeight="2" markerUnits="userSpaceOnUse"><rect width="2" height="2"/></marker><path id="p" opacity="0.5" fill="none" d="M0 0A20 20 0 0 1 20 20" marker-mid="url(#m)" marker-end="url(#m)"/>',
      ['(0.5', '0 0 20 20', '(', '20 20 2 2', ')', ')'],
    ],
    [
      'a clip in shares of its object, moved',
      `<clipPath id="c" clipPathUnits="objectBoundingBox" transform="translate(5)"><rect width="0.5" height="1"/></clipPath>${rect('clip-path="url(#c)"')}`,
      ['(', '0 0 20 10', '5 0 10 10', ')'],
    ],
    [
      'words on a path begin where it does',
      '<path id="r" transform="translate(5)" fill="none" d="M20 40C60 10 90 60 120 40"/><text><textPath href="#r">River</textPath></text>',
      [expect.any(String), 'River 25', expect.stringContaining('text on a path')] as string[],
    ],
    [
      'words from top to bottom',
      '<g writing-mode="vertical-rl"><text x="5">Tall</text></g>',
      ['(', 'Tall 5', ')', expect.stringContaining('from top to bottom')] as string[],
    ],
    [
      'hidden words',
      '<text x="5">A<tspan visibility="hidden">B</tspan></text>',
      ['A 5', expect.stringContaining('hides some of its words') as unknown as string],
    ],
  ]
  for (const [name, inner, found, root] of cases) expect(seen(inner, root), name).toEqual(found)
})

test('what becomes a picture is as large as what it paints', () => {
  const pattern = '<pattern id="p" width="4" height="4" patternUnits="userSpaceOnUse"><rect width="2" height="2"/></pattern>'
  const places = (inner: string) => {
    const { fallbacks, report } = read(`${pattern}${inner}`)
    return [...fallbacks.map(({ box: { h, w, x, y } }) => [x, y, w, h]), report.summary]
  }
  const one = 'Imported 1 image.'
  expect(places('<path d="M20 20H60" stroke="url(#p)" stroke-width="10"/>')).toEqual([[10, 10, 60, 20], one])
  expect(
    places(
      '<foreignObject width="50" height="20" transform="translate(90 40)"><p xmlns="http://www.w3.org/1999/xhtml">Hello</p></foreignObject>',
    ),
  ).toEqual([[90, 40, 50, 20], one])
})
