import { Editor } from '@tiptap/core'
import { afterEach, expect, test } from 'vitest'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { provideAssistant, type TextToTransform } from '../lib/services/assistant.ts'
import { draftText, rewriteText, summariseText, translateText } from './askAssistant.ts'

const made: Editor[] = []
function write(...paragraphs: string[]) {
  const content = paragraphs.map((text) => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }))
  const editor = new Editor({
    element: document.createElement('div'),
    extensions: buildDocEditorExtensions(),
    content: { type: 'doc', content },
  })
  made.push(editor)
  return editor
}
const textsOf = (editor: Editor) => editor.state.doc.content.content.map((node) => node.textContent)
let asked: TextToTransform[] = []
const open = () => {
  asked = []
  provideAssistant({ ask() {}, transform: (request) => asked.push(request) })
}
afterEach(() => {
  provideAssistant(null)
  for (const editor of made.splice(0)) editor.destroy()
})

test('a paragraph is rewritten only when the user applies it, and one Undo brings it back', async () => {
  open()
  const editor = write('Tea is at noon.', 'Bring cake.')
  editor.commands.setTextSelection({ from: 1, to: 16 })
  rewriteText(editor, { label: 'Make shorter', instruction: 'Shorter' })
  expect([asked[0]?.text, textsOf(editor)]).toEqual(['Tea is at noon.', ['Tea is at noon.', 'Bring cake.']])
  expect(await asked[0]?.apply?.('Tea: noon.')).toBeNull()
  expect(textsOf(editor)).toEqual(['Tea: noon.', 'Bring cake.'])
  editor.commands.undo()
  expect(textsOf(editor)).toEqual(['Tea is at noon.', 'Bring cake.'])
  expect(await asked[0]?.apply?.('Tea is at **noon**.')).toBeNull()
  expect(editor.getHTML()).toContain('Tea is at <strong>noon</strong>.')
})

test('footnotes, pictures and tables stay among rewritten words, also those that the answer has left out', async () => {
  open()
  const editor = write()
  const note = (text: string) => `<sup data-footnote="${text}"></sup>`
  const picture = '<img src="data:image/png;base64,AA==">'
  const outline = () =>
    editor.getJSON().content?.map(({ type, content }) => [type, ...(content ?? []).map((one) => ('text' in one ? one.text : one.type))])
  editor.commands.setContent(`<p>Tea <b>is</b>${note('Green')} at noon.${note('Or so')}</p>`)
  editor.commands.selectAll()
  rewriteText(editor, { label: 'Make shorter', instruction: 'Shorter' })
  expect(asked[0]?.text).toBe('Tea is⟦footnote 1⟧ at noon.⟦footnote 2⟧')
  expect(await asked[0]?.apply?.('Tea⟦footnote 1⟧: noon.')).toBeNull()
  expect(outline()).toEqual([['paragraph', 'Tea', 'footnote', ': noon.', 'footnote']])

  editor.commands.setContent(`<p>Tea</p>${picture}<p>Cake</p><table><tr><td>Ann</td></tr></table><p>End</p>`)
  editor.commands.selectAll()
  rewriteText(editor, { label: 'Fix grammar', instruction: 'Fix' })
  expect(await asked[1]?.apply?.('Tea. ⟦picture 1⟧\n\nCake.\n\nEnd.')).toBeNull()
  expect(outline()?.map(([type]) => type)).toEqual(['paragraph', 'image', 'paragraph', 'table', 'paragraph'])
})

test('rewritten words keep their looks, their links and their lists, and struck words are not sent along', async () => {
  open()
  const editor = write()
  const struck = '<del class="tc-delete" data-author="Ann" data-ts="1">old </del>'
  editor.commands.setContent(
    `<h2>Our plan</h2><p>The <b>final</b> ${struck}offer is in <a href="https://a.org">our big list</a>, and <i>the</i> price too.</p><ul><li><p>Clay</p></li><li><p>Two pots</p></li></ul>`,
  )
  editor.commands.selectAll()
  rewriteText(editor, { label: 'Fix grammar', instruction: 'Fix' })
  expect(asked[0]?.text.trimEnd()).toBe('Our plan\nThe final offer is in our big list, and the price too.\nClay\nTwo pots')
  await asked[0]?.apply?.('The plan\n\nOur final offer stands in our long list, and so does the price.\n\nClay\nPots')
  expect(editor.getHTML()).toContain('<h2>The plan</h2><p>Our <strong>final</strong> offer stands in <a')
  expect(editor.getHTML()).toMatch(/>our long list<\/a>, and so does <em>the<\/em> price\.<\/p><ul><li><p>Clay<\/p><\/li><li><p>Pots/)
})

test('a translation stands beside its text, and with nothing selected the whole text is worked on', async () => {
  open()
  const editor = write('Tea', 'Cake')
  editor.commands.setTextSelection({ from: 1, to: 4 })
  translateText(editor, 'German')
  await asked[0]?.apply?.('Tee')
  expect(textsOf(editor)).toEqual(['Tea', 'Tee', 'Cake'])
  editor.commands.setTextSelection(1)
  rewriteText(editor, { label: 'Fix grammar', instruction: 'Fix' })
  expect(asked[1]?.text).toBe('Tea\nTee\nCake')
})

test('a draft comes formatted, without pictures from elsewhere, and goes to the caret', async () => {
  open()
  const html = '<h2>Plan</h2><p>First <strong>tea</strong><img src="https://example.org/x.png"></p>'
  answerCalls({ ai: { suggestDocContent: () => ({ ok: true, html }) } })
  const editor = write('Before', '')
  editor.commands.setTextSelection(9)
  draftText(editor)
  const result = (await asked[0]?.make?.('A plan')) ?? ''
  expect(result).not.toContain('img')
  expect(await asked[0]?.apply?.(result)).toBeNull()
  expect(editor.getHTML()).toContain('First <strong>tea</strong>')
  expect(textsOf(editor)[0]).toBe('Before')
  // Not every model keeps to the form that it is asked for.
  answerCalls({ ai: { suggestDocContent: () => ({ ok: true, html: '## Cakes\n\nFirst **plum**' }) } })
  expect(await asked[0]?.apply?.((await asked[0]?.make?.('A plan')) ?? '')).toBeNull()
  expect(editor.getHTML()).toMatch(/<h2[^>]*>Cakes<\/h2><p>First <strong>plum<\/strong>/)
})

test('a summary is made of the whole document, however long', async () => {
  open()
  let prompt = ''
  answerCalls({
    ai: {
      suggestDocContent(input: { prompt: string }) {
        prompt = input.prompt
        return { ok: true, html: '<p>On tea.</p>' }
      },
    },
  })
  const editor = write('Tea. '.repeat(5000), 'The end.')
  summariseText(editor)
  expect(await asked[0]?.make?.(asked[0].instruction)).toContain('On tea.')
  expect([prompt.startsWith('Summarise the following document'), prompt.endsWith('The end.')]).toEqual([true, true])
})
