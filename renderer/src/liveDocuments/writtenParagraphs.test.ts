import { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, test } from 'vitest'
import * as Y from 'yjs'
import { buildDocEditorExtensions } from '../lib/richText/extensions.ts'
import { LiveConnection } from './liveConnection.ts'
import { liveText, seedLiveText } from './liveText.ts'

const block = (type: string, content: object[]) => ({ type, content })
const paragraph = (text: string) => block('paragraph', text ? [{ type: 'text', text }] : [])
const BODY = {
  type: 'doc',
  content: [
    paragraph('Menu'),
    paragraph('Soup for twelve'),
    block('bulletList', [block('listItem', [paragraph('Bread')]), block('listItem', [paragraph('Butter')])]),
    paragraph('End'),
  ],
}

/** A line that brings nothing until it is told to. */
const waiting: (() => void)[] = []
const arrive = () => {
  while (waiting.length) waiting.shift()?.()
}
class Person {
  readonly doc = new Y.Doc()
  readonly editor = new Editor({ extensions: buildDocEditorExtensions({ ownHistory: true, more: [liveText(this.doc)] }) })
  readonly connection: LiveConnection
  constructor(others: Person[]) {
    this.connection = new LiveConnection({
      docId: 'd',
      doc: this.doc,
      send: (frame) => {
        if (frame.type !== 'yjsUpdate') return
        waiting.push(() => {
          for (const other of others) if (other !== this) other.connection.handleFrame(frame)
        })
      },
    })
    others.push(this)
  }
  get text(): string {
    return this.editor.getText({ blockSeparator: '|' }).replace(/\|+/g, '|')
  }
  /** The caret behind these words. */
  behind(words: string): number {
    let place = 0
    this.editor.state.doc.descendants((node, at) => {
      if (node.isText && node.text?.includes(words)) place = at + node.text.indexOf(words) + words.length
    })
    return place
  }
  write(behind: string, letters: string): void {
    this.editor.commands.insertContentAt(this.behind(behind), letters)
  }
}
let ada: Person
let ben: Person
beforeEach(async () => {
  const people: Person[] = []
  ada = new Person(people)
  ben = new Person(people)
  const seed = await seedLiveText(JSON.stringify(BODY), ada.editor.schema)
  for (const { doc } of people) Y.applyUpdate(doc, seed)
  waiting.length = 0
})
afterEach(() => {
  for (const { connection, editor } of [ada, ben]) {
    connection.end()
    editor.destroy()
  }
})

const at = (words: string) => ben.editor.chain().setTextSelection(ben.behind(words))
const removeBlock = (words: string) => at(words).selectParentNode().deleteSelection().run()
const HOT = 'Menu|Soup, hot for twelve|Bread|Butter|End'
const SALTY = 'Menu|Soup for twelve|Bread|Butter, hot|End'
test.each<[string, string, () => void, string]>([
  ['a deleted paragraph comes back', 'Soup', () => removeBlock('Soup'), HOT],
  ['so it does from a deleted text', 'Soup', () => ben.editor.chain().selectAll().deleteSelection().run(), '|Soup, hot for twelve'],
  ['a heading', 'Soup', () => at('Soup').setNode('heading', { level: 1 }).run(), HOT],
  ['a list', 'Soup', () => at('Soup').toggleBulletList().run(), HOT],
  ['no list any more', 'Butter', () => at('Butter').toggleBulletList().run(), SALTY],
  [
    'joined with the one before',
    'Soup',
    () =>
      ben.editor
        .chain()
        .setTextSelection(ben.behind('Soup') - 4)
        .joinBackward()
        .run(),
    HOT.replace('Menu|', 'Menu'),
  ],
  ['an item', 'Butter', () => removeBlock('Butter'), SALTY],
])('%s', async (_, behind, change, wanted) => {
  ada.editor.commands.setTextSelection(ada.behind(behind))
  ada.editor.commands.insertContent(', hot')
  change()
  arrive()
  await Promise.resolve()
  arrive()
  expect([ada.text, ben.text]).toEqual([wanted, wanted])
  // She goes on where she was.
  ada.editor.commands.insertContent('!')
  arrive()
  expect(ben.text).toBe(wanted.replace(', hot', ', hot!'))
  // When he takes his step back, all is there, and nothing twice.
  ben.editor.commands.undo()
  arrive()
  await Promise.resolve()
  arrive()
  const letters = (text: string) => [...text.replaceAll('|', '')].sort().join('')
  expect([ada.text, letters(ben.text)]).toEqual([ben.text, letters(HOT.replace('hot', 'hot!'))])
})

test('words that could be seen go with their paragraph', () => {
  ada.write('Soup', ', hot')
  arrive()
  removeBlock('Soup')
  arrive()
  expect([ada.text, ben.text]).toEqual(['Menu|Bread|Butter|End', 'Menu|Bread|Butter|End'])
})
