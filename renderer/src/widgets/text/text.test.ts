import { Editor, type JSONContent } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { readMarkdown } from '../../lib/richText/pastedMarkdown.ts'
import { parseCardInline, readCard } from './cardText.ts'
import { fillEditor } from './editor/fillEditor.ts'
import { exportName } from './exportMarkdown.ts'
import { markdownForm } from './markdownForm.ts'
import { markdownTree } from './markdownTree.ts'
import { afterEnter, bulletAll, readNoteLine, splitNoteBlocks, toggleBold, toggleChecklist, toggleTaskLine } from './noteText.ts'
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
  const list = toggleChecklist('tea\n\n- bread\n| a |\n|--|')
  expect(list).toBe('[ ] tea\n\n[ ] bread\n| a |\n|--|')
  expect(toggleChecklist(list)).toBe('tea\n\nbread\n| a |\n|--|')
  expect(toggleChecklist('[] balloons\n[a] note')).toBe('[ ] balloons\n[ ] [a] note')
})

test('bold and points are for the whole note while nobody writes in it, and tables stay as they are', () => {
  const note = 'tea\n\n[ ] **green** bread\n| a |\n|--|'
  const bold = toggleBold(note)
  expect(bold).toBe('**tea**\n\n[ ] **green bread**\n| a |\n|--|')
  expect(toggleBold(bold)).toBe('tea\n\n[ ] green bread\n| a |\n|--|')
  expect(toggleBold('2**10 is 1024')).toBe('2**10 is 1024')
  expect(bulletAll(note)).toBe('- tea\n\n[ ] **green** bread\n| a |\n|--|')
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

test('two windows that write into one page both keep their paragraph, whoever wrote the rest', () => {
  const own = open()
  const link = { type: 'text', text: 'plan', marks: [{ type: 'link', attrs: { href: 'https://x.example' } }] }
  const page = (...lines: string[]) => {
    const paragraphs = lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
    return JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content: [link] }, ...paragraphs] })
  }
  own.commands.setContent(readPage(own, page('a', 'mine')))
  const merged = pageForm.merge?.(own, page('a'), pageForm.write(own, '') ?? '', page('a', 'theirs')) ?? ''
  own.commands.setContent(readPage(own, merged))
  expect(own.getText({ blockSeparator: ' ' }).trim()).toBe('plan a theirs mine')
  const joined = pageForm.merge?.(own, page('a'), page('a at ten'), page('a in May')) ?? ''
  own.commands.setContent(readPage(own, joined))
  expect(own.getText({ blockSeparator: ' ' }).trim()).toBe('plan a in May at ten')
})

test('text that comes from elsewhere takes its place and leaves the caret at its word', () => {
  const own = open(false)
  const fill = (markdown: string) => fillEditor(own, readMarkdown(own, markdown))
  fill('one\n\ntwo three')
  own.commands.setTextSelection(10)
  fill('zero\n\none\n\ntwo three')
  own.commands.insertContent('and ')
  expect(own.getMarkdown().trim()).toBe('zero\n\none\n\ntwo and three')
  for (const markdown of ['- four\n- four\n- five', '- four\n- five', '# four\n\n1. five', 'five']) {
    fill(markdown)
    expect(own.getMarkdown().trim()).toBe(markdown)
  }
})

test('two windows that write into one Markdown note keep each word once', () => {
  const own = open(false)
  own.commands.setContent(readMarkdown(own, '* tea\n* *bread*\n\nMine'))
  const mine = markdownForm.write(own, '') ?? ''
  expect(markdownForm.merge?.(own, '* tea\n* *bread*', mine, 'Theirs\n\n* tea\n* *bread*')).toBe('Theirs\n\n- tea\n- *bread*\n\nMine')
  own.commands.setContent(readMarkdown(own, ' '))
  expect(markdownForm.write(own, '')).toBe('')
})

test.each([
  ['a list with tasks', '- [x] done\n- [ ] open\n\n- plain'],
  ['a picture with a width', 'Look\n\n<img src="zv-file://abc" alt="Kiln" width="120">'],
  ['pictures among words', 'Look ![Kiln](zv-file://abc) here\n\n- ![Cone](zv-file://def)\n- next'],
  ['bold and linked code', 'Run **`npm start`** or [`go`](https://x.example)'],
  ['an address and a name with underscores', 'see https://x.example/a_b?c=1&d_e=2 and cone_10_log'],
  ['figures and signs', 'keep < 100 & > 4 °C, see R&D; &amp;lt; &lt;b>'],
  ['generic types', 'A `List<String>` and Map<String> here'],
  ['the words of a footnote', 'Tea[^1] at noon\n\n[^1]: Ibid.'],
  ['lines of an address', 'Fern Lane 1\nLeeds'],
])('Markdown comes back as it was written: %s', (_, markdown) => {
  const own = open(false)
  own.commands.setContent(readMarkdown(own, markdown))
  const once = own.getMarkdown()
  own.commands.setContent(readMarkdown(own, once))
  expect(own.getMarkdown()).toBe(once)
  for (const word of markdown.match(/[\w:/]{3,}/g) ?? []) expect(once).toContain(word)
})

test.each([
  ['initials are no letters of a list', 'M. Curie came first.\n\nA. Einstein\nB. Roe\nA. Poe'],
  ['code in numbered lists', '1. a\n   ```\n   x\n     y\n   ```\n2. b\n\n- c\n  51. d\n      ```\n      x\n      ```'],
  ['code that holds a fence', '````\n```js\nx\n```\n````'],
  ['more paragraphs in items', '- a\n  - [x] b\n  \n    **c** \\* d\n  - [ ] e\n- f\n  1. g\n  \n     **h** \\* i'],
  ['empty items in others, and words below them', '- a\n  1. &nbsp;\n- b\n  - [ ] c\n  - [ ] &nbsp;\n\n  \\*d\\*'],
  ['signs between tags', 'Price<sup>\\*</sup> H<sub>2</sub>O and <mark>E=mc \\* c</mark>'],
  ['signs that mark nothing', 'if a\\==b and c==d, 2 \\* 3'],
  ['an address as its own link', '[https://x.example/\\_a\\_/b_c](https://x.example/_a_/b_c)'],
])('Markdown stays as it is: %s', (_, markdown) => {
  const own = open(false)
  own.commands.setContent(readMarkdown(own, markdown))
  expect(own.getMarkdown().trim()).toBe(markdown)
})

test('lines and marks that Markdown has no signs for stay together', () => {
  const own = open(false)
  const markup = '<p>ab<strong>Note:</strong>text<br><br>c</p><h2>One<br>two #</h2><ul><li><p>a<br>#b</p></li><li><p>c</p></li></ul>'
  own.commands.setContent(markup)
  own.commands.setContent(readMarkdown(own, own.getMarkdown()))
  expect(own.getHTML()).toBe(`${markup.replace(':</strong>', '</strong>:')}<p></p>`)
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
  'below 3 &lt; 4 &amp; \\*so\\*',
])('a note at rest reads as the editor will show it: %s', (markdown) => {
  expect(outline(markdownTree(markdown))).toEqual(outline(readMarkdown(open(false), markdown) as never))
})

test('words that look like marks are still words when they come back', () => {
  const own = open(false)
  const lines = ['2026. A good year', '> 4 degrees', '# 7 is broken', '---', '10\u00b2']
  const content = lines.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  own.commands.setContent({ type: 'doc', content })
  own.commands.setContent(readMarkdown(own, own.getMarkdown()))
  expect(own.getJSON().content.map(({ content: [part] = [] }: JSONContent) => part?.text)).toEqual(lines)
})

test.each([
  ['- a⏎- b⏎* c', '- a\n- b\n- c'],
  ['1. a⏎2. b⏎7. c', '1. a\n2. b\n3. 7\\. c'],
  ['- [ ] a⏎- [x] b⏎[ ] c', '- [ ] a\n- [x] b\n- [ ] c'],
  ['- a - b⏎- 1. c', '- a - b\n- 1\\. c'],
])('the mark of the next point, typed by hand, stands there once: %s', (typed, markdown) => {
  const { view } = open(false)
  for (const letter of typed) {
    if (letter === '⏎') view.someProp('handleKeyDown', (run) => run(view, new KeyboardEvent('keydown', { key: 'Enter' })))
    else {
      const { from, to } = view.state.selection
      const isTaken = view.someProp('handleTextInput', (run) => run(view, from, to, letter, () => view.state.tr))
      if (!isTaken) view.dispatch(view.state.tr.insertText(letter, from, to))
    }
  }
  expect(editor?.getMarkdown().trim()).toBe(markdown)
})

test('a long list without gaps is still a list', () => {
  const list = Array.from({ length: 400 }, (_, index) => `- [ ] *glaze* number ${index} for the kiln`).join('\n')
  expect(readMarkdown(open(false), list).content).toMatchObject([{ type: 'taskList' }])
})

test('deep lists and many initials are read at once', () => {
  const deep = Array.from({ length: 40 }, (_, depth) => `${'   '.repeat(depth)}1. x`).join('\n')
  expect(JSON.stringify(readMarkdown(open(false), deep)).match(/orderedList/g)).toHaveLength(40)
  expect(readMarkdown(open(false), `${'A. Smith came.\n\n'.repeat(2999)}A. Smith`).content).toHaveLength(3000)
})

test('a paragraph that would stop the parser for minutes stays plain', () => {
  expect(readMarkdown(open(), '*a '.repeat(60_000)).content).toHaveLength(1)
})

test.each([
  ['', '## Loads\nmore', 'Loads'],
  ['', '', 'note'],
  ['Plan\nB', 'x', 'Plan'],
])('the export of "%s" is named', (title, markdown, name) => expect(exportName({ title, markdown })).toBe(name))

test.each([
  ['- tape', { insert: '\n- ' }],
  ['  • one', { insert: '\n  • ' }],
  ['- [x] done', { insert: '\n- [ ] ' }],
  ['[ ] milk', { insert: '\n[ ] ' }],
  ['- ', { clear: true }],
  ['Tea - and bread', null],
])('Enter after "%s"', (line, wanted) => expect(afterEnter(line)).toEqual(wanted))
