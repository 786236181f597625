import { expect, test } from 'vitest'
import { deriveTitle, isUntitled } from './titles.ts'

test.each([
  ['', true],
  ['Untitled desk', true],
  ['untitled table 2', true],
  ['New 3', true],
  ['New table', true],
  ['New York', false],
  ['Newsletter', false],
  ['New café', false],
])('"%s" counts as untitled: %s', (title, expected) => {
  expect(isUntitled(title)).toBe(expected)
})

test.each([
  [{ text: 'x\n## **Plan** for [May](https://a.b):\nrest' }, 'Plan for May'],
  [{ text: 'We meet on Monday. Then we talk.' }, 'We meet on Monday'],
  [{ text: 'Reply to message no. 4 and to Dr. Okafor! Soon' }, 'Reply to message no. 4 and to Dr. Okafor'],
  [{ text: `${'word '.repeat(20)}` }, 'word word word word word word word word word word word word'],
  [{ text: 'Привет мир', filename: 'first-draft_v2.docx' }, 'First draft v2'],
  [{ body: { id: 'Not this one here', nodes: [{ label: 'Seen label' }], title: 'The title' } }, 'The title'],
  [{ body: { content: [{ text: 'Pots', marks: [{ attrs: { rel: 'noopener noreferrer' } }] }] } }, null],
  [{ url: 'https://www.example.com/blog/holiday-0123456789.html' }, 'Holiday'],
  [{ url: 'https://www.example.com/' }, 'example.com'],
  [{ url: 'file:///etc/passwd' }, null],
  [{ text: '2 * 3 **pots** for price_list, _at_ `noon`' }, '2 * 3 pots for price_list, at noon'],
  [{ text: '1986\\. 2 \\* 3 \\[draft\\] for R&amp;D' }, '1986. 2 * 3 [draft] for R&D'],
  [{ text: String.raw`Photos: \\nas\fotos, C:\.old` }, String.raw`Photos: \\nas\fotos, C:\.old`],
  [{ text: String.raw`\\\\nas\\fotos` }, String.raw`\\nas\fotos`],
  [{ text: '*** Sale ** today ***' }, 'Sale ** today'],
  [{ text: '[x] Ring Maya\n[ ] shelves' }, 'Ring Maya'],
  [{ text: '# \n\n- ' }, null],
  [{ text: '![Kiln shelf](zv-file://a)\nThen words' }, 'Kiln shelf'],
  [{ text: '| Item | Price |\n| --- | --- |' }, 'Item, Price'],
  [{ text: '<img src="zv-file://a" alt="">' }, null],
])('a title from %j', (sources, expected) => {
  expect(deriveTitle(sources)).toBe(expected)
})
