import { Schema } from '@tiptap/pm/model'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { EditorView } from '@tiptap/pm/view'
import { afterEach, expect, test, vi } from 'vitest'
import { heardCaret } from './heardCaret.ts'

afterEach(() => void vi.useRealTimers())

/** A browser puts the caret at the beginning when a text gets the focus, and tells of a moved one only later. */
function openText() {
  vi.useFakeTimers()
  const schema = new Schema({ nodes: { doc: { content: 'line' }, line: { content: 'text*', toDOM: () => ['p', 0] }, text: {} } })
  const doc = schema.node('doc', null, schema.node('line', null, schema.text('Fair')))
  document.addEventListener('selectionchange', (event) => event.stopImmediatePropagation(), true)
  const place = document.body.appendChild(document.createElement('div'))
  const state = EditorState.create({ doc, selection: TextSelection.atEnd(doc), plugins: [heardCaret()] })
  const view = new EditorView({ mount: place }, { state })
  const words = place.querySelector('p')?.firstChild as Text
  place.addEventListener('focus', () => getSelection()?.collapse(words, 0), true)
  const press = (key: string) => place.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  return { place, view, words, press }
}

test('a caret that a key brings to the very beginning right after the focus stays there, also where a busy page comes to it late', () => {
  const { view, words, press } = openText()
  view.focus()
  expect(getSelection()?.focusOffset).toBe(4)
  press('Home')
  getSelection()?.collapse(words, 0)
  vi.advanceTimersByTime(20)
  expect(getSelection()?.focusOffset).toBe(0)
  view.destroy()
})

test('a letter that is typed as soon as a field has given the keyboard back stands where the caret was', () => {
  const { place, view, press } = openText()
  place.tabIndex = 0
  place.focus()
  expect(getSelection()?.focusOffset).toBe(0)
  press('x')
  expect(getSelection()?.focusOffset).toBe(4)
  view.destroy()
})
