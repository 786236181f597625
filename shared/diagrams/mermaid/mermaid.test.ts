/*
 * Checks the Mermaid import and export against each other and against fixed examples. Tables feed
 * short texts to parseMermaid and compare the shapes, lines and warnings that come back, while the
 * writing tests compare the exact text made by diagramToMermaid. A property test joins both
 * directions: random diagrams are written, read again and must come back the same in all that
 * Mermaid can carry. The last test feeds very long texts to the three parsers to see that they
 * still come to an end. Small helpers build the input, and no test depends on another.
 */
import fc from 'fast-check'
import { describe, expect, test, vi } from 'vitest'
import { clean } from '../body.ts'
import { boxContains, nodeBox } from '../boxes.ts'
import type { MapEdge, MapNode } from '../types.ts'
import { diagramToMermaid, mermaidNodeSyntax } from './exportMermaid.ts'
import { parseMermaid } from './parseMermaid.ts'
import { cleanMermaidLabel } from './text.ts'

// The laws below take a second; a busy machine may need far more.
vi.setConfig({ testTimeout: 60_000 })

const chart = (...lines: string[]) => parseMermaid(['flowchart TD', ...lines].join('\n'))
const node = (lines: string[], id: string) => chart(...lines).nodes.find((each) => each.id === id)
/**
 * Takes away what names the line and its ends, so that the table below compares only how it looks.
 */
const withoutFlow = (edge: MapEdge | undefined) => edge && clean({ ...edge, id: undefined, source: undefined, target: undefined })

describe('links', () => {
  // An invisible link is still imported, as a line whose dash is 'none', and a thick one becomes a
  // stroke width of 3. A start head shows up only if the text has one: "A --> B" yields no
  // startArrow at all.
  test.each<[string, Partial<MapEdge>]>([
    ['A --> B', { endArrow: 'arrow', style: 'solid' }],
    ['A-->B', { endArrow: 'arrow', style: 'solid' }],
    ['A --- B', { endArrow: 'none', style: 'solid' }],
    ['A <--> B', { startArrow: 'arrow', endArrow: 'arrow', style: 'solid' }],
    ['A --o B', { endArrow: 'circle', style: 'solid' }],
    ['A x--x B', { startArrow: 'bar', endArrow: 'bar', style: 'solid' }],
    ['A -.-> B', { endArrow: 'arrow', dash: 'dashed', style: 'dashed' }],
    ['A ==> B', { endArrow: 'arrow', strokeWidth: 3, style: 'solid' }],
    ['A ~~~ B', { endArrow: 'none', dash: 'none', style: 'solid' }],
    ['A -- yes --> B', { label: 'yes', endArrow: 'arrow', style: 'solid' }],
    ['A -->|yes| B', { label: 'yes', endArrow: 'arrow', style: 'solid' }],
    ['A -->|"a | b"| B', { label: 'a | b', endArrow: 'arrow', style: 'solid' }],
    ['A -. maybe .-> B', { label: 'maybe', endArrow: 'arrow', dash: 'dashed', style: 'dashed' }],
    ['A == go ==> B', { label: 'go', endArrow: 'arrow', strokeWidth: 3, style: 'solid' }],
  ])('%s', (line, expected) => {
    const { edges, nodes, warnings } = chart(line)
    // Exactly two shapes and no warning prove that the link was read to its end: a piece of label
    // or stroke left over would show up here as another shape or a warning.
    expect({ warnings, ids: nodes.map((each) => each.id) }).toEqual({ warnings: [], ids: ['A', 'B'] })
    expect(withoutFlow(edges[0])).toEqual(expected)
  })

  test('chains and groups multiply, a letter that begins a name is no head', () => {
    const ends = (line: string) => chart(line).edges.map(({ source, target }) => source + target)
    expect(ends('A --> B --> C')).toEqual(['AB', 'BC'])
    // Each source is joined to each target, sources first: two times two gives four lines.
    expect(ends('A & B --> C & D')).toEqual(['AC', 'AD', 'BC', 'BD'])
    // The "o" is followed by "k", so it begins the name "ok" and is not a circle head.
    expect(ends('A---ok')).toEqual(['Aok'])
  })
})

describe('shapes', () => {
  // Several Mermaid forms share one shape, such as the circle and the double circle. Slanted forms
  // differ by flipX or flipY instead of having shapes of their own. Rows may leave out the label,
  // as toMatchObject looks only at the fields they list.
  test.each<[string, Partial<MapNode>]>([
    ['A[Text]', { shape: 'process', label: 'Text' }],
    ['A(Text)', { shape: 'fc-alternate-process' }],
    ['A([Text])', { shape: 'terminator', label: 'Text' }],
    ['A[[Text]]', { shape: 'fc-predefined-process' }],
    ['A[(Text)]', { shape: 'database' }],
    ['A((Text))', { shape: 'circle' }],
    ['A(((Text)))', { shape: 'circle', label: 'Text' }],
    ['A{Text}', { shape: 'decision' }],
    ['A{{Text}}', { shape: 'hexagon' }],
    ['A[/In/]', { shape: 'data', label: 'In' }],
    ['A[/Out\\]', { shape: 'trapezoid', label: 'Out' }],
    ['A[\\In\\]', { shape: 'data', flipX: true }],
    ['A[\\Out/]', { shape: 'trapezoid', flipY: true }],
    ['A>Flag]', { shape: 'process', label: 'Flag' }],
    ['A["a ] b"]', { label: 'a ] b' }],
    ['A@{ shape: doc, label: "a, b" }', { shape: 'fc-document', label: 'a, b' }],
  ])('%s', (line, expected) => {
    expect(node([line], 'A')).toMatchObject(expected)
  })
})

// The codes are decimal or, after an "x", hexadecimal: #35; is "#" and #x41; is 65, "A". In the
// second row the doubled backslash stands for the two characters "\n" in the Mermaid text, which
// also break the line. A "<" that opens no tag stays, and so does an entity that is not known.
test.each([
  ['say #quot;hi#quot; #35; #x41;', 'say "hi" # A'],
  ['x<br/>y<BR>z\\nw', 'x\ny\nz\nw'],
  ['"`**bold** and <b>b</b> 1 < 2`"', 'bold and b 1 < 2'],
  ['&unknown;', '&unknown;'],
])('the label %s', (text, label) => {
  expect(cleanMermaidLabel(text)).toBe(label)
})

describe('subgraphs', () => {
  // A is met in the first line, outside, and moves into "one" when it is named there; B is not
  // named again and stays outside. The shapes keep the order in which they were first met, so A
  // comes before its container.
  test('hold their members, also those first met outside', () => {
    const { nodes, warnings } = chart(
      'A --> B',
      'subgraph one [First "x"]',
      'direction LR',
      'A',
      'subgraph two',
      'C',
      'end',
      'end',
      'subgraph empty',
      'end',
    )
    const at = (id: string) => nodes.find((each) => each.id === id) as MapNode
    expect(warnings).toEqual([])
    expect(nodes.map(({ id, parentId }) => [id, parentId])).toEqual([
      ['A', 'one'],
      ['B', undefined],
      ['one', undefined],
      ['two', 'one'],
      ['C', 'two'],
      ['empty', undefined],
    ])
    expect(at('one').label).toBe('First "x"')
    // C is the only member of "two", so it lies right at the inner corner: 32 for the title plus
    // 24 of padding across, and 24 down. These numbers follow TITLE and PAD in place.ts and change
    // with them.
    expect([at('C').x - at('two').x, at('C').y - at('two').y]).toEqual([56, 24])
    // The outer container must have grown round the inner one, which works only if the inner one
    // got its size first.
    for (const [outer, inner] of [
      ['one', 'A'],
      ['one', 'two'],
      ['two', 'C'],
    ] as const)
      expect(boxContains(nodeBox(at(outer)), nodeBox(at(inner)))).toBe(true)
    // Without members there is nothing to measure, so the fixed size from placeImportedDiagram
    // applies.
    expect(nodeBox(at('empty'))).toMatchObject({ w: 240, h: 120 })
  })
})

test('styles: classes before own styles, the default class only where there is no other', () => {
  const lines = [
    'A:::warm --> B --> C',
    'classDef default fill:#eee',
    'classDef warm fill:#f00,stroke:#800,stroke-width:2px;',
    'style C fill:#00f,font-weight:700,filter:none',
    'click B href "https://example.org"',
    'click C "file:///etc"',
    'style Z fill:#f00',
  ]
  const { nodes, warnings } = chart(...lines)
  // A has a class of its own and takes nothing from the default. B has none and gets #eee. C has
  // none either, but its own fill #00f wins over #eee.
  expect(nodes.map((each) => each.style)).toEqual([
    { fill: '#f00', stroke: '#800', strokeWidth: 2 },
    { fill: '#eee' },
    { fill: '#00f', bold: true },
  ])
  // The stroke of a class also becomes the colour of the shape; the others keep the standard blue.
  expect(nodes.map((each) => each.color)).toEqual(['#800', '#2563eb', '#2563eb'])
  // Only the web address becomes a link. The file address on C is refused with a warning, as the
  // list below shows.
  expect(nodes[1]?.link).toBe('https://example.org')
  expect(warnings).toEqual([
    'line 5: style property "filter" is not supported and was ignored',
    'line 7: click handler ignored (only href links to known nodes are imported)',
    'line 8: style for unknown node "Z"',
  ])
})

test.each([
  ['', 'The Mermaid text is empty'],
  ['%% only a comment', 'The Mermaid text is empty'],
  [
    'sequenceDiagram\nA->>B: hi',
    'Mermaid "sequenceDiagram" diagrams are not supported; supported types are flowchart/graph, erDiagram and classDiagram',
  ],
  ['graph TD\n%% note\n\nend', 'line 2: "end" without a matching subgraph'],
  ['graph TD\nsubgraph a', '1 subgraph(s) were not closed with "end"'],
  ['graph TD\nA -->', 'line 2: edge has no target in "A -->"'],
  ['graph TD\nA ?? B', 'line 2: ignored unexpected text "?? B"'],
  ['graph TD\n-->', 'line 2: could not parse "-->"'],
  ['graph TD\nA@{ shape: odd-one }', 'line 2: shape "odd-one" is not supported; using a rectangle'],
  ['erDiagram\nA {\nint', 'line 3: could not parse attribute "int"'],
  ['classDiagram\nnote "x"', 'line 2: "note" is not supported in class diagrams and was ignored'],
])('%j warns', (text, warning) => {
  // Only the first warning is compared; a row may cause more.
  expect(parseMermaid(text).warnings[0]).toBe(warning)
})

test('one line holds a whole diagram; front matter and direction are understood', () => {
  // The semicolon within the quotes is part of the label, while the others end a statement. The
  // first statement stands on the header line itself.
  const { nodes, edges } = parseMermaid('---\ntitle: x\n---\ngraph LR; A["a; b"]-->B; %% done')
  expect([nodes.map((each) => each.label), edges.length]).toEqual([['a; b', 'B'], 1])
  // In LR the target lies to the right at the same height. If it did not, the left side would be
  // false and could not equal a number.
  expect((nodes[1]?.x ?? 0) > (nodes[0]?.x ?? 0) && nodes[0]?.y).toBe(nodes[1]?.y)
})

test('ER diagrams', () => {
  const { nodes, edges, warnings } = parseMermaid(
    'erDiagram\nCUSTOMER ||--o{ ORDER : places\nA }|..|{ B : "x y"\nFoo--Bar : z\np["Person"] {\n string name PK "the name"\n int id PK, FK\n}',
  )
  // Two dots in the middle make the line dashed. "Foo--Bar" has no markers at its ends, so the
  // line is kept with plain ends and a warning.
  expect(edges.map(({ source, target, startArrow, endArrow, label, dash }) => [source, target, startArrow, endArrow, label, dash])).toEqual(
    [
      ['CUSTOMER', 'ORDER', 'crowOne', 'crowZeroOrMany', 'places', undefined],
      ['A', 'B', 'crowOneOrMany', 'crowOneOrMany', 'x y', 'dashed'],
      ['Foo', 'Bar', 'none', 'none', 'z', undefined],
    ],
  )
  // Keys go before the name and the type after it; the remark in quotes is left out.
  expect(nodes.at(-1)).toMatchObject({ id: 'p', label: 'Person\nPK name: string\nPK, FK id: int' })
  expect(warnings).toEqual(['line 4: relationship without cardinality markers'])
})

test('class diagrams', () => {
  const { nodes, edges, warnings } = parseMermaid(
    'classDiagram\nAnimal <|-- Duck\nA "1" --> "many" B : owns\nFoo *.. Bar\nFoo--Zoo\nclass List~int~ {\n<<interface>>\n+swim()\n+int age\n}\nDuck : +quack()',
  )
  // The texts at both ends and the one after the colon are joined in reading order, here "1",
  // "owns" and "many".
  expect(edges.map(({ source, target, startArrow, endArrow, label }) => [source, target, startArrow, endArrow, label])).toEqual([
    ['Animal', 'Duck', 'triangle', 'none', undefined],
    ['A', 'B', 'none', 'open', '1 owns many'],
    ['Foo', 'Bar', 'diamond', 'none', undefined],
    ['Foo', 'Zoo', 'none', 'none', undefined],
  ])
  // Fields are put above methods although swim() comes first in the source, the <<interface>> mark
  // goes on top, and List~int~ is shown as List<int> while its id is only "List".
  expect(nodes.find((each) => each.id === 'List')?.label).toBe('<<interface>>\nList<int>\n+int age\n+swim()')
  expect(warnings).toEqual([])
})

describe('writing', () => {
  const shape = (id: string, more: Partial<MapNode> = {}): MapNode => ({
    id,
    x: 0,
    y: 0,
    label: id,
    shape: 'process',
    color: '#2563eb',
    ...more,
  })
  // The id is made of both ends, so two lines between the same shapes would share it.
  const line = (source: string, target: string, more: Partial<MapEdge> = {}): MapEdge => ({
    id: source + target,
    source,
    target,
    style: 'solid',
    ...more,
  })

  test('a small diagram', () => {
    const nodes = [shape('A', { label: 'Start' }), shape('B', { label: 'OK?', shape: 'decision' })]
    expect(diagramToMermaid(nodes, [line('A', 'B')])).toBe('flowchart TD\n  A["Start"]\n  B{"OK?"}\n  A --> B\n')
  })

  // "end" closes a subgraph in Mermaid, so it cannot serve as an id and gets an underscore. "a-b"
  // turns into a_b, which forces the real a_b to become a_b_2. The line to "gone" is left out
  // because that shape does not exist.
  test('ids, containers, styles and links', () => {
    const nodes = [
      shape('end', { shape: 'lane' }),
      shape('1st step', { parentId: 'end', color: '#16a34a', link: 'mailto:a"b' }),
      shape('a-b', { label: 'say "hi" | <b> #1\nC:\\new' }),
      shape('a_b', { shape: 'fc-document' }),
    ]
    // The backslash is written as #92; because "\n" in "C:\new" would otherwise be read as a line
    // break. Only the shape whose colour differs from the standard blue gets a style line.
    expect(diagramToMermaid(nodes, [line('a-b', 'gone')]).split('\n')).toEqual([
      'flowchart TD',
      '  subgraph end_["end"]',
      '    n_1st_step["1st step"]',
      '  end',
      '  a_b["say #quot;hi#quot; #124; #lt;b#gt; #35;1<br>C:#92;new"]',
      '  a_b_2@{ shape: doc, label: "a_b" }',
      '  style n_1st_step stroke:#16a34a',
      '  click n_1st_step href "mailto:a%22b"',
      '',
    ])
  })

  test('text, shape, container, direction and line ends survive export and import', () => {
    const shapes = [
      'process',
      'fc-alternate-process',
      'terminator',
      'fc-predefined-process',
      'database',
      'circle',
      'decision',
      'hexagon',
      'data',
      'trapezoid',
      'fc-document',
    ]
    // The alphabet is mostly made of characters that mean something to Mermaid, so that missing
    // escapes come to light. Lines with space at their edges are filtered out, and none is empty.
    const label = fc
      .array(
        fc.string({ minLength: 1, unit: fc.constantFrom(...'ab "#&|<>\\*`;%{}[]()/=-.:,\'ü') }).filter((text) => text.trim() === text),
        { minLength: 1, maxLength: 2 },
      )
      .map((lines) => lines.join('\n'))
    // Only what Mermaid can express is generated. A plain start is undefined and not 'none',
    // because the import leaves startArrow out when there is no head; the comparison of the lines
    // would fail otherwise.
    const pages = fc.record({
      shapes: fc.array(fc.record({ shape: fc.constantFrom('lane', ...shapes), label, inside: fc.nat(5), flipX: fc.boolean() }), {
        minLength: 1,
        maxLength: 7,
      }),
      lines: fc.array(
        fc.record({
          from: fc.nat(6),
          to: fc.nat(6),
          label: fc.option(label, { nil: undefined }),
          startArrow: fc.constantFrom('arrow', 'circle', 'bar', undefined),
          endArrow: fc.constantFrom('arrow', 'circle', 'bar', 'none'),
          dash: fc.constantFrom('dashed', undefined),
        }),
        { maxLength: 6 },
      ),
    })
    fc.assert(
      fc.property(pages, (page) => {
        const nodes = page.shapes.map(({ inside, flipX, ...rest }, i) => {
          // A parent must be an earlier lane, so no shape can contain itself, directly or in a
          // circle. With a lane at 0, shape 2 with inside 0 lies in n0, while inside 2 gives it no
          // parent.
          const parent = inside < i && page.shapes[inside]?.shape === 'lane' ? `n${inside}` : undefined
          return clean(shape(`n${i}`, { ...rest, parentId: parent, flipX: flipX && rest.shape === 'data' ? true : undefined }))
        })
        // The remainder keeps the ends within the shapes there are: with 4 shapes, 6 becomes n2. A
        // line may begin and end at the same shape.
        const edges = page.lines.map(({ from, to, ...rest }) =>
          clean(
            line(`n${from % nodes.length}`, `n${to % nodes.length}`, {
              ...rest,
              style: rest.dash ? 'dashed' : 'solid',
            } as Partial<MapEdge>),
          ),
        )
        const back = parseMermaid(diagramToMermaid(nodes, edges))
        expect(back.warnings).toEqual([])
        const byId = (a: { id: string }, b: { id: string }) => (a.id < b.id ? -1 : 1)
        // Positions and sizes are left out, since the import lays the diagram out anew.
        const essence = ({ id, label, shape, parentId, flipX }: MapNode) => ({ id, label, shape, parentId, flipX })
        // There are at most seven shapes, n0 to n6, so sorting ids as text gives the order in
        // which they were made.
        expect(back.nodes.sort(byId).map(essence)).toEqual(nodes.map(essence))
        // Ids of lines are blanked because the written text does not hold them; the order of the
        // lines must survive.
        expect(back.edges.map((edge) => ({ ...edge, id: '' }))).toEqual(edges.map((edge) => ({ ...edge, id: '' })))
      }),
      { numRuns: 300 },
    )
  })

  test('the cells of a table are among its words', () => {
    const cells = [
      ['Item', '12 €'],
      ['', ''],
      ['Tea', ''],
    ]
    // Cells are joined with a bar, written #124;, and rows with a line break. The empty row
    // vanishes, and the empty cell beside "Tea" leaves no bar behind.
    expect(diagramToMermaid([shape('t', { shape: 'table-3x2', label: '', cells })], [])).toContain('["Item #124; 12 €<br>Tea"]')
  })

  // Corners with a radius choose the round form, a gateway takes the diamond of a decision, and a
  // sticky note falls back to the rectangle.
  test.each([
    [{ shape: 'process', style: { radius: 12 } }, '("L")'],
    [{ shape: 'bpmn-gateway' }, '{"L"}'],
    [{ shape: 'sticky-yellow' }, '["L"]'],
  ])('the form of %j', (more, form) => {
    expect(mermaidNodeSyntax(shape('x', more), 'L')).toBe(form)
  })
})

test('hostile text ends soon, with a warning', () => {
  // 2,000 names on both sides would make 4,000,000 lines, so the limit has to hold while they are
  // being multiplied. The 2,000 shapes stay below their own limit, yet the one warning names both.
  const many = Array.from({ length: 2000 }, (_, i) => `n${i}`).join(' & ')
  const multiplied = chart(`${many} --> ${many}`)
  expect(multiplied.edges).toHaveLength(10_000)
  expect(multiplied.warnings).toEqual(['Only the first 5,000 shapes and 10,000 connections were imported'])
  const long = 100_000
  // Long runs of one character, brackets that never close and deep nesting are the inputs on which
  // a backtracking pattern or repeated scanning can become very slow. Nothing is expected of the
  // results; each call only has to return.
  for (const text of [
    `A["${'<'.repeat(long)}`,
    `A${'-'.repeat(long)}`,
    `A@{ ${'a'.repeat(long)} }`,
    `${' '.repeat(long)}x`,
    `A[/${'/'.repeat(long)}`,
    'subgraph a\n'.repeat(3000),
    `class ${'a '.repeat(long)}`,
  ]) {
    chart(text)
    // The same text goes through the other two parsers as well, each time followed by a long run
    // of spaces inside a statement of their own.
    parseMermaid(`erDiagram\n${text}\nA {\na b${' '.repeat(long)}x`)
    parseMermaid(`classDiagram\n${text}\nclass a${' '.repeat(long)}x`)
  }
})
