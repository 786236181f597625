import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import { clean } from '../body.ts'
import { parsePort, portId } from '../boxes.ts'
import { isContainer } from '../layers.ts'
import { getShape, nodeSize, SHAPE_LIST } from '../registry.ts'
import { ARROWS, DASHES, type MapEdge, type MapNode, type MapNodeStyle, type MapPoint, ROUTINGS } from '../types.ts'
import { findElement, parseLooseXml } from '../xml.ts'
import { writeDrawioFile } from './exportDrawio.ts'
import { parseDrawioFile } from './importDrawio.ts'
import { htmlLabelToText } from './labels.ts'
import type { ImportedDrawioPage } from './readPage.ts'

// The laws below take a second; a busy machine may need far more.
vi.setConfig({ testTimeout: 60_000 })

const model = (cells: string) => `<mxGraphModel><root><mxCell id="0"/><mxCell id="1" parent="0"/>${cells}</root></mxGraphModel>`
const shape = (id: string, style = '', geometry = 'x="0" y="0" width="100" height="40"', more = 'parent="1"') =>
  `<mxCell id="${id}" style="${style}" vertex="1" ${more}><mxGeometry ${geometry}/></mxCell>`
const line = (style: string, more = 'source="a" target="b"') =>
  `<mxCell id="e" style="${style}" edge="1" parent="1" ${more}><mxGeometry relative="1"/></mxCell>`
const read = (cells: string) => {
  const { pages, warnings } = parseDrawioFile(model(cells))
  const page: ImportedDrawioPage = pages[0] ?? { name: '', nodes: [], edges: [] }
  return { ...page, warnings }
}

describe('shapes', () => {
  test.each<[string, string, Partial<MapNode>]>([
    ['rounded=1;arcSize=50;', 'width="100" height="40"', { shape: 'terminator' }],
    ['rounded=1;arcSize=10;', 'width="100" height="40"', { shape: 'process', style: { radius: 4 } }],
    ['rounded=1;absoluteArcSize=1;arcSize=16;', 'width="100" height="40"', { shape: 'process', style: { radius: 8 } }],
    ['ellipse;', 'width="80" height="80"', { shape: 'circle' }],
    ['ellipse;', 'width="120" height="60"', { shape: 'basic-ellipse' }],
    ['shape=mxgraph.flowchart.manual_operation;', '', { shape: 'trapezoid', flipY: true }],
    ['shape=mxgraph.flowchart.manual_operation;flipV=1;', '', { shape: 'trapezoid' }],
    ['shape=mxgraph.flowchart.predefined_process;', '', { shape: 'fc-predefined-process' }],
    ['triangle;direction=south;rotation=30;', '', { shape: 'triangle', rotation: 210 }],
    ['triangle;rotation=30;ombriShape=triangle;', '', { rotation: 30 }],
    [
      'fillColor = #fff;;strokeColor=none;fontStyle=5',
      '',
      { color: '#2563eb', style: { fill: '#fff', strokeDash: 'none', bold: true, underline: true } },
    ],
    ['shape=image;image=data:image/png,iVBORw0KGgo/+8=;', '', { shape: 'image', image: 'data:image/png;base64,iVBORw0KGgo/+8=' }],
    ['shape=image;image=data:image/svg+xml,%3Csvg/%3E;', '', { image: 'data:image/svg+xml,%3Csvg/%3E' }],
  ])('%s %s', (style, geometry, expected) => {
    expect(read(shape('a', style, geometry)).nodes[0]).toMatchObject(expected)
  })
})

test('a shape turned over twice stands upright', () => {
  expect(read(shape('a', 'shape=mxgraph.flowchart.manual_operation;flipV=1;')).nodes[0]).not.toHaveProperty('flipY')
})

describe('lines', () => {
  test.each<[string, Partial<MapEdge>]>([
    ['', { endArrow: 'arrow', startArrow: 'none', routing: 'straight' }],
    ['endArrow=block;endFill=0;edgeStyle=orthogonalEdgeStyle', { endArrow: 'triangle', routing: 'orthogonal' }],
    ['endArrow=openAsync;curved=1;dashed=1;dashPattern=1 4', { endArrow: 'open', routing: 'curved', dash: 'dotted', style: 'dashed' }],
    ['exitX=1;exitY=0.5;entryX=1.2;entryY=0.25', { sourceHandle: 'right', targetHandle: 'p:1:0.25' }],
  ])('%s', (style, expected) => {
    expect(read(shape('a') + shape('b') + line(style)).edges[0]).toMatchObject(expected)
  })

  test('labels lie along them, and those without both ends are counted', () => {
    const label = `<mxCell id="l" value="no" vertex="1" parent="e"><mxGeometry x="-1" relative="1"/></mxCell>`
    expect(read(shape('a') + shape('b') + line('') + label).edges[0]).toMatchObject({ label: 'no', labelPos: 0 })
    expect(read(shape('a') + line('')).warnings).toEqual(['Page-1: 1 edge(s) without both a source and a target shape were skipped'])
  })
})

test('groups, nested shapes and layers', () => {
  const { nodes, layers } = read(
    [
      '<mxCell id="notes" parent="0" value="Notes"/>',
      shape('g', 'group', 'x="100" y="50"'),
      shape('in', '', 'x="10" y="20"', 'parent="g"'),
      shape('box'),
      shape('on', '', 'x="1" y="2"', 'parent="box"'),
      shape('lane', 'swimlane', 'x="5" y="5" width="300" height="200"', 'parent="notes"'),
      shape('member', '', 'x="7" y="8"', 'parent="lane"'),
    ].join(''),
  )
  expect(layers).toEqual([{ id: 'layer-notes', name: 'Notes', visible: true, locked: false }])
  expect(nodes.map(({ id, x, y, groupId, parentId, layerId }) => clean({ id, x, y, groupId, parentId, layerId }))).toEqual([
    { id: 'in', x: 110, y: 70, groupId: 'g-g' },
    { id: 'box', x: 0, y: 0, groupId: 'g-box' },
    { id: 'on', x: 1, y: 2, groupId: 'g-box' },
    { id: 'lane', x: 5, y: 5, layerId: 'layer-notes' },
    { id: 'member', x: 12, y: 13, parentId: 'lane', layerId: 'layer-notes' },
  ])
})

test('the fields that a user gave a shape', () => {
  const cell = `<UserObject id="a" label="A" link="data:page/id,x" tooltip="Owner" team="Ops" __proto__="p">${shape('x')}</UserObject>`
  const { nodes } = read(cell)
  expect(nodes[0]).toMatchObject({ id: 'a', label: 'A', description: 'Owner' })
  expect(nodes[0]).not.toHaveProperty('link')
  expect(Object.entries(nodes[0]?.data ?? {})).toEqual([
    ['team', 'Ops'],
    ['__proto__', 'p'],
  ])
})

test.each([
  ['<div>One</div><div>Two &amp; three</div>', 'One\nTwo & three'],
  ['a<br/>b<BR >c', 'a\nb\nc'],
  ['<p class="x">A</p>  <p>B&nbsp;C</p>', 'A\nB C'],
  ['5 < 6', '5 < 6'],
])('the label %s', (html, text) => {
  expect(htmlLabelToText(html)).toBe(text)
})

describe('damaged and foreign files', () => {
  test.each([
    ['', ['The draw.io file is empty']],
    ['<html></html>', ['Not a draw.io file: no <mxfile> or <mxGraphModel> element found']],
    ['<mxfile></mxfile>', ['The file has no <diagram> pages']],
    ['<mxfile><diagram name="P">!!</diagram></mxfile>', ['P: no graph model found; page skipped']],
    [
      '<mxfile><diagram>%3Cmx%</diagram></mxfile>',
      [expect.stringMatching(/^Page-1: could not decompress/), 'Page-1: no graph model found; page skipped'],
    ],
    [model(shape('a') + shape('a')), ['Page-1: duplicate cell id "a" — later cell ignored']],
    [
      model('abc'.replace(/./g, (id) => shape(id, 'shape=alien;'))),
      ['Page-1: 3 shape(s) of type "alien" are not supported and were imported as rectangles'],
    ],
  ])('%#', (text, warnings) => {
    expect(parseDrawioFile(text).warnings).toEqual(warnings)
  })

  test('cells that contain each other, and labels made to take minutes', () => {
    const circle = shape('a', '', 'x="1" y="1"', 'parent="b"') + shape('b', '', 'x="1" y="1"', 'parent="a"')
    expect(read(circle).nodes).toHaveLength(2)
    for (const label of ['&lt;'.repeat(200_000), '&lt;a'.repeat(200_000)]) {
      expect(read(`<mxCell id="a" value="${label}" style="html=1" vertex="1" parent="1"/>`).nodes).toHaveLength(1)
    }
  })
})

describe('writing', () => {
  const node = (id: string, more: Partial<MapNode> = {}): MapNode => ({
    id,
    x: 0,
    y: 0,
    label: '',
    shape: 'process',
    color: '#2563eb',
    ...more,
  })
  const write = (nodes: MapNode[], edges: MapEdge[] = []) => writeDrawioFile([{ name: 'Flow', nodes, edges }])

  test('ids stay unique, containers stand before their members, fields get names that XML allows', () => {
    const file = write(
      [
        node('in', { x: 130, y: 160, parentId: 'lane' }),
        node('lane', { x: 100, y: 100, shape: 'lane' }),
        node('b', { data: { Имя: 'A', 'my key': '1', 'my/key': '2', '1st': '3', label: '4' }, link: 'https://example.org' }),
      ],
      [{ id: 'in', source: 'in', target: 'b', style: 'solid' }],
    )
    expect(file.indexOf('id="lane"')).toBeLessThan(file.indexOf('id="in"'))
    expect(file).toContain('parent="lane">\n          <mxGeometry x="30" y="60" width="120" height="48" as="geometry" />')
    expect(file).toContain('<UserObject label="" link="https://example.org" Имя="A" my_key="1" my_key-2="2" _1st="3" id="b">')
    expect(file).toContain('id="in-2"')
  })

  test('nothing in a text breaks out of its place', () => {
    const file = write([node('"><x>', { label: 'A<B\nC "d" \u0007', style: { fill: 'red;shape=evil' } })])
    const cell = findElement(parseLooseXml(file), 'root')?.children[2]
    expect(cell?.attrs.get('value')).toBe('A&lt;B<br>C "d" ')
    expect(cell?.attrs.get('style')).toContain('fillColor=redshapeevil;')
  })
})

const colour = fc.constantFrom('#ff0000', '#d97706', 'teal', '#2563eb')
const yes = fc.option(fc.constant(true as const), { nil: undefined })
const maybe = <T>(value: fc.Arbitrary<T>) => fc.option(value, { nil: undefined })
const label = fc
  .array(
    fc.string({ minLength: 1, maxLength: 6 }).filter((text) => text.trim() === text && !/\n|\u00a0/.test(text)),
    { maxLength: 3 },
  )
  .map((lines) => lines.join('\n'))
const styles = fc.record({
  fill: maybe(colour),
  stroke: maybe(colour),
  textColor: maybe(colour),
  fontSize: maybe(fc.integer({ min: 4, max: 60 })),
  bold: yes,
  italic: yes,
  underline: yes,
  strike: yes,
  shadow: yes,
  fontFamily: maybe(fc.constant('Inter')),
  strokeWidth: maybe(fc.integer({ min: 0, max: 9 })),
  strokeDash: maybe(fc.constantFrom(...DASHES)),
  opacity: maybe(fc.constantFrom(0, 0.25, 0.6)),
  fillOpacity: maybe(fc.constantFrom(0, 0.5)),
  textAlign: maybe(fc.constantFrom('left', 'center', 'right')),
  vAlign: maybe(fc.constantFrom('top', 'middle', 'bottom')),
})
const nodes = fc.array(
  fc.record({
    x: fc.integer({ min: -900, max: 900 }),
    y: fc.integer({ min: -900, max: 900 }),
    label,
    shape: fc.constantFrom(...SHAPE_LIST.map((each) => each.id).filter((id) => id !== 'note')),
    color: colour,
    width: maybe(fc.integer({ min: 1, max: 500 })),
    rotation: maybe(fc.integer({ min: 1, max: 359 })),
    flipX: yes,
    flipY: yes,
    locked: yes,
    hidden: yes,
    style: styles,
    link: maybe(fc.constant('https://example.org/?a=1&b="2"')),
    description: maybe(fc.constant('two\nlines\tand <more>')),
    data: maybe(fc.constant({ team: 'Ops', größe_1: '<3>' })),
    inside: fc.nat(9),
  }),
  { minLength: 1, maxLength: 8 },
)
const lines = fc.array(
  fc.record({
    from: fc.nat(7),
    to: fc.nat(7),
    label: label.filter(Boolean),
    labelPos: maybe(fc.constantFrom(0, 0.25, 0.5, 1)),
    routing: maybe(fc.constantFrom(...ROUTINGS)),
    startArrow: maybe(fc.constantFrom(...ARROWS)),
    endArrow: maybe(fc.constantFrom(...ARROWS)),
    dash: maybe(fc.constantFrom(...DASHES)),
    style: fc.constantFrom<MapEdge['style']>('solid', 'dashed'),
    stroke: maybe(colour),
    strokeWidth: maybe(fc.integer({ min: 1, max: 9 })),
    sourceHandle: maybe(fc.constantFrom('top', 'p:0.25:1')),
    targetHandle: maybe(fc.constantFrom('left', 'p:0.333:0')),
    waypoints: maybe(fc.constant<MapPoint[]>([{ x: 1.25, y: -7 }])),
    locked: yes,
  }),
  { maxLength: 6 },
)

/** What a shape is after a journey through the file: its size is spelt out, its outline's colour has become its own. */
function afterShape(node: MapNode): MapNode {
  const { stroke, strokeDash, ...style } = node.style ?? {}
  const dash = strokeDash === 'dashdot' ? 'dashed' : strokeDash === 'solid' ? undefined : strokeDash
  const kept = clean<MapNodeStyle>({ ...style, fill: style.fill ?? getShape(node.shape).defaultStyle?.fill, strokeDash: dash })
  const { w, h } = nodeSize(node)
  const color = strokeDash === 'none' ? '#2563eb' : (stroke ?? node.color)
  return clean<MapNode>({ ...node, width: w, height: h, color, style: Object.keys(kept).length ? kept : undefined })
}

function afterLine(edge: MapEdge): MapEdge {
  const wanted = edge.dash ?? (edge.style === 'dashed' ? 'dashed' : undefined)
  const dash = wanted === 'dashdot' ? 'dashed' : wanted === 'solid' ? undefined : wanted
  const port = (handle: string | undefined) => handle && portId(...(parsePort(handle) ?? [0, 0]))
  return clean<MapEdge>({
    ...edge,
    dash,
    style: dash && dash !== 'none' ? 'dashed' : 'solid',
    stroke: dash === 'none' ? undefined : edge.stroke,
    routing: edge.routing ?? 'orthogonal',
    startArrow: edge.startArrow ?? 'none',
    endArrow: edge.endArrow ?? 'arrow',
    labelPos: edge.labelPos === 0.5 ? undefined : edge.labelPos,
    sourceHandle: port(edge.sourceHandle),
    targetHandle: port(edge.targetHandle),
  })
}

test('what is written comes back', () => {
  fc.assert(
    fc.property(nodes, lines, (shapes, joins) => {
      const page = shapes.map(({ inside, ...rest }, i): MapNode => {
        const parent = shapes[inside]
        return clean<MapNode>({ id: `n${i}`, ...rest, parentId: parent && inside < i && isContainer(parent) ? `n${inside}` : undefined })
      })
      const edges = joins.map(({ from, to, ...rest }, i) =>
        clean<MapEdge>({ id: `e${i}`, source: `n${from % page.length}`, target: `n${to % page.length}`, ...rest }),
      )
      const { pages, warnings } = parseDrawioFile(writeDrawioFile([{ name: 'A & "B"', nodes: page, edges }]))
      expect(warnings).toEqual([])
      expect(pages[0]?.name).toBe('A & "B"')
      const byId = (a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1)
      expect(pages[0]?.nodes.sort(byId)).toEqual(page.map(afterShape).sort(byId))
      expect(pages[0]?.edges).toEqual(edges.map(afterLine))
    }),
    { numRuns: 200 },
  )
})
