import { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { buildDocEditorExtensions } from './extensions.ts'
import { keepPlace } from './keepPlace.ts'

const PICTURE = [{ type: 'image', attrs: { src: 'zv-file://a' } }, { type: 'paragraph' }]
const END = { from: 11, to: 11 }

/** The picture is a star, and "!" is what is typed once it is there. */
test.each([
  { what: 'where the caret waits', caret: END, act: () => {}, lines: ['We met Bea', '*', '!'] },
  {
    what: 'before the words written since',
    caret: END,
    act: (editor: Editor) => editor.commands.insertContent(' and Tom'),
    lines: ['We met Bea', '*', ' and Tom!'],
  },
  {
    what: 'in its place when one goes on above',
    caret: END,
    act: (editor: Editor) => editor.chain().setTextSelection(1).insertContent('Today: ').run(),
    lines: ['Today: !We met Bea', '*', ''],
  },
  {
    what: 'beside what was written over the marked words',
    caret: { from: 8, to: 11 },
    act: (editor: Editor) => editor.commands.insertContent('Tom'),
    lines: ['We met ', '*', 'Tom!'],
  },
])('a picture that comes late stands $what', ({ caret, act, lines }) => {
  const editor = new Editor({ extensions: buildDocEditorExtensions({}), content: '<p>We met Bea</p>' })
  editor.commands.setTextSelection(caret)
  const place = keepPlace(editor)
  act(editor)
  place.insert(PICTURE)
  editor.commands.insertContent('!')
  const shown: string[] = []
  editor.state.doc.forEach((node) => void shown.push(node.type.name === 'image' ? '*' : node.textContent))
  expect(shown).toEqual(lines)
  editor.destroy()
})
