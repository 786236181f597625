import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { type ComponentType, Suspense } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { READ_ONLY_REASON } from '../editorKit/index.ts'
import { textSizeOf } from '../elements/index.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { type DocumentEditorProps, documentEditorOf } from '../lib/documents/editors.tsx'
import { besideWords } from '../lib/richText/besideWords.ts'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { editorMarkup } from '../lib/richText/pastedMarkdown.ts'
import { sanitizeHtml } from '../lib/services/sanitizeHtml.ts'
import { noteMadeHere } from '../lib/stores/madeHere.ts'
import { addCells } from './addCells.ts'
import { buildWriteCommands, type DocActions } from './commands.ts'
import { commentTextIndex, makeCommentAnchor, placeOfAnchor } from './comments/anchors.ts'
import { DocEditor } from './DocEditor.tsx'
import { commentDecorations, commentRanges } from './extensions/commentDecorations.ts'
import { countKeptInNotes, docSearch, getSearchPosition, wordsOfNote } from './extensions/docSearch.ts'
import { findSlashCommands, slashCommand } from './extensions/slashCommand.ts'
import { insertParts } from './extensions/tableOfContents.ts'
import { trackChanges } from './extensions/trackChanges.ts'
import { watchFacts } from './facts.ts'
import { keepSteps, recallSteps } from './keptSteps.ts'
import { pasteRows } from './pasteText.ts'
import { applyStyleEverywhere, captureStyle, clearFormattingKey, describeCapturedStyle } from './textStyle.ts'
import { insertImported } from './useDocActions.ts'

const made: Editor[] = []
const write = (...paragraphs: string[]) => {
  const content = paragraphs.map((text) => ({ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }))
  const extensions = buildDocEditorExtensions({ more: [slashCommand, docSearch, trackChanges, commentDecorations, insertParts] })
  const editor = new Editor({ element: document.createElement('div'), extensions, content: { type: 'doc', content } })
  made.push(editor)
  return editor
}
beforeEach(() => void answerCalls({ tables: { list: () => [] } }))
afterEach(() => {
  cleanup()
  for (const editor of made.splice(0)) editor.destroy()
  localStorage.clear()
})

/** "old[-] new[+]" */
const marked = (editor: Editor) => {
  const parts: string[] = []
  editor.state.doc.descendants((node) => {
    if (!node.isText) return
    const names = node.marks.map(({ type }) => type.name)
    parts.push(`${node.text}${names.includes('deletion') ? '[-]' : ''}${names.includes('insertion') ? '[+]' : ''}`)
  })
  return parts.join('|')
}
const key = (editor: Editor, name: string, ctrlKey = false) => {
  const event = new KeyboardEvent('keydown', { key: name, ctrlKey, bubbles: true, cancelable: true })
  editor.view.someProp('handleKeyDown', (run) => run(editor.view, event))
  return event
}
const type = (editor: Editor, text: string) => {
  const { from, to } = editor.state.selection
  const taken = editor.view.someProp('handleTextInput', (run) => run(editor.view, from, to, text, () => editor.state.tr))
  if (!taken) editor.view.dispatch(editor.state.tr.insertText(text, from, to))
}

test('while suggesting, what is taken away stays struck and what is written is marked', () => {
  const editor = write('one two three')
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection({ from: 5, to: 8 })
  type(editor, 'x')
  expect(marked(editor)).toBe('one |two[-]|x[+]| three')
  expect(editor.state.selection.from).toBe(9)
  // An own insertion simply goes.
  key(editor, 'Backspace')
  expect(marked(editor)).toBe('one |two[-]| three')
  editor.commands.acceptAllChanges()
  expect(marked(editor)).toBe('one  three')
  editor.commands.undo()
  expect(marked(editor)).toBe('one |two[-]| three')
  editor.commands.rejectAllChanges()
  expect(marked(editor)).toBe('one two three')
})

test.each(['x', '/'])('while suggesting, "%s" over everything takes nothing away', (character) => {
  const editor = write('one', 'two')
  editor.commands.setSuggesting(true)
  editor.commands.selectAll()
  type(editor, character)
  expect(marked(editor)).toBe(`one[-]|two[-]|${character}[+]`)
  editor.commands.rejectAllChanges()
  expect(marked(editor)).toBe('one|two')
})

test('while suggesting, what was replaced is replaced once', () => {
  const editor = write('a heavy pan and a heavy lid')
  editor.commands.setSuggesting(true)
  editor.commands.setSearch('heavy')
  editor.commands.replaceAllMatches('light')
  expect([editor.commands.replaceAllMatches('light'), getSearchPosition(editor).count]).toEqual([false, 0])
  editor.commands.acceptAllChanges()
  expect(marked(editor)).toBe('a light pan and a light lid')
})

test('undoing a cut while suggesting brings back text, not a suggestion', () => {
  const editor = write('keep', 'cut me')
  editor.commands.setSuggesting(true)
  editor.view.dispatch(editor.state.tr.delete(6, 14))
  editor.commands.undo()
  expect(marked(editor)).toBe('keep|cut me')
  editor.commands.rejectAllChanges()
  expect(marked(editor)).toBe('keep|cut me')
})

test('rejecting brings back the text as it was: paragraphs, looks, and what was cut', () => {
  const editor = write('one two', 'three')
  const before = editor.getJSON()
  const reject = () => {
    editor.commands.rejectAllChanges()
    expect(editor.getJSON()).toEqual(before)
  }
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(4)
  editor.commands.splitBlock()
  type(editor, 'new')
  editor.commands.splitBlock()
  expect(editor.state.doc.childCount).toBe(4)
  reject()
  // Over the end of a paragraph, as Ctrl+X does it.
  editor.view.dispatch(editor.state.tr.delete(5, 12))
  expect(marked(editor)).toBe('one |two[-]|th[-]|ree')
  reject()
  editor.commands.setTextSelection({ from: 1, to: 4 })
  editor.commands.toggleBold()
  editor.commands.toggleHeading({ level: 1 })
  expect(editor.getJSON()).toEqual(before)
  editor.commands.setTextSelection(10)
  key(editor, 'Backspace')
  expect(editor.getJSON()).toEqual(before)
  expect(editor.state.selection.from).toBe(8)
})

test('a suggested item of a list goes back into the one before it', () => {
  const editor = write('one two')
  editor.commands.setTextSelection(4)
  editor.commands.toggleBulletList()
  const before = editor.getJSON()
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(7)
  editor.commands.splitListItem('listItem')
  type(editor, 'new')
  expect(editor.state.doc.firstChild?.childCount).toBe(2)
  editor.commands.rejectAllChanges()
  expect(editor.getJSON()).toEqual(before)
})

test('accepting keeps new paragraphs, and one change can be settled alone', () => {
  const editor = write('one two')
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(4)
  editor.commands.splitBlock()
  type(editor, 'x')
  editor.commands.setTextSelection({ from: 2, to: 4 })
  type(editor, 'y')
  expect(marked(editor)).toBe('o|ne[-]|y[+]|x[+]| two')
  editor.commands.setTextSelection(3)
  editor.commands.rejectChange()
  expect(marked(editor)).toBe('one|x[+]| two')
  editor.commands.acceptAllChanges()
  expect(marked(editor)).toBe('one|x two')
  expect(editor.state.doc.childCount).toBe(2)
  expect(editor.state.doc.child(1).attrs.added).toBeNull()
})

test('what was struck or added as a whole goes without leaving an empty paragraph or row', () => {
  const editor = write('')
  const change = (tag: string) => `${tag} class="tc-${tag === 'ins' ? 'insert' : 'delete'}" data-author="Ann" data-ts="1"`
  const row = (tag: string, mark = '') => {
    const cell = (text: string) => `<td><p${mark}><${change(tag)}>${text}</${tag}></p></td>`
    return `<tr>${cell('a')}${cell('b')}</tr>`
  }
  const kept = '<tr><td><p>1</p></td><td><p></p></td></tr>'
  const text = `<p>one</p><p><${change('del')}>two</del></p><p data-added=""><${change('ins')}>three</ins></p>`
  const html = `${text}<ul><li><p><${change('del')}>x</del></p></li></ul><table><tbody>${kept}${row('del')}${row('ins', ' data-added=""')}</tbody></table>`
  const shown = () => {
    const found: string[] = []
    editor.state.doc.descendants((node) => void (node.isTextblock && found.push(node.textContent)))
    return found.join('|')
  }
  editor.commands.setContent(html)
  editor.commands.acceptAllChanges()
  expect(shown()).toBe('one|three|1||a|b|')
  editor.commands.setContent(html)
  editor.commands.rejectAllChanges()
  expect(shown()).toBe('one|two|x|1||a|b|')
})

test('letters typed or struck one after the other are one change', () => {
  const editor = write('one two')
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(8)
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const step of ['a', 'b', 'c']) {
    type(editor, step)
    vi.advanceTimersByTime(150)
  }
  editor.commands.setTextSelection(4)
  for (const name of ['Backspace', 'Backspace']) {
    key(editor, name)
    vi.advanceTimersByTime(150)
  }
  vi.useRealTimers()
  expect(marked(editor)).toBe('o|ne[-]| two|abc[+]')
})

test('Backspace strikes a whole character, however many letters it is made of', () => {
  const editor = write('ab👩‍👩‍👧')
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  key(editor, 'Backspace')
  expect(marked(editor)).toBe('ab|👩‍👩‍👧[-]')
})

test('while suggesting, Ctrl Backspace and Ctrl Delete strike one word after the other', () => {
  const editor = write('one two, three ')
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection(16)
  for (let press = 0; press < 3; press++) key(editor, 'Backspace', true)
  expect(marked(editor)).toBe('one |two, three [-]')
  editor.commands.setTextSelection(1)
  key(editor, 'Delete', true)
  expect(marked(editor)).toBe('one[-]| |two, three [-]')
})

test('whoever comes back to a text can undo and redo there, unless somebody else has changed it', () => {
  const editor = write('one', 'two')
  editor.commands.setTextSelection(4)
  type(editor, '!')
  editor.commands.setTextSelection(9)
  editor.commands.toggleHeading({ level: 2 })
  editor.commands.undo()
  editor.commands.setTextSelection({ from: 2, to: 8 })
  keepSteps('plan', editor.state)
  const again = write('one!', 'two')
  recallSteps('plan', again)
  expect([again.state.selection.from, again.state.selection.to]).toEqual([8, 8])
  again.commands.redo()
  expect(again.getHTML()).toMatch(/one!<\/p><h2[^>]*>two/)
  again.commands.undo()
  again.commands.undo()
  expect(again.getText()).toBe('one\n\ntwo')
  const changed = write('one!', 'two and more')
  recallSteps('plan', changed)
  expect(changed.can().undo()).toBe(false)
})

test('searching marks all matches, goes round the end, and replaces in one step', () => {
  const editor = write('aaaa', 'a cat, a category')
  editor.commands.setSearch('aa')
  expect(getSearchPosition(editor).count).toBe(2)
  editor.commands.setSearch('cat', { wholeWord: true })
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  editor.commands.findNext()
  expect([editor.state.selection.from, getSearchPosition(editor)]).toEqual([9, { count: 1, index: 1 }])
  editor.commands.setSearch('CAT')
  editor.commands.replaceAllMatches('dog')
  expect(editor.getText()).toBe('aaaa\n\na dog, a dogegory')
  editor.commands.undo()
  expect(editor.getText()).toBe('aaaa\n\na cat, a category')
  editor.commands.setSearch('(', { regex: true })
  expect(editor.commands.findNext()).toBe(false)
})

test('a phrase is found whatever its words look like, but not across a footnote', () => {
  const editor = write()
  editor.commands.setContent('<p>The final <b>offer</b> stands. Our final offer is <sup data-footnote="x"></sup>fair.</p>')
  editor.commands.setSearch('final offer')
  expect(getSearchPosition(editor).count).toBe(2)
  editor.commands.replaceAllMatches('price')
  expect(editor.getText()).toContain('The price stands. Our price is')
  editor.commands.setSearch('is.*fair', { regex: true })
  expect(getSearchPosition(editor).count).toBe(0)
})

test('a table that was pasted as a suggestion goes again with all others, and stays when it is accepted', () => {
  const settled = (how: 'acceptAllChanges' | 'rejectAllChanges') => {
    const editor = write('Prices', 'Terms')
    editor.commands.setSuggesting(true)
    editor.commands.setTextSelection(7)
    editor.view.pasteHTML('<table><tr><td>Peony</td></tr></table>')
    editor.commands[how]()
    return editor.state.doc.textBetween(0, editor.state.doc.content.size, '|')
  }
  expect([settled('rejectAllChanges'), settled('acceptAllChanges')]).toEqual(['Prices|Terms', 'Prices|Peony||Terms'])
})

test('a section that was moved as a suggestion leaves nothing behind where it is refused', () => {
  const editor = write()
  const text = '<h2>One</h2><ul><li><p>a</p></li><li><p>b</p></li></ul><h2>Two</h2><p>c</p>'
  editor.commands.setContent(text)
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection({ from: 1, to: 14 })
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  editor.commands.deleteSelection()
  editor.commands.setTextSelection(editor.state.doc.content.size - 1)
  editor.view.pasteHTML(dom.innerHTML)
  expect(editor.getText().split(/\n+/)).toEqual(['One', 'a', 'b', 'Two', 'c', 'One', 'a', 'b', ''])
  editor.commands.rejectAllChanges()
  expect(editor.getHTML()).toBe(text)
})

test.each([
  '<h2>one</h2><p>two</p>',
  '<ul><li><p>one</p></li></ul><p>two</p>',
  '<ol><li><p>one</p></li><li><p>two</p></li></ol>',
  '<blockquote><p>one</p></blockquote><p>two</p>',
])('Enter over whole lines puts an empty one in their place: %s', (lines) => {
  const editor = write()
  editor.commands.setContent(`<p>A</p>${lines}<p>B</p>`)
  const words: string[] = []
  const starts: number[] = []
  const read = () => editor.state.doc.descendants((node, at) => void (node.isText && starts.push(at) && words.push(node.text ?? '')))
  read()
  editor.commands.setTextSelection({ from: starts[1] ?? 0, to: (starts[2] ?? 0) + 3 })
  key(editor, 'Enter')
  editor.commands.insertContent('x')
  words.length = 0
  read()
  expect(words).toEqual(['A', 'x', 'B'])
})

test.each(['paragraph', 'bullets'])('the lines of code stay lines as %s', (id) => {
  const editor = write()
  editor.commands.setContent('<pre><code>one\ntwo</code></pre>')
  void buildWriteCommands({ editor, readOnly: false, pageView: true, actions: {} as DocActions })
    .get(`doc-${id}`)
    ?.run()
  expect(editor.getHTML()).toContain('<p>one<br>two</p>')
})

test('Enter over a heading and the beginning of a list takes them away', () => {
  const editor = write()
  editor.commands.setContent('<h2>Head</h2><ul><li><p>done</p></li></ul><p>end</p>')
  editor.commands.setTextSelection({ from: 1, to: 11 })
  key(editor, 'Enter')
  expect(editor.getHTML()).toBe('<ul><li><p></p><p>ne</p></li></ul><p>end</p>')
})

test('a line that was dropped right beside its old place as a suggestion is there again once that is refused', () => {
  const editor = write('one', 'two', 'three')
  const before = editor.getHTML()
  editor.commands.setSuggesting(true)
  const { doc, tr } = editor.state
  const line = doc.child(1)
  editor.view.dispatch(tr.delete(5, 5 + line.nodeSize).insert(5, line))
  expect(editor.getText().match(/two/g)).toHaveLength(2)
  editor.commands.rejectAllChanges()
  expect(editor.getHTML()).toBe(before)
})

test('code that was cut with other lines as a suggestion can be read again', () => {
  const editor = write()
  editor.commands.setContent('<p>one</p><pre><code>two</code></pre><p>three</p>')
  const before = editor.getHTML()
  editor.commands.setSuggesting(true)
  editor.commands.setTextSelection({ from: 1, to: 16 })
  editor.commands.deleteSelection()
  editor.state.doc.check()
  editor.commands.rejectAllChanges()
  expect(editor.getHTML()).toBe(before)
})

const NOTES = '<p>Mill<sup data-footnote="Mill, then mill"></sup> road</p><p>The mill</p>'
const notes = (editor: Editor) => [...editor.getHTML().matchAll(/data-footnote="([^"]*)"/g)].map(([, words]) => words)

test('words in footnotes are found one after the other, and replaced with all others in one step', () => {
  const editor = write()
  editor.commands.setContent(NOTES)
  editor.commands.setSearch('mill')
  editor.commands.setTextSelection(1)
  const go = (step: 'findNext' | 'findPrev') => editor.commands[step]() && getSearchPosition(editor).index
  expect([go('findNext'), go('findNext'), go('findNext'), go('findNext'), go('findPrev'), go('findPrev'), go('findPrev')]).toEqual([
    1, 2, 3, 4, 3, 2, 1,
  ])
  go('findNext')
  expect(wordsOfNote(editor)).toBe('Mill, then mill')
  // With the word looked for in it: the next one is still the one behind.
  editor.commands.replaceCurrent('Windmill')
  expect([notes(editor), go('findNext')]).toEqual([['Windmill, then mill'], 3])
  // The next letter stands behind the note, and never in its place.
  type(editor, '!')
  expect([notes(editor), editor.getText()]).toEqual([['Windmill, then mill'], 'Mill! road\n\nThe mill'])
  editor.commands.replaceAllMatches('barn')
  expect([notes(editor), editor.getText()]).toEqual([['Windbarn, then barn'], 'barn! road\n\nThe barn'])
  editor.commands.undo()
  expect([notes(editor), editor.getText()]).toEqual([['Windmill, then mill'], 'Mill! road\n\nThe mill'])
})

test('while suggesting, footnotes keep their words, except those that are suggested themselves', () => {
  const editor = write()
  editor.commands.setContent(NOTES)
  editor.commands.setSuggesting(true)
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, { type: 'footnote', attrs: { text: 'new mill' } })
  editor.commands.setSearch('mill')
  expect([getSearchPosition(editor).count, countKeptInNotes(editor)]).toEqual([5, 2])
  editor.commands.replaceAllMatches('barn')
  expect([notes(editor), getSearchPosition(editor).count]).toEqual([['Mill, then mill', 'new barn'], 2])
  editor.commands.rejectAllChanges()
  expect([notes(editor), editor.getText()]).toEqual([['Mill, then mill'], 'Mill road\n\nThe mill'])
})

test('searching steps through matches side by side, and replaces nothing but a match', () => {
  const editor = write('aaaa and more')
  editor.commands.setSearch('aa')
  editor.commands.setTextSelection(1)
  const steps = (['findNext', 'findNext', 'findPrev'] as const).map((step) => editor.commands[step]() && editor.state.selection.from)
  expect(steps).toEqual([1, 3, 1])
  editor.commands.setTextSelection({ from: 1, to: 14 })
  expect(editor.commands.replaceCurrent('b')).toBe(false)
  expect(editor.getText()).toBe('aaaa and more')
})

test('the look of some words goes to all others in one step, and takes nothing from them', () => {
  const editor = write('loud', 'soft')
  const red = { type: 'textStyle', attrs: { color: '#dc2626' } }
  editor.commands.insertContentAt({ from: 1, to: 5 }, { type: 'text', text: 'loud', marks: [{ type: 'bold' }, red] })
  editor.chain().setTextSelection({ from: 7, to: 11 }).toggleItalic().setTextSelection({ from: 1, to: 11 }).run()
  expect(describeCapturedStyle(captureStyle(editor).style)).toEqual([])
  editor.commands.setTextSelection({ from: 1, to: 5 })
  const capture = captureStyle(editor)
  expect(describeCapturedStyle(capture.style)).toEqual(['Bold', 'Text colour #dc2626'])
  applyStyleEverywhere(editor, capture)
  editor.commands.setTextSelection({ from: 7, to: 11 })
  expect(captureStyle(editor).style).toEqual({ bold: true, italic: true, color: '#dc2626' })
  editor.commands.undo()
  editor.commands.setTextSelection({ from: 7, to: 11 })
  expect(captureStyle(editor).style).toEqual({ italic: true })
})

test('cells become a table, and lines that only hold tabs stay text', () => {
  const editor = write('')
  expect(pasteRows(editor, 'if x:\n\treturn')).toBe(false)
  expect(pasteRows(editor, 'Name\tCost\nClay\t640\n')).toBe(true)
  expect(editor.getHTML()).toMatch(/<th.*Name.*<th.*Cost.*<td.*Clay.*<td.*640/)
})

test('what is typed after pasting a table stands below it, and in a table it stays there', () => {
  const editor = write('Prices', '')
  editor.commands.setTextSelection(9)
  const table = '<table><tr><th>Peony</th></tr><tr><td>2.40</td></tr></table>'
  editor.view.pasteHTML(table)
  type(editor, 'Per stem.')
  expect(editor.state.doc.textBetween(0, editor.state.doc.content.size, '|')).toBe('Prices|Peony|2.40|Per stem.')
  editor.commands.undo()
  editor.commands.undo()
  expect(editor.getText().trim()).toBe('Prices')
  // Between others it joins none of them, but goes on with the paragraph that the table has parted.
  for (const [text, at, below] of [
    ['<p>Prices</p><p></p><h2>Terms</h2>', 9, 'Per stem.|Terms|'],
    ['<ul><li><p>Prices</p></li><li><p>Terms</p></li></ul>', 9, 'Per stem.|Terms|'],
    ['<p>Prices hold</p><p>Terms</p>', 7, 'Per stem. hold|Terms'],
  ] as const) {
    editor.commands.setContent(text)
    editor.commands.setTextSelection(at)
    editor.view.pasteHTML(table)
    type(editor, 'Per stem.')
    expect(editor.state.doc.textBetween(0, editor.state.doc.content.size, '|')).toBe(`Prices|Peony|2.40|${below}`)
  }
  editor.commands.setContent(table)
  editor.commands.setTextSelection(4)
  editor.view.pasteHTML('<p>Rose</p>')
  type(editor, '!')
  expect(editor.getText()).toContain('Rose!Peony')
})

test('what is typed after adding rows and columns stands in their first cells', () => {
  const editor = write('')
  editor.commands.setContent('<table><tr><th>Item</th><th>Price</th></tr><tr><td>Arch</td><td>480</td></tr></table>')
  const placeOf = (text: string) => {
    let at = 0
    editor.state.doc.descendants((node, pos) => {
      if (node.text === text) at = pos + 1
    })
    return at
  }
  for (const [side, word] of [
    ['below', 'b'],
    ['above', 'a'],
    ['left', 'l'],
    ['right', 'r'],
  ] as const) {
    editor.commands.setTextSelection(placeOf('480'))
    addCells(editor.chain(), side).run()
    type(editor, word)
  }
  const rows = [...editor.view.dom.querySelectorAll('tr')].map(({ cells }) => [...cells].map(({ textContent }) => textContent).join('|'))
  expect(rows).toEqual(['Item|l|Price|r', 'a|||', 'Arch||480|', 'b|||'])
})

test('what is typed in a new row stands as its column does', () => {
  const editor = write('')
  const right = 'style="text-align: right"'
  editor.commands.setContent(`<table><tr><th>Item</th><th>Price</th></tr><tr><td>Arch</td><td><p ${right}>480</p></td></tr></table>`)
  editor.commands.setTextSelection(editor.state.doc.content.size - 4)
  key(editor, 'Tab')
  addCells(editor.chain(), 'above').run()
  const aligned = [...editor.view.dom.querySelectorAll('tr')].map(({ cells }) =>
    [...cells].map((cell) => cell.querySelector('p')?.style.textAlign),
  )
  expect(aligned).toEqual([
    ['', ''],
    ['', 'right'],
    ['', 'right'],
    ['', 'right'],
  ])
})

test('the key that clears the formatting decides about no suggestion', () => {
  const editor = new Editor({ element: null, extensions: buildDocEditorExtensions({ more: [trackChanges, clearFormattingKey] }) })
  made.push(editor)
  editor.mount(document.createElement('div'))
  editor.commands.setContent('<h2><b>Ask</b> <del class="tc-delete">the Harpers</del><ins class="tc-insert">Ana</ins></h2>')
  editor.commands.selectAll()
  key(editor, '\\', true)
  expect(marked(editor)).toBe('Ask |the Harpers[-]|Ana[+]')
  expect(editor.getHTML()).toMatch(/^<p>Ask </)
})

test('with nothing left to redo the key takes no step back, also with Caps Lock', () => {
  const editor = new Editor({ element: null, extensions: buildDocEditorExtensions() })
  made.push(editor)
  editor.mount(document.createElement('div'))
  editor.commands.insertContent('One')
  const event = new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, shiftKey: true })
  editor.view.someProp('handleKeyDown', (run) => run(editor.view, event))
  expect(editor.getText()).toBe('One')
})

test('contents leave out what is suggested to go', () => {
  const editor = write('')
  const content = '<h2><del class="tc-delete">Money</del><ins class="tc-insert">Accounts</ins></h2>'
  editor.chain().insertContent(content).insertTableOfContents().run()
  expect(marked(editor)).toBe('Money[-]|Accounts[+]')
  expect(editor.getJSON().content.find(({ type }) => type === 'tableOfContents')?.attrs).toMatchObject({
    items: [{ level: 2, text: 'Accounts' }],
  })
})

test('a footnote stands behind the selected words', () => {
  const editor = write('one two')
  editor.commands.setTextSelection({ from: 1, to: 4 })
  editor.commands.insertFootnote()
  expect(editor.state.doc.textBetween(1, 9, '', '*')).toBe('one* two')
})

test('what is let go over a word goes above or below its paragraph', () => {
  const seen = [2, 3, 5].map((at) => {
    const editor = write('Jam', 'free')
    editor.commands.setTextSelection(besideWords(editor.state.doc, at))
    editor.commands.insertContent([{ type: 'horizontalRule' }, { type: 'paragraph' }])
    return editor.getText({ blockSeparator: '|', textSerializers: { horizontalRule: () => '*' } }).replace(/\|+/g, '|')
  })
  expect(seen).toEqual(['*|Jam|free', 'Jam|*|free', 'Jam|*|free'])
})

test('words typed behind a footnote look like those before it', () => {
  const editor = write('')
  editor.commands.setContent('<p><b>Kiln</b><sup data-footnote="x"></sup> and</p>')
  editor.commands.setTextSelection(6)
  type(editor, 's')
  expect(editor.getHTML()).toMatch(/<\/sup><strong>s<\/strong> and/)
})

test('taking back what was pasted leaves the words typed right before and after it', () => {
  const editor = write('')
  const texts = () => editor.getText()
  editor.view.dispatch(editor.state.tr.insertText('We ask for '))
  editor.view.pasteText('48,350')
  editor.view.dispatch(editor.state.tr.insertText(' euros'))
  const seen = [texts()]
  for (let step = 0; step < 2; step++) {
    editor.commands.undo()
    seen.push(texts())
  }
  expect(seen).toEqual(['We ask for 48,350 euros', 'We ask for 48,350', 'We ask for '])
})

test('what is cut from a document and pasted again is still the same', () => {
  const paragraph = (...content: object[]) => ({ type: 'paragraph', content })
  const link = { type: 'link', attrs: { href: 'ombrix://desk/1' } }
  const cell = { type: 'tableCell', attrs: { colwidth: [140] }, content: [paragraph({ type: 'text', text: 'x' })] }
  const editor = write('')
  editor.commands.setContent([
    paragraph({ type: 'text', text: 'Desk', marks: [link] }, { type: 'footnote', attrs: { text: 'why' } }, { type: 'footnote' }),
    { type: 'table', content: [{ type: 'tableRow', content: [cell] }] },
    { type: 'unknownBlock', attrs: { part: { type: 'hologram' } } },
    paragraph({ type: 'text', text: 'end', marks: [{ type: 'unknownMark', attrs: { part: { type: 'glow' } } }] }),
  ])
  const before = editor.getJSON()
  const markup = editorMarkup(editor)
  editor.commands.clearContent()
  editor.view.pasteHTML(sanitizeHtml(markup))
  const tidy = (node: object) => JSON.stringify(node).replace(/"lineHeight":""/g, '"lineHeight":null')
  expect(JSON.parse(tidy(editor.getJSON()))).toMatchObject(JSON.parse(tidy(before)))
})

test('comments keep to their words', () => {
  const editor = write('the words at the wheel')
  editor.commands.setCommentRanges([
    { id: 'wide', from: 1, to: 99, state: 'open' },
    { id: 'narrow', from: 5, to: 10, state: 'open' },
    { id: 'empty', from: 5, to: 5, state: 'open' },
    { id: 'done', from: 5, to: 7, state: 'resolved' },
  ])
  editor.commands.insertContentAt(1, 'Now ')
  expect(commentRanges(editor.state).get('narrow')).toEqual({ from: 9, to: 14 })
})

test('a comment is about all of its words again when a part of them comes back', () => {
  const editor = write('It takes three days', 'and costs more')
  editor.commands.setCommentRanges([{ id: 'one', from: 10, to: 31, state: 'open' }])
  const words = () => {
    const { from, to } = commentRanges(editor.state).get('one') ?? { from: 0, to: 0 }
    return editor.state.doc.textBetween(from, to, '|')
  }
  const whole = words()
  editor.commands.deleteRange({ from: 16, to: 26 })
  expect(words()).toBe('three costs')
  // As the editor does after each pause.
  editor.commands.setCommentRanges([{ id: 'one', ...(commentRanges(editor.state).get('one') ?? { from: 0, to: 0 }), state: 'open' }])
  editor.commands.undo()
  expect(words()).toBe(whole)
  editor.commands.setSuggesting(true)
  editor.commands.deleteRange({ from: 16, to: 26 })
  expect(words()).toBe(whole)
})

test('a comment finds its words again after the text has changed, and knows the right ones among equals', () => {
  const before = write('a cup for tea', 'a cup for milk')
  const anchor = JSON.stringify(makeCommentAnchor(commentTextIndex(before.state.doc), 18, 21))
  expect(JSON.parse(anchor).quote.text).toBe('cup')
  const after = write('Something new. a cup for tea', '', 'a cup for milk')
  const found = placeOfAnchor(commentTextIndex(after.state.doc), anchor)
  expect(found && after.state.doc.textBetween(found.from, found.to + 9)).toBe('cup for milk')
  expect(placeOfAnchor(commentTextIndex(write('gone').state.doc), anchor)).toBeNull()
})

test.each([
  ['', 13],
  ['tab', 1],
  ['list', 3],
  ['zebra', 0],
])('"/%s" offers %i commands', (query, count) => {
  expect(findSlashCommands(query)).toHaveLength(count)
})

test('all commands exist once, and a read-only document says why it cannot be changed', () => {
  const editor = write('x')
  const actions = new Proxy({}, { get: () => () => undefined }) as DocActions
  const open = buildWriteCommands({ editor, readOnly: false, pageView: true, actions })
  const locked = buildWriteCommands({ editor, readOnly: true, pageView: true, actions })
  expect(open.size).toBe(55)
  expect([open.get('doc-undo')?.enabled?.(), open.get('doc-undo')?.reason?.()]).toEqual([false, 'Nothing to undo.'])
  expect(locked.get('doc-undo')?.reason?.()).toBe(READ_ONLY_REASON)
  const usable = [...locked.values()].filter(({ enabled }) => !enabled || enabled()).map(({ id }) => id)
  expect(usable).toEqual(expect.arrayContaining(['doc-copy', 'doc-select-all', 'doc-find', 'doc-wordcount', 'doc-export-pdf']))
  expect([open.get('doc-page-paged')?.checked?.(), open.get('doc-page-continuous')?.checked?.()]).toEqual([true, false])
})

test.each(['align-center', 'bullets', 'checklist'])('letters chosen bold on an empty line are so after %s', (id) => {
  const editor = write('')
  const commands = buildWriteCommands({ editor, readOnly: false, pageView: true, actions: {} as DocActions })
  editor.commands.toggleBold()
  void commands.get(`doc-${id}`)?.run()
  expect(editor.state.storedMarks?.map(({ type }) => type.name)).toEqual(['bold'])
})

test('a stored document keeps what this version does not know, and gets its wrapper with the first style', async () => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const body = { type: 'doc', content: [paragraph('x'), { type: 'hologram', attrs: { depth: 3 } }] }
  const onChange = vi.fn()
  let editor: Editor | undefined
  render(
    <DocEditor
      documentId="d"
      title="Letter"
      body={body}
      onChange={onChange}
      onEditorReady={(ready) => {
        editor = ready
      }}
    />,
  )
  const last = () => {
    const [read] = onChange.mock.lastCall as [() => unknown]
    return read()
  }
  await act(async () => void editor?.commands.insertContentAt(1, 'y'))
  expect(last()).toMatchObject({ type: 'doc', content: [{}, { type: 'hologram', attrs: { depth: 3 } }, {}] })
  fireEvent.click(screen.getByTestId('doc-line-spacing'))
  fireEvent.click(screen.getByText('Double'))
  expect(last()).toMatchObject({ content: [{ attrs: { lineHeight: '2.4' } }, {}, {}] })
  fireEvent.click(screen.getByTestId('doc-rail-styles'))
  fireEvent.click(screen.getAllByRole('button', { name: 'Italic' }).at(-3) as HTMLElement)
  expect(last()).toMatchObject({ headingStyles: { 1: { italic: true } }, doc: { type: 'doc' } })
  fireEvent.click(screen.getByTestId('doc-ribbon-tab-layout'))
  fireEvent.click(screen.getByTestId('doc-paper-size'))
  expect(last()).toMatchObject({ headingStyles: { 1: { italic: true } }, page: { size: 'a4' } })

  // Each of these is a step, and none takes a word along.
  const undo = () => act(async () => void editor?.commands.undo())
  await undo()
  expect(last()).toMatchObject({ headingStyles: { 1: { italic: true } }, doc: { content: [{ attrs: { lineHeight: '2.4' } }, {}, {}] } })
  expect(last()).not.toHaveProperty('page')
  await undo()
  expect(last()).toMatchObject({ headingStyles: {}, doc: { content: [{ attrs: { lineHeight: '2.4' } }, {}, {}] } })
  await act(async () => void editor?.commands.redo())
  await act(async () => void editor?.commands.redo())
  expect(last()).toMatchObject({ headingStyles: { 1: { italic: true } }, page: { size: 'a4' } })
})

test('an editor that is loaded already is there with the first picture, or the first letters would be lost', async () => {
  const entry = documentEditorOf('doc')
  await entry?.load()
  const Editor = entry?.component as ComponentType<DocumentEditorProps>
  render(
    <Suspense fallback="waiting">
      <Editor documentId="d" title="Letter" body={{ type: 'doc', content: [{ type: 'paragraph' }] }} onChange={vi.fn()} />
    </Suspense>,
  )
  expect(screen.queryByText('waiting')).toBeNull()
  expect(screen.getByRole('textbox', { name: 'Document text' })).toBeTruthy()
})

test('once the document has its name, the next keys go on where the caret was', async () => {
  let editor: Editor | undefined
  const body = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'One two' }] }] }
  const onEditorReady = (ready: Editor) => {
    editor = ready
  }
  render(<DocEditor documentId="d" title="Letter" body={body} onChange={vi.fn()} onEditorReady={onEditorReady} />)
  await act(async () => void editor?.commands.setTextSelection(4))
  ;(document.activeElement as HTMLElement).blur()
  await act(async () => void fireEvent.keyDown(document.body, { key: 'Enter', keyCode: 13 }))
  expect(document.activeElement).toBe(editor?.view.dom)
  expect(editor?.getText({ blockSeparator: '|' })).toBe('One| two')
})

test('whoever left a document while suggesting changes goes on suggesting there', () => {
  const body = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'One' }] }] }
  let editor: Editor | undefined
  const onEditorReady = (ready: Editor) => {
    editor = ready
  }
  const open = (documentId: string) => {
    cleanup()
    render(<DocEditor documentId={documentId} title="Letter" body={body} onChange={vi.fn()} onEditorReady={onEditorReady} />)
    fireEvent.click(screen.getByTestId('doc-ribbon-tab-review'))
    const button = screen.getByTestId('doc-suggest')
    return { button, state: () => [button.getAttribute('aria-pressed'), editor?.storage.trackChanges.active] }
  }
  fireEvent.click(open('suggested').button)
  expect(open('other').state()).toEqual(['false', false])
  const back = open('suggested')
  expect(back.state()).toEqual(['true', true])
  fireEvent.click(back.button)
  expect(open('suggested').state()).toEqual(['false', false])
})

test('a colour stands at its words for other programs and as a variable for the dark, and comes back as it was', () => {
  const editor = write('')
  editor.commands.setContent('<p><span style="color: #c00000">red</span></p>')
  const tree = editor.getJSON()
  const markup = editor.getHTML()
  expect(markup).toContain('style="--ink: #c00000; color: #c00000')
  editor.commands.setContent(markup)
  expect(editor.getJSON()).toEqual(tree)
})

test('a pane stays with the place where it was opened: on a desk it would cover the text', () => {
  const open = (onDesk: boolean) => {
    cleanup()
    render(<DocEditor documentId="d" title="Letter" body={{ type: 'doc', content: [] }} onDesk={onDesk} onChange={vi.fn()} />)
  }
  const isShown = () => screen.queryByTestId('doc-side-collapse') !== null
  open(false)
  fireEvent.click(screen.getByTestId('doc-side-open-outline'))
  open(false)
  expect(isShown()).toBe(true)
  open(true)
  expect(isShown()).toBe(false)
})

test('what is inserted from the menu goes behind chosen words', () => {
  for (const id of ['doc-insert-table', 'doc-insert-toc', 'doc-divider']) {
    const editor = write('one two', 'last')
    const commands = buildWriteCommands({ editor, readOnly: false, pageView: false, actions: {} as DocActions })
    editor.commands.setTextSelection({ from: 1, to: 8 })
    commands.get(id)?.run()
    expect(editor.getText()).toContain('one two')
    editor.commands.selectAll()
    commands.get(id)?.run()
    expect(editor.getText()).toMatch(/one two.*last/s)
  }
})

test('a list or table is quoted as a whole and back, lines become one piece of code, and raised words are not lowered too', () => {
  const editor = write('a', 'b', 'c')
  const kinds = () => (editor.getJSON().content ?? []).map(({ type, content }) => `${type} ${content?.map((one) => one.type).join(' ')}`)
  editor.chain().selectAll().toggleBulletList().setTextSelection(8).run()
  const list = editor.getJSON()
  editor.commands.toggleBlockquote()
  expect(kinds()[0]).toBe('blockquote bulletList')
  editor.commands.toggleBlockquote()
  expect(editor.getJSON()).toEqual(list)
  editor.commands.setContent('<p>a</p><p>b</p><p>c</p>')
  editor.chain().selectAll().toggleCodeBlock().run()
  expect(editor.getJSON().content?.[0]).toMatchObject({ type: 'codeBlock', content: [{ text: 'a\nb\nc' }] })
  editor.chain().setContent('<p>a</p>').selectAll().toggleSubscript().toggleSuperscript().run()
  expect(editor.isActive('subscript')).toBe(false)
  expect(editor.isActive('superscript')).toBe(true)
  editor.commands.setContent('<table><tr><td>x</td><td>y</td></tr></table>')
  editor.chain().setTextSelection({ from: 4, to: 9 }).toggleBlockquote().run()
  expect(kinds()[0]).toBe('blockquote table')
})

test('words of several sizes show none, so that any one can be typed for all', () => {
  const editor = write('one', 'two')
  editor.chain().setTextSelection({ from: 1, to: 4 }).setFontSize('24px').run()
  expect(watchFacts(editor).get().fontSize).toBe(24)
  editor.commands.selectAll()
  expect(watchFacts(editor).get()).toMatchObject({ fontSize: null, shownSize: undefined })
  const sized = (fontSize: number) => ({ type: 'text', paragraphs: [{ runs: [{ text: 'a', fontSize }] }] }) as SlideElement
  const sizeOf = (...sizes: number[]) => textSizeOf({ words: { current: null }, chosen: sizes.map(sized) })
  expect([sizeOf(40, 40), sizeOf(40, 18)]).toEqual([40, Number.NaN])
})

test('an imported title keeps its side in an empty document', () => {
  const editor = write('')
  insertImported(editor, '<p style="text-align: center">Title</p><p>Text</p>')
  expect(editor.getJSON().content).toMatchObject([{ attrs: { textAlign: 'center' } }, { content: [{ text: 'Text' }] }])
  expect(editor.state.selection.from).toBe(1)
})

test('a file that ends with an item without words comes in as a whole', () => {
  const editor = write('')
  insertImported(editor, '<p>Text</p><ul><li><p>one</p></li><li></li></ul>')
  expect(editor.getText().trim().split(/\n+/)).toEqual(['Text', 'one'])
  editor.state.doc.check()
})

test('everything that was marked as a whole can be taken back to the beginning', () => {
  const editor = write('')
  editor.commands.toggleTaskList()
  editor.commands.insertContent('words')
  const end = editor.state.doc.content.size - 1
  editor.commands.setTextSelection({ from: 3, to: end })
  editor.commands.toggleBold()
  while (editor.can().undo()) editor.commands.undo()
  expect(editor.getHTML()).toBe('<p></p>')
})

test('a line with a footnote keeps its words as code', () => {
  const editor = write()
  editor.commands.setContent('<p>one<sup data-footnote="two"></sup></p>')
  editor.commands.setTextSelection(2)
  editor.commands.toggleCodeBlock()
  expect(editor.getText()).toContain('one (two)')
})

test.each([
  ['at the end', 8, 'onetwo|Chapter|Text|last'],
  ['within', 5, 'one|Chapter|Text|two|last'],
  ['at the beginning', 2, 'Chapter|Text|onetwo|last'],
])('a file that comes into a text %s of a paragraph keeps its heading', (_where, caret, expected) => {
  const editor = write('onetwo', 'last')
  editor.commands.setTextSelection(caret - 1)
  insertImported(editor, '<h1>Chapter</h1><p>Text</p>')
  const blocks = editor.getJSON().content ?? []
  expect(blocks.map(({ content }) => (content?.[0] as { text?: string })?.text).join('|')).toBe(expected)
  expect(blocks.filter(({ type }) => type === 'heading')).toHaveLength(1)
  expect(editor.state.selection.$head.parent.textContent).toBe('Text')
})

test('a text that opens late leaves the keyboard to a field that has been opened meanwhile', async () => {
  const onEditorReady = vi.fn<(editor: Editor) => void>()
  noteMadeHere('late')
  render(<DocEditor documentId="late" title="Notes" body={{ type: 'doc', content: [] }} onChange={vi.fn()} onEditorReady={onEditorReady} />)
  const search = document.body.appendChild(document.createElement('input'))
  search.focus()
  for (let picture = 0; picture < 3; picture++) await act(() => new Promise<unknown>(requestAnimationFrame))
  expect(onEditorReady).toHaveBeenCalled()
  expect(document.activeElement).toBe(search)
  search.remove()
})

test('whoever has just made a document from a template writes in its first empty place', async () => {
  const text = (words: string) => [{ type: 'text', text: words }]
  const content = [{ type: 'heading', attrs: { level: 2 }, content: text('Decided') }, { type: 'paragraph' }]
  const onEditorReady = vi.fn<(editor: Editor) => void>()
  noteMadeHere('made')
  render(<DocEditor documentId="made" title="Notes" body={{ type: 'doc', content }} onChange={vi.fn()} onEditorReady={onEditorReady} />)
  const [[editor] = []] = onEditorReady.mock.calls
  expect(editor?.state.selection.$head.parent).toMatchObject({ type: { name: 'paragraph' }, childCount: 0 })
  await vi.waitFor(() => expect(document.activeElement).toBe(editor?.view.dom))
})
