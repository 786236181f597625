import { expect, test, vi } from 'vitest'
import { findTextMatches } from '../../../../shared/findText.ts'
import { emptySlidesBody } from '../../../../shared/slides/deck.ts'
import { elementText } from '../../../../shared/slides/text.ts'
import type { Slide, SlideElement, TextElement } from '../../../../shared/slides/types.ts'
import { addElement, group, nudge, placeElement, staysHere, takeDrop, toggleMark } from '../../elements/index.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { buildSlideCommands } from './commands.ts'
import { importPptx } from './files.ts'
import { findRecords, replaceFound } from './find.ts'
import { SlidesSession } from './session.ts'
import { deleteSlide, duplicateSlide, moveSlide } from './slideList.ts'

const text = (id: string, words: string): TextElement => ({
  id,
  type: 'text',
  x: 0,
  y: 0,
  w: 100,
  h: 40,
  z: 1,
  paragraphs: [{ runs: [{ text: words }] }],
})
const slide = (id: string, ...elements: SlideElement[]): Slide => ({ id, schemaVersion: 2, elements })
function open(slides: Slide[], readOnly = false) {
  const onChange = vi.fn()
  return { session: new SlidesSession({ ...emptySlidesBody(), slides }, { readOnly, onChange }), onChange }
}
const idsOf = (session: SlidesSession) => session.state.deck.slides.map(({ id }) => id)

test('every change is one step back and forth, and shows the slide it belongs to', () => {
  const { session, onChange } = open([slide('one', text('a', 'Kiln')), slide('two', text('b', 'Glaze'))])
  session.select(['a'])
  for (let step = 0; step < 3; step++) nudge(session, 10, 0)
  toggleMark(session, 'bold')
  session.goTo(1)
  session.undo()
  expect([session.state.index, [...session.state.selected], session.single?.x]).toEqual([0, ['a'], 30])
  session.undo()
  expect([session.single?.x, session.state.canUndo]).toEqual([0, false])
  session.redo()
  expect(onChange.mock.lastCall?.[0]).toBe(session.state.deck)
  expect(session.single?.x).toBe(30)
})

test('a slide that is emptied shows no words of its first format', () => {
  const { session } = open([{ ...slide('one', text('a', 'Kiln')), title: 'Title slide' }])
  session.changeElements(() => [])
  expect(session.slide?.title).toBeUndefined()
  session.undo()
  expect(session.slide?.title).toBe('Title slide')
})

test('what is read while another slide is opened goes onto the slide it was meant for', () => {
  const { session } = open([slide('one'), slide('two', text('b', 'Glaze'))])
  session.goTo(1)
  session.select(['b'])
  addElement(session, { type: 'image', src: '', x: 0, y: 0, w: 100, h: 100 }, 'one')
  expect(session.state.deck.slides.map(({ elements }) => elements.map(({ type }) => type))).toEqual([['image'], ['text']])
  expect([...session.state.selected]).toEqual(['b'])
})

test('slides are copied, moved and removed, but the last one stays', () => {
  const { session } = open([slide('one'), slide('two'), slide('three')])
  moveSlide(session, 2, 0)
  expect([idsOf(session), session.state.index]).toEqual([['three', 'one', 'two'], 1])
  duplicateSlide(session)
  duplicateSlide(session)
  expect(new Set(idsOf(session)).size).toBe(5)
  while (session.state.deck.slides.length > 1) deleteSlide(session)
  deleteSlide(session)
  expect(idsOf(session)).toHaveLength(1)
})

test('what is drawn stays on the slide, and a line keeps the way it was drawn', () => {
  const { session } = open([slide('one')])
  placeElement(session, 'rect', { x: 1270, y: -20, w: 60, h: 4 })
  expect(session.single).toMatchObject({ x: 1220, y: 0, w: 60, h: 16 })
  placeElement(session, 'line', { x: 100, y: 50, w: 200, h: 150 }, { x: 100, y: 200, x2: 300, y2: 50 })
  expect(session.single).toMatchObject({ x: 100, y: 200, x2: 300, y2: 50, w: 200, h: 150 })
})

test('a group is selected as one', () => {
  const { session } = open([slide('one', text('a', 'A'), text('b', 'B'), text('c', 'C'))])
  session.select(['a', 'b'])
  group(session)
  session.select(['c'])
  session.select(['b'], true)
  expect([...session.state.selected].sort()).toEqual(['a', 'b', 'c'])
  session.select(['a'], true)
  expect([...session.state.selected]).toEqual(['c'])
})

test('only a deck that may be changed is changed, and none after it was left', () => {
  const { session, onChange } = open([slide('one', text('a', 'A'))], true)
  session.select(['a'])
  nudge(session, 10, 0)
  expect([onChange.mock.calls.length, session.single?.x]).toEqual([0, 0])
  const left = open([slide('one')])
  left.session.end()
  placeElement(left.session, 'text', { x: 0, y: 0, w: 100, h: 40 })
  expect(left.onChange).not.toHaveBeenCalled()
})

test('nothing around the deck answers its keys, even when they do nothing now', () => {
  const { session } = open([slide('one')])
  const commands = buildSlideCommands({ session, exportFile: () => undefined, importPptx: () => undefined })
  const isKept = (key: string, ctrlKey = true) => staysHere(commands, new KeyboardEvent('keydown', { key, ctrlKey }))
  expect(['z', 'd', 'v', 'k', 'p'].map((key) => isKept(key))).toEqual([true, true, true, false, false])
  expect([isKept('n', false), isKept('Escape', false)]).toEqual([true, false])
})

test('words are replaced in texts, cells and notes alike', () => {
  const table: SlideElement = { id: 't', type: 'table', x: 0, y: 0, w: 9, h: 9, z: 2, cells: [['clay', 'x|y clay']] }
  const slides = [slide('one', text('a', 'Clay and clay'), table), { ...slide('two'), notes: 'More clay' }]
  const options = { caseSensitive: false, wholeWord: false, regex: false }
  const matches = findRecords(slides).flatMap(({ key, text: own }) =>
    findTextMatches(own, 'clay', options).map((match) => ({ ...match, key })),
  )
  const changed = findRecords(slides).map(({ key, text: own }) => ({ key, text: own.replace(/clay/gi, 'wax') }))
  const [first, second] = replaceFound(slides, changed, matches, 'wax')
  const [words, cells] = first?.elements ?? []
  expect(words?.type === 'text' && elementText(words)).toBe('wax and wax')
  expect([cells, second?.notes]).toMatchObject([{ cells: [['wax', 'x|y wax']] }, 'More wax'])
})

test('imported slides take the place of the blank one of a new deck, and follow one that is written on', async () => {
  const body = { ...emptySlidesBody(), slides: [slide('x', text('a', 'Kiln')), slide('y')] }
  answerCalls({ slides: { import: () => ({ ok: true, name: 'Talk.pptx', body, skippedShapes: 1, notKept: '2 diagrams' }) } })
  const { session } = open(emptySlidesBody().slides)
  await importPptx(session)
  expect(idsOf(session)).toEqual(['x', 'y'])
  expect(session.state.notice).toBe('Imported Talk.pptx. 1 shape became a plain box. Not kept in full: 2 diagrams.')
  await importPptx(session)
  expect(idsOf(session)).toHaveLength(4)
})

test('the keys go on at what was inserted or dropped, wherever somebody came from', () => {
  const stage = document.createElement('div')
  const thumbnail = document.createElement('button')
  stage.tabIndex = 0
  document.body.append(stage, thumbnail)
  const { session } = open([slide('one')])
  session.stage.current = stage
  const commands = buildSlideCommands({ session, exportFile: () => undefined, importPptx: () => undefined })
  const isThere = (work: () => unknown) => {
    thumbnail.focus()
    work()
    return document.activeElement === stage
  }
  for (const id of ['sl-text', 'sl-table', 'sl-chart']) expect([id, isThere(() => commands.get(id)?.run())]).toEqual([id, true])
  const dataTransfer = { types: ['Files'], files: [], getData: () => '' }
  const drop = { dataTransfer, preventDefault: vi.fn(), stopPropagation: vi.fn() }
  expect(isThere(() => takeDrop(session, drop as never, { x: 0, y: 0 }, 'own'))).toBe(true)
  stage.remove()
  thumbnail.remove()
})

test('Undo takes back one’s own words, and leaves what others have written beside them', () => {
  const { session } = open([slide('one', text('a', 'Kiln'))])
  const words = () => session.elements.map((element) => elementText(element as TextElement))
  session.changeElement('a', () => text('a', 'Kiln and clay'))
  session.takeStored(open([slide('one', text('a', 'The Kiln and clay today'))]).session.state.deck)
  session.undo()
  expect(words()).toEqual(['The Kiln today'])
  session.redo()
  expect(words()).toEqual(['The Kiln and clay today'])
})
