import { expect, test } from 'vitest'
import { type Block, parseMarkdown, splitMarkdown } from './blocks.ts'
import type { Inline } from './inline.ts'
import { markdownWords } from './markdownWords.ts'

/** The tree in a short notation, so that a row of the table below tells all of it. */
const words = (nodes: readonly Inline[]): string =>
  nodes
    .map((node) => {
      if (node.type === 'text') return node.text.replaceAll('\n', '~')
      if (node.type === 'code') return `{${node.text}}`
      if (node.type === 'break') return '/'
      if (node.type === 'image') return `<img ${node.src} ${node.alt}>`
      if (node.type === 'link') return `<${node.href}|${words(node.children)}>`
      const signs = { strong: 'B', emphasis: 'I', strike: 'S', underline: 'U', subscript: 'sub', superscript: 'sup', highlight: 'M' }
      return `${signs[node.type]}(${words(node.children)})`
    })
    .join('')
const tree = (blocks: readonly Block[]): string =>
  blocks
    .map((block) => {
      if (block.type === 'heading') return `h${block.level} ${words(block.children)}`
      if (block.type === 'paragraph') return words(block.children)
      if (block.type === 'quote') return `> ${tree(block.blocks)}`
      if (block.type === 'code') return `code ${block.language}:${block.text}`
      if (block.type === 'rule') return '---'
      if (block.type === 'table') return [block.head, ...block.rows].map((row) => row.map(words).join('|')).join(';')
      const items = block.items.map(({ checked, blocks: inner }) => `${checked === null ? '' : checked ? '[x]' : '[ ]'}${tree(inner)}`)
      return `${block.start ?? 'ul'}[${items.join(', ')}]`
    })
    .join(' ¶ ')

test.each([
  ['Three **things**, *one* `a*b*` and ~~none~~', 'Three B(things), I(one) {a*b*} and S(none)'],
  ['***both*** and **a *b* c**', 'B(I(both)) and B(a I(b) c)'],
  ['snake_case_name and 2 * 3 * 4 and \\*plain\\*', 'snake_case_name and 2 * 3 * 4 and *plain*'],
  ['[Site](https://a.b/c_(d)) [1] see https://x.y/z). <br>end', '<https://a.b/c_(d)|Site> [1] see <https://x.y/z|https://x.y/z>). /end'],
  ['one\ntwo  \nthree', 'one~two/three'],
  ['# Title #\ntext\n***\n> said\n> so', 'h1 Title ¶ text ¶ --- ¶ > said~so'],
  ['So:\n- a\n  - b\n  - c\n- d\n\n  more\n\nEnd', 'So: ¶ ul[a ¶ ul[b, c], d ¶ more] ¶ End'],
  ['3. x\n   - y\n4. z\n- other', '3[x ¶ ul[y], z] ¶ ul[other]'],
  ['- [ ] open\n- [x] done', 'ul[[ ]open, [x]done]'],
  ['| A | B |\n|---|:-:|\n| 1 | x\\|y |\n| 2 |\nafter', 'A|B;1|x|y;2| ¶ after'],
  ['```js\nlet a\n\n# no\n```\nthen\n~~~\nopen', 'code js:let a\n\n# no ¶ then ¶ code :open'],
  ['![p](https://evil.example/?q=1)', '<img https://evil.example/?q=1 p>'],
  ['<script>alert(1)</script>', '<script>alert(1)</script>'],
  ['H<sub>2</sub>O, <u>*so* it</u> ==is==, a==b and c==d, <u>open', 'Hsub(2)O, U(I(so) it) M(is), a==b and c==d, <u>open'],
  ['&lt;b&gt; R&D AT&amp;T &#42; &copy; &#0;', '<b> R&D AT&T * &copy; &#0;'],
])('%j', (text, expected) => expect(tree(parseMarkdown(text))).toBe(expected))

test('drawn in parts, a text is the same as drawn whole', () => {
  const text = 'One\n\n- a\n\n- b\n\n  more\n\n```\nx\n\ny\n```\n\nTwo\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n## End'
  const parts = splitMarkdown(text)
  expect(parts).toHaveLength(5)
  expect(parts.map((part) => tree(parseMarkdown(part))).join(' ¶ ')).toBe(tree(parseMarkdown(text)))
})

test.each(['*a ', '**', '<u>', '==a', '&lt;', '[', '`', '- ', '> ', '| a ', '_a_', '![](', '<', '~~a', 'word\n', '> a\n'])(
  'a text of nothing but %j is read at once',
  (mark) => {
    // So long that work which grows with its square would never end in the test's time.
    expect(parseMarkdown(mark.repeat(300_000 / mark.length))).toBeDefined()
  },
)

test('as plain lines a text keeps its words and loses its signs', () => {
  const text = '## Payment\n\nWithin **14 days**, see [terms](https://x.org).\n\n1. Rent\n2. Clay\n\n| a | b |\n|---|---|\n| c | d |'
  expect(markdownWords(text).split('\n')).toEqual(['Payment', 'Within 14 days, see terms.', '1. Rent', '2. Clay', 'a · b', 'c · d'])
})
