import { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { ExternalFile, type FileState } from './externalFile.ts'
import { loadSource, SourceBlock, writeSource } from './sourceBlocks.ts'

const FILE = `---
title: Opening
---

# The day   

Some *words*  with odd   spaces
over two lines.

* one
* two[^1]

+ three
+ four

1. five
  - inside

- [ ] six

<details><summary>More</summary>hidden</details>

![A cup](cup.png)

| a | b |
|---|:-:|
| 1 | 2 |

[^1]: A note.

The end`

let editor: Editor
beforeEach(() => {
  vi.useFakeTimers()
  const extensions = buildDocEditorExtensions({ breaks: false, more: [SourceBlock] })
  editor = new Editor({ element: document.createElement('div'), extensions })
})
afterEach(() => {
  editor.destroy()
  vi.useRealTimers()
})

/** Puts a letter behind the first place where the words stand. */
const typeAfter = (words: string, text: string) => {
  let at = -1
  editor.state.doc.descendants((node, position) => {
    const found = node.isText && at < 0 ? (node.text?.indexOf(words) ?? -1) : -1
    if (found >= 0) at = position + found + words.length
  })
  editor.commands.insertContentAt(at, text)
}

test.each([FILE, FILE.replaceAll('\n', '\r\n'), `${FILE}\n`, 'x', '', '\n\nx\n\n\n'])(
  'a file that nobody changes is written as it was: %j',
  (content) => {
    const file = loadSource(editor, content)
    expect(writeSource(editor, file)).toBe(content)
  },
)

test.each([
  ['The end', '!', 'The end', 'The end!'],
  ['four', '!', '+ four', '+ four!'],
  ['The day', '!', '# The day   ', '# The day!'],
  ['inside', '!', '  - inside', '  - inside!'],
])('a letter after "%s" changes one line', (words, text, line, changed) => {
  const file = loadSource(editor, FILE)
  typeAfter(words, text)
  expect(writeSource(editor, file)).toBe(FILE.replace(line, changed))
})

test('a new paragraph comes between its neighbours, which stay as they were', () => {
  const file = loadSource(editor, 'one\n\n*  two*\n')
  editor.commands.insertContentAt(5, { type: 'paragraph', content: [{ type: 'text', text: 'new' }] })
  expect(writeSource(editor, file)).toBe('one\n\nnew\n\n*  two*\n')
})

test('writes come after a pause, one at a time, and never over another program', async () => {
  let disk = 'one\n'
  const core: FakeCore = answerCalls({
    mdext: {
      read: () => ({ ok: true, content: disk }),
      write: (_path, content) => {
        disk = content
        return { ok: true }
      },
    },
  })
  let state: FileState = { at: 'loading' }
  const file = new ExternalFile('/a.md', editor, (next) => {
    state = next
  })
  await vi.advanceTimersByTimeAsync(0)
  expect(state).toEqual({ at: 'clean' })
  typeAfter('one', ' two')
  await vi.advanceTimersByTimeAsync(200)
  typeAfter('one two', ' three')
  expect(state.at).toBe('dirty')
  await vi.advanceTimersByTimeAsync(900)
  expect([disk, core.argsOf('mdext:write').length, state.at]).toEqual(['one two three\n', 1, 'clean'])

  disk = 'theirs\n'
  typeAfter('three', ' four')
  await vi.advanceTimersByTimeAsync(900)
  expect([disk, state]).toEqual(['theirs\n', { at: 'changed', theirs: 'theirs\n' }])
  await file.keepMine()
  expect([disk, state.at]).toEqual(['one two three four\n', 'clean'])
  typeAfter('four', '!')
  file.close()
  await vi.advanceTimersByTimeAsync(0)
  expect(disk).toBe('one two three four!\n')
})

test('nothing empties a file or loses words: the first undo, another program, a full disk, leaving before one has chosen', async () => {
  let [disk, isFull] = ['one\n', false]
  answerCalls({
    mdext: {
      read: () => ({ ok: true, content: disk }),
      write(_path, content) {
        if (isFull) return { ok: false, error: 'no space left' }
        disk = content
        return { ok: true }
      },
    },
  })
  let state: FileState = { at: 'loading' }
  const open = async () => {
    const file = new ExternalFile('/b.md', editor, (next) => {
      state = next
    })
    await vi.advanceTimersByTimeAsync(0)
    return file
  }
  const shown = () => editor.getText()
  const close = async (file: ExternalFile) => {
    file.close()
    await vi.advanceTimersByTimeAsync(0)
  }

  let file = await open()
  editor.commands.undo()
  await vi.advanceTimersByTimeAsync(900)
  expect([shown(), disk]).toEqual(['one', 'one\n'])

  disk = 'theirs\n'
  window.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(0)
  expect([shown(), state.at]).toEqual(['theirs', 'clean'])

  disk = 'theirs again\n'
  typeAfter('theirs', ' and mine')
  await vi.advanceTimersByTimeAsync(900)
  typeAfter('mine', ', all of it')
  await close(file)
  file = await open()
  expect([shown(), disk, state]).toEqual(['theirs and mine, all of it', 'theirs again\n', { at: 'changed', theirs: 'theirs again\n' }])
  file.takeTheirs()
  expect(shown()).toBe('theirs again')
  editor.commands.undo()
  expect(shown()).toBe('theirs and mine, all of it')
  editor.commands.redo()
  await vi.advanceTimersByTimeAsync(900)

  isFull = true
  typeAfter('again', ' and again')
  await close(file)
  isFull = false
  file = await open()
  expect([shown(), disk, state.at]).toEqual(['theirs again and again', 'theirs again and again\n', 'clean'])
  await close(file)
  await close(await open())
  expect(disk).toBe('theirs again and again\n')
})
