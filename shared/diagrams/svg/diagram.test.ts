/*
 * Checks the drawn pictures by looking at the SVG text itself. Small node lists go through
 * normalizeBody and mapToSvg, and the tests then look for expected words, path data or sizes in
 * the string. The order of the words stands for the order of painting, since later SVG elements
 * cover earlier ones. Word wrapping and the list of icon names are also tested directly, without a
 * picture.
 */
import { describe, expect, test } from 'vitest'
import { normalizeBody } from '../body.ts'
import { iconsOf, mapToSvg } from './diagram.ts'
import { wrapText } from './text.ts'

/**
 * Ids follow the position in the list, n0, n1 and so on, so edges can refer to nodes by index. A
 * node that brings its own id keeps it.
 */
const draw = (nodes: object[], more: object = {}) =>
  mapToSvg(normalizeBody({ nodes: nodes.map((node, i) => ({ id: `n${i}`, ...node })), ...more }))
/**
 * Reads raw markup, so escaped characters stay escaped in the result, and a text element that
 * opens with a child element yields an empty string.
 */
const texts = (svg: string) => [...svg.matchAll(/<text[^>]*>([^<]*)</g)].map((match) => match[1])

test.each([
  ['one two three', 60, 9, ['one two', 'three']],
  ['one\n\ntwo', 60, 9, ['one', '', 'two']],
  ['abcdefghijklmnop', 60, 9, ['abcdefghi', 'jklmnop']],
  ['one two three four', 60, 1, ['one two…']],
  ['', 60, 9, ['']],
  ['abcdefgh😀', 60, 9, ['abcdefgh', '😀']],
  ['東京都渋谷区', 60, 9, ['東京都渋', '谷区']],
])('%j in %s pixels', (label, width, most, lines) => expect(wrapText(label, width, 12, most)).toEqual(lines))

describe('a picture of a diagram', () => {
  test('without shapes is a blank page', () => {
    const { svg, width, height } = draw([], { settings: { theme: 'dark' } })
    // The empty page of 320 by 180 plus the default padding of 48 on each side: 320 + 96 and 180 +
    // 96.
    expect([width, height]).toEqual([416, 276])
    expect(svg).toContain('fill="#16171c"')
    expect(mapToSvg(normalizeBody({}), { background: 'none', padding: 0 })).toMatchObject({
      width: 320,
      svg: expect.not.stringContaining('<rect'),
    })
  })

  test('holds what is shown, and nothing that a file smuggles in', () => {
    const evil = '"/><script>alert(1)</script>'
    const { svg } = draw(
      [
        { label: evil, color: evil, style: { fontFamily: evil, fill: 'url(https://a.example)' }, icon: evil },
        { label: 'secret', hidden: true },
        { label: 'deep', layerId: 'off' },
        { shape: 'image', image: 'https://a.example/track.png' },
        { shape: 'table-2x2', cells: [[evil]] },
      ],
      {
        layers: [{ id: 'off', visible: false }],
        edges: [
          { source: 'n0', target: 'n3', label: evil, stroke: evil, textColor: evil },
          { source: 'n0', target: 'n1', label: 'lost' },
        ],
        settings: { background: evil },
      },
    )
    // The edge named "lost" must go too: its target n1 is hidden, so it has nowhere to end.
    expect(svg).not.toMatch(/<script|a\.example|secret|deep|lost/)
  })

  test('puts lines over lanes and under other shapes', () => {
    const { svg } = draw([{ label: 'box' }, { shape: 'lane', label: 'lane' }, { x: 300 }], {
      edges: [{ source: 'n0', target: 'n2', label: 'line' }],
    })
    expect(texts(svg)).toEqual(['lane', 'line', 'box'])
  })

  test('breaks the label of a short line where the shapes at its ends would cover it, or it the head', () => {
    const label = 'yes, over € 5,000'
    const between = (x: number, endArrow?: string) =>
      texts(draw([{}, { x }], { edges: [{ source: 'n0', target: 'n1', label, endArrow }] }).svg).filter(Boolean)
    expect(between(900)).toEqual([label])
    // A head takes room from the label, so the same distance breaks the words earlier once the end
    // has an arrow.
    expect(between(200, 'none')).toEqual(['yes, over €', '5,000'])
    expect(between(200)).toEqual(['yes, over', '€ 5,000'])
  })

  test('writes the members of a class without striking them through', () => {
    const [plain, full] = ['Account', '<<entity>>\nAccount\n+ id\n--\n+ close()'].map((label) => draw([{ shape: 'uml-class', label }]).svg)
    expect(texts(full ?? '')).toEqual(['&lt;&lt;entity&gt;&gt;', 'Account', '+ id', '+ close()'])
    // This is the divider that the shape draws by itself. It stays when the name stands alone and
    // must go when members are written.
    expect(plain).toContain('M0,36.4 L180,36.4')
    expect(full).not.toContain('M0,36.4 L180,36.4')
  })

  test('draws icons as outlines where it has them', () => {
    const body = normalizeBody({ nodes: ['cloud-cdn', 'net-server'].map((shape) => ({ id: shape, shape })) })
    expect(iconsOf(body)).toEqual(['language', 'dns'])
    const { svg } = mapToSvg(body, { icons: new Map([['dns', 'M1,2']]) })
    expect([svg.includes('d="M1,2"'), texts(svg)]).toEqual([true, ['language']])
  })
})
