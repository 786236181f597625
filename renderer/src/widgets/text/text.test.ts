import { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { readMarkdown } from '../../lib/richText/pastedMarkdown.ts'
import { parseCardInline, readCard } from './cardText.ts'
import { exportName } from './exportMarkdown.ts'
import { markdownTree } from './markdownTree.ts'
import { readNoteLine, splitNoteBlocks, toggleChecklist, toggleTaskLine } from './noteText.ts'
import { pageForm, readPage } from './pageForm.ts'

let editor: Editor | undefined
afterEach(() => editor?.destroy())
const open = (breaks = true) => {
  editor = new Editor({ extensions: buildDocEditorExtensions({ breaks }) })
  return editor
}

test('a note splits into lines and tables that keep their place in the raw text', () => {
  const text = 'Loads\n| Day | Who |\n|---|---|\n| Tue | Ada | extra |\n| Fri |\n\n[ ] cones'
  expect(splitNoteBlocks(text)).toEqual([
    { type: 'line', text: 'Loads', index: 0 },
    { type: 'table', headers: ['Day', 'Who'], rows: [['Tue', 'Ada', 'extra'], ['Fri']], index: 1 },
    { type: 'line', text: '', index: 5 },
    { type: 'line', text: '[ ] cones', index: 6 },
  ])
  expect(toggleTaskLine(text, 6)).toBe(text.replace('[ ]', '[x]'))
})

test.each([
  ['[ ] tea', { type: 'task', done: false, text: 'tea' }],
  ['  - [X] tea', { type: 'task', done: true, text: 'tea' }],
  ['- tea', { type: 'bullet', text: 'tea' }],
  ['   ', { type: 'empty' }],
  ['  3 - 1', { type: 'text', text: '  3 - 1' }],
])('the line "%s"', (line, read) => expect(readNoteLine(line)).toEqual(read))

test('a list gets boxes, and loses them again', () => {
  const list = toggleChecklist('tea\n\n- bread')
  expect(list).toBe('[ ] tea\n\n[ ] bread')
  expect(toggleChecklist(list)).toBe('tea\n\nbread')
})

test('cards: links come before bold, bold before italics', () => {
  expect(parseCardInline('see [a *b*](https://x.example/*y*) **now** or *then* https://z.example.')).toEqual([
    { type: 'text', text: 'see ' },
    { type: 'link', text: 'a *b*', href: 'https://x.example/*y*' },
    { type: 'text', text: ' ' },
    { type: 'bold', text: 'now' },
    { type: 'text', text: ' or ' },
    { type: 'italic', text: 'then' },
    { type: 'text', text: ' ' },
    { type: 'link', text: 'https://z.example', href: 'https://z.example' },
    { type: 'text', text: '.' },
  ])
  expect(readCard('plain words')).toMatchObject({ title: '', body: 'plain words' })
  expect(readCard('{"accent":"url(x)","later":1}')).toMatchObject({ accent: '#6366f1', later: 1 })
})

test('a page keeps what this version does not know, and shows the rest', () => {
  const stored = {
    type: 'doc',
    content: [
      {
        type: 'paragraph',
        content: [
          { type: 'text', text: '' },
          { type: 'text', text: 'kept', marks: [{ type: 'glow', attrs: { by: 2 } }] },
        ],
      },
      { type: 'hologram', attrs: { depth: 3 }, content: [{ type: 'paragraph' }] },
      { type: 'listItem', content: [{ type: 'paragraph' }] },
    ],
  }
  const own = open()
  own.commands.setContent(readPage(own, JSON.stringify(stored)))
  expect(own.getText()).toContain('kept')
  const written = JSON.parse(pageForm.write(own, '') ?? '')
  expect(written.content[0].content).toMatchObject([{ text: 'kept', marks: [{ type: 'glow', attrs: { by: 2 } }] }])
  expect(written.content.slice(1, 3)).toEqual(stored.content.slice(1))
})

test('an older page of Markdown opens formatted', () => {
  const own = open()
  expect(readPage(own, '# Kiln\n\n- cones').content?.map(({ type }) => type)).toEqual(['heading', 'bulletList'])
})

test('two windows that write into one page both keep their paragraph', () => {
  const page = (...lines: string[]) =>
    JSON.stringify({ type: 'doc', content: lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })) })
  expect(pageForm.merge?.(page('a'), page('a', 'mine'), page('a', 'theirs'))).toBe(page('a', 'theirs', 'mine'))
})

test.each([
  ['a list with tasks', '- [x] done\n- [ ] open\n\n- plain'],
  ['a picture with a width', 'Look\n\n<img src="zv-file://abc" alt="Kiln" width="120">'],
  ['generic types', 'A `List<String>` and Map<String> here'],
  ['lines of an address', 'Fern Lane 1\nLeeds'],
])('Markdown comes back as it was written: %s', (_, markdown) => {
  const own = open(false)
  own.commands.setContent(readMarkdown(own, markdown))
  const once = own.getMarkdown()
  own.commands.setContent(readMarkdown(own, once))
  expect(own.getMarkdown()).toBe(once)
  for (const word of markdown.match(/[\w:/]{3,}/g) ?? []) expect(once).toContain(word)
})

/** Kinds of parts and their words, without what a reader does not see. */
const outline = (part: { type?: string; text?: string; attrs?: object; marks?: { type: string }[]; content?: unknown[] }): unknown =>
  part.type === 'text'
    ? [part.text, ...(part.marks ?? []).map(({ type }) => type).sort()]
    : [part.type, (part.attrs as { checked?: boolean })?.checked ?? '', ...(part.content ?? []).map((one) => outline(one as never))]

test.each([
  '# Kiln *two*\n\nSee **the [page](https://x.example)** and `a*b*`\nhere ~~not~~.\n\n---\n\n> slow\n\n```js\nfire(**10**)\n```',
  '- a\n- b\n  - inner\n    1. deep\n- c\n\n1. one\n2. two\n\n- [x] done\n- [ ] open\n\nThe end',
  '| Name | Cone |\n| --- | --- |\n| **Celadon** | 10 |',
])('a note at rest reads as the editor will show it: %s', (markdown) => {
  expect(outline(markdownTree(markdown))).toEqual(outline(readMarkdown(open(false), markdown) as never))
})

test('a paragraph that would stop the parser for minutes stays plain', () => {
  expect(readMarkdown(open(), '*a '.repeat(60_000)).content).toHaveLength(1)
})

test.each([
  ['', '## Loads\nmore', 'Loads'],
  ['', '', 'note'],
  ['Plan\nB', 'x', 'Plan'],
])('the export of "%s" is named', (title, markdown, name) => expect(exportName({ title, markdown })).toBe(name))
