import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'

function write(text: string, isPasted: boolean): string {
  const editor = new Editor({ extensions: buildDocEditorExtensions() })
  if (isPasted) editor.view.pasteText(text, new Event('paste') as ClipboardEvent)
  else
    for (const letter of text) {
      const { from, to } = editor.state.selection
      const insert = () => editor.state.tr.insertText(letter, from, to)
      if (!editor.view.someProp('handleTextInput', (take) => take(editor.view, from, to, letter, insert))) editor.view.dispatch(insert())
    }
  const markup = editor.getHTML()
  editor.destroy()
  return markup
}

test.each([
  ['2 * 3 * 4 = 24, 5 ** 2 ** 1, a _ b _ c, ~~ x ~~, i == j == k', undefined],
  ['so 2 * 3 and *slanted* or _too_', 'so 2 * 3 and <em>slanted</em> or <em>too</em>'],
  [
    'now **two words** and __b__, ~~gone~~ ==seen==',
    'now <strong>two words</strong> and <strong>b</strong>, <s>gone</s> <mark>seen</mark>',
  ],
  ['"*"', undefined],
])('%s', (text, marked = text) => {
  expect(write(text, false)).toBe(`<p>${marked}</p>`)
  expect(write(text, true)).toBe(`<p>${marked}</p>`)
})

function paste(text: string): string {
  const editor = new Editor({ extensions: buildDocEditorExtensions() })
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  editor.view.dom.dispatchEvent(Object.assign(new Event('paste', { bubbles: true, cancelable: true }), { clipboardData }))
  const markup = editor.getHTML()
  editor.destroy()
  return markup.replace(/<p><\/p>$/, '')
}

const numbered = (first: number, ...items: string[]) =>
  `<ol${first > 1 ? ` start="${first}"` : ''}>${items.map((item) => `<li><p>${item}</p></li>`).join('')}</ol>`
test.each([
  ['12. March 1790 born', '<p>12. March 1790 born</p>'],
  ['1816. No summer', '<p>1816. No summer</p>'],
  ['1. milk', numbered(1, 'milk')],
])('typed or pasted, only the first number begins a list: %s', (text, markup) => {
  expect(write(text, false).replace(/<p><\/p>$/, '')).toBe(markup)
  expect(paste(text)).toBe(markup)
})

test.each([
  ['12. March: born\n3. May: died\n1849. America', '<p>12. March: born</p><p>3. May: died</p><p>1849. America</p>'],
  ['# Dates\n1. May\n3. **June**', '<h1>Dates</h1><p>1. May<br>3. <strong>June</strong></p>'],
  ['4. tea\n5. milk', numbered(4, 'tea', 'milk')],
  ['1. tea\n\nSo\n\n2. milk\n\nOn\n\n12. May', `${numbered(1, 'tea')}<p>So</p>${numbered(2, 'milk')}<p>On</p><p>12. May</p>`],
  ['1. tea\n1. milk\n\nAnd\n\n1. jam', `${numbered(1, 'tea', 'milk')}<p>And</p>${numbered(1, 'jam')}`],
  ['1. tea\n   1. green\n   2. black\n2. milk', `<ol><li><p>tea</p>${numbered(1, 'green', 'black')}</li><li><p>milk</p></li></ol>`],
  ['```\n3. a\n9. b\n```', '<pre><code>3. a\n9. b</code></pre>'],
])('pasted lines are a list when they count: %s', (text, markup) => expect(paste(text)).toBe(markup))

test('a typed number goes on with the list before it', () => {
  const typed = (number: number) => {
    const editor = new Editor({ extensions: buildDocEditorExtensions(), content: `${numbered(1, 'a', 'b')}<p>so</p><p>${number}.</p>` })
    editor.commands.setTextSelection(editor.state.doc.content.size - 1)
    const { from } = editor.state.selection
    editor.view.someProp('handleTextInput', (take) => take(editor.view, from, from, ' ', () => editor.state.tr.insertText(' ', from)))
    const lists = editor.getHTML().match(/<ol/g)?.length
    editor.destroy()
    return lists
  }
  expect([typed(3), typed(5)]).toEqual([2, 1])
})
