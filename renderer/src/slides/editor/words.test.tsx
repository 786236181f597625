// What is typed into texts and shapes of a slide: the looks of its words, its steps, and what others write there meanwhile.
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emptySlidesBody } from '../../../../shared/slides/deck.ts'
import { applyLayout } from '../../../../shared/slides/layouts.ts'
import type { Paragraph, SlideElement } from '../../../../shared/slides/types.ts'
import { canvasChanges, SlideCanvas, styleLines, styleText, toggleMark, useGrowingText } from '../../elements/index.ts'
import { SlideList } from './SlideList.tsx'
import { SlidesSession, SlidesSessionProvider, slideOf, useSlides, useSlidesSession } from './session.ts'

beforeEach(() => {
  vi.useFakeTimers()
  // Nothing is laid out here.
  Range.prototype.getClientRects = () => [] as unknown as DOMRectList
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const at = { x: 0, y: 0, w: 300, h: 100, z: 1 }
const paragraphs: Paragraph[] = [
  {
    align: 'center',
    runs: [
      { text: 'Kiln ', fontSize: 40 },
      { text: 'and', fontSize: 40, color: '#ff0000' },
      { text: ' glaze', fontSize: 40 },
    ],
  },
  { listStyle: 'bullet', bulletLevel: 1, runs: [{ text: '', fontSize: 20, bold: true }] },
]

const onEditing = vi.fn()
function Page({ id }: { id: string | null }) {
  const session = useSlidesSession()
  const slide = useSlides(slideOf)
  const stage = useRef<HTMLDivElement>(null)
  useGrowingText(session, stage, { slide, editing: id, full: 'Full' })
  if (!slide) return null
  const common = { slide, theme: session.theme, width: 640, selectedIds: session.selected, onEditing }
  return (
    <div ref={stage}>
      <SlideCanvas {...common} {...canvasChanges(session)} editing={id} />
    </div>
  )
}
function write(element: SlideElement) {
  const body = emptySlidesBody()
  const session = new SlidesSession(
    { ...body, slides: [{ id: 's', schemaVersion: 2, elements: [element] }] },
    { readOnly: false, onChange: vi.fn() },
  )
  session.select([element.id])
  render(
    <SlidesSessionProvider value={session}>
      <Page id={element.id} />
    </SlidesSessionProvider>,
  )
  const field = screen.getByRole('textbox', { name: 'Text' })
  const words = () => (session.elements[0] as { paragraphs?: Paragraph[] }).paragraphs
  /** Of the words that the field has, as a press on them would mark them. */
  const mark = (from: [line: number, at: number], to = from) => {
    const placeOf = ([line, offset]: [number, number]) => {
      let left = offset
      const texts = document.createTreeWalker(field.children[line] as Node, NodeFilter.SHOW_TEXT)
      for (let text = texts.nextNode(); text; text = texts.nextNode()) {
        const { length } = text.textContent ?? ''
        if (left <= length) return [text, left] as const
        left -= length
      }
      return [field.children[line]?.firstChild as Node, 0] as const
    }
    getSelection()?.setBaseAndExtent(...placeOf(from), ...placeOf(to))
    act(() => void document.dispatchEvent(new Event('selectionchange')))
  }
  const press = (key: string, more: KeyboardEventInit = {}) =>
    act(() => void field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more })))
  return { session, field, words, mark, press }
}

test('only marked words change their look, and all others keep theirs', () => {
  const { session, words, mark } = write({ ...at, id: 'a', type: 'text', paragraphs })
  mark([0, 5], [0, 8])
  act(() => toggleMark(session, 'bold'))
  const [first] = words() ?? []
  expect(first?.runs).toEqual([
    { text: 'Kiln ', fontSize: 40 },
    { text: 'and', fontSize: 40, color: '#ff0000', bold: true },
    { text: ' glaze', fontSize: 40 },
  ])
  act(() => toggleMark(session, 'bold'))
  expect(words()).toEqual(paragraphs)
  // The caret inside a word means the word.
  mark([0, 10])
  act(() => styleText(session, { fontSize: 60 }))
  act(() => styleLines(session, { align: 'right' }))
  expect(words()?.[0]).toMatchObject({
    align: 'right',
    runs: [{ text: 'Kiln ' }, { text: 'and' }, { text: ' ' }, { text: 'glaze', fontSize: 60 }],
  })
  expect(words()?.[1]).toEqual(paragraphs[1])
})

test('lines are begun, indented and left by keys, and Undo takes them back one by one', () => {
  const { session, words, mark, press } = write({ ...at, id: 'a', type: 'text', paragraphs })
  mark([0, 0])
  press('Enter')
  press('Tab')
  act(() => vi.advanceTimersByTime(700))
  expect(words()?.map(({ runs, bulletLevel }) => [runs.map(({ text }) => text).join(''), bulletLevel])).toEqual([
    ['', undefined],
    ['Kiln and glaze', 1],
    ['', 1],
  ])
  act(() => vi.advanceTimersByTime(2000))
  mark([2, 0])
  // An empty item goes back to the margin, then it is none any more.
  press('Enter')
  press('Enter')
  press('z', { ctrlKey: true })
  expect(words()?.[2]).toEqual(paragraphs[1])
  press('z', { ctrlKey: true })
  expect(words()).toEqual(paragraphs)
  expect(session.words.current).not.toBeNull()
})

test('what was typed this very moment is taken back too', () => {
  const { session, field, words, press } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Kiln' }] }] })
  // All words are marked when a text is opened.
  press('Backspace')
  expect(field.textContent).toBe('')
  press('z', { ctrlKey: true })
  expect([field.textContent, words(), session.state.canRedo]).toEqual(['Kiln', [{ runs: [{ text: 'Kiln' }] }], true])
})

test('what is typed after Undo takes the place of the hint that came back', () => {
  const { session, press, words } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Slide title' }] }] })
  press('Backspace')
  press('z', { ctrlKey: true })
  press('Backspace')
  act(() => session.settle())
  expect(words()).toEqual([{ runs: [{ text: '' }] }])
})

test('the typing ends when something else is selected meanwhile, such as a copy', () => {
  const { session, press } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Kiln' }] }] })
  onEditing.mockClear()
  press('Backspace')
  act(() => session.select([]))
  expect(onEditing).not.toHaveBeenCalled()
  const copy: SlideElement = { ...at, id: 'b', type: 'text', paragraphs: [] }
  act(() => session.changeElements((elements) => [...elements, copy], { selected: new Set(['b']) }))
  expect(onEditing).toHaveBeenCalledWith(null)
})

const words = { paragraphs: [{ runs: [{ text: 'Kiln' }] }] }
const badge = { ...at, y: 200, w: 28, h: 28, type: 'shape', shape: 'ellipse' } as const
test.each<[string, SlideElement, number, { y: number; h: number }, isEnded?: boolean]>([
  ['a text box', { ...at, ...words, id: 'a', type: 'text' }, 5, { y: 0, h: 150 }],
  ['a text box, with the program ended', { ...at, ...words, id: 'a', type: 'text' }, 5, { y: 0, h: 150 }, true],
  ['a shape, from its middle', { ...at, ...words, y: 200, id: 'a', type: 'shape', shape: 'rect' }, 5, { y: 170, h: 160 }],
  ['no badge with one figure', { ...badge, ...words, id: 'a' }, 1, { y: 200, h: 28 }],
])('left in mid-sentence, words have room: %s', (_, element, lines, room, isEnded) => {
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(30)
  vi.spyOn(HTMLElement.prototype, 'offsetTop', 'get').mockImplementation(function (this: HTMLElement) {
    return 30 * [...(this.parentElement?.children ?? [])].indexOf(this)
  })
  const { session, press } = write(element)
  press('Backspace')
  for (let line = 1; line < lines; line++) press('Enter')
  // Also when nothing can be done any more: the words are saved at a pause.
  if (isEnded) act(() => vi.advanceTimersByTime(700))
  else cleanup()
  expect(session.elements[0]).toMatchObject(room)
})

test('a handle that lies over the words of another text does not keep them from being opened', () => {
  const text = (id: string): SlideElement => ({ ...at, id, type: 'text', paragraphs: [{ runs: [{ text: id, fontSize: 20 }] }] })
  const slide = { id: 's', schemaVersion: 2 as const, elements: [text('title'), text('subtitle')] }
  const session = new SlidesSession({ ...emptySlidesBody(), slides: [slide] }, { readOnly: false, onChange: vi.fn() })
  const onEditing = vi.fn()
  const common = { slide, theme: session.theme, width: 640, selectedIds: new Set(['title']), editing: null, onEditing }
  const { container } = render(<SlideCanvas {...common} {...canvasChanges(session)} />)
  document.elementsFromPoint = () => [...container.querySelectorAll('[data-handle="s"], [data-element-id="subtitle"]')]
  fireEvent.doubleClick(container.querySelector('[data-handle="s"]') as Element)
  expect([onEditing.mock.calls[0]?.[0], ...session.selected]).toEqual(['subtitle', 'subtitle'])
})

test('another layout leaves room for a title of several lines', () => {
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(300)
  const title: SlideElement = { ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'A long title' }] }] }
  const session = new SlidesSession(
    { ...emptySlidesBody(), slides: [{ id: 's', schemaVersion: 2, layout: 'title', elements: [{ ...title, h: 300 }] }] },
    { readOnly: false, onChange: vi.fn() },
  )
  render(
    <SlidesSessionProvider value={session}>
      <Page id={null} />
    </SlidesSessionProvider>,
  )
  act(() => void session.changeSlide((slide) => applyLayout(slide, 'title-content', session.theme)))
  expect(session.elements.find(({ id }) => id === 'a')?.h).toBe(300)
  act(() => session.undo())
  expect(session.elements).toEqual([{ ...title, h: 300 }])
})

test('whoever comes back to a text at once begins another step', () => {
  const { session, words, press } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Kiln' }] }] })
  press('Backspace')
  cleanup()
  const between = words()
  expect(between).toMatchObject([{ runs: [{ text: '' }] }])
  render(
    <SlidesSessionProvider value={session}>
      <Page id="a" />
    </SlidesSessionProvider>,
  )
  const field = screen.getByRole('textbox', { name: 'Text' })
  const key = (name: string, more: KeyboardEventInit = {}) =>
    act(() => void field.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more })))
  key('Enter')
  key('z', { ctrlKey: true })
  expect(words()).toEqual(between)
})

test('a shape has no words before somebody writes some, and what another person writes there stays', () => {
  const { session, words } = write({ ...at, id: 'a', type: 'shape', shape: 'rect', fill: { type: 'solid', color: '#000000' } })
  expect(words()).toBeUndefined()
  act(() => styleText(session, { italic: true }))
  expect(words()).toMatchObject([{ align: 'center', runs: [{ text: '', italic: true }] }])
  const theirs = (text: string) =>
    session.takeStored({
      ...session.state.deck,
      slides: [
        {
          id: 's',
          schemaVersion: 2,
          elements: [{ ...(session.elements[0] as SlideElement), paragraphs: [{ runs: [{ text }] }] } as SlideElement],
        },
      ],
    })
  act(() => theirs('Wet clay'))
  expect(screen.getByRole('textbox').textContent).toBe('Wet clay')
})

test('what others type right at the caret stands behind it, so that nobody writes into the words of the other', () => {
  const { session, words, mark, press } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Kiln' }] }] })
  mark([0, 4])
  const element = { ...(session.elements[0] as SlideElement), paragraphs: [{ runs: [{ text: 'Kiln and clay' }] }] } as SlideElement
  act(() => session.takeStored({ ...session.state.deck, slides: [{ id: 's', schemaVersion: 2, elements: [element] }] }))
  press('Enter')
  act(() => vi.advanceTimersByTime(700))
  expect(words()?.map(({ runs }) => runs.map(({ text }) => text).join(''))).toEqual(['Kiln', ' and clay'])
})

test('what others wrote in the same place stays beside the words that are not in the deck yet', () => {
  const { session, words, mark } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs: [{ text: 'Kiln' }] }] })
  mark([0, 4])
  const clipboardData = { getData: (type: string) => (type === 'text/plain' ? ' and glaze' : ''), files: [], types: ['text/plain'] }
  fireEvent.paste(screen.getByRole('textbox'), { clipboardData })
  const element = { ...(session.elements[0] as SlideElement), paragraphs: [{ runs: [{ text: 'The Kiln is hot' }] }] } as SlideElement
  act(() => session.takeStored({ ...session.state.deck, slides: [{ id: 's', schemaVersion: 2, elements: [element] }] }))
  act(() => vi.advanceTimersByTime(700))
  expect(words()).toMatchObject([{ runs: [{ text: 'The Kiln is hot and glaze' }] }])
})

test('what is pasted over words of several sizes has that of the first', () => {
  const runs = [
    { text: 'Kiln ', fontSize: 40 },
    { text: 'and', fontSize: 80 },
  ]
  const { words, mark } = write({ ...at, id: 'a', type: 'text', paragraphs: [{ runs }] })
  mark([0, 0], [0, 8])
  const clipboardData = { getData: (type: string) => (type === 'text/html' ? '<p>Glaze</p>' : ''), files: [], types: ['text/html'] }
  fireEvent.paste(screen.getByRole('textbox'), { clipboardData })
  act(() => vi.advanceTimersByTime(700))
  expect(words()).toMatchObject([{ runs: [{ text: 'Glaze', fontSize: 40 }] }])
})

test('a table grows with its rows, also one that was made lower', () => {
  const table: SlideElement = { id: 't', type: 'table', cells: [['Wine'], ['Bread']], ...at }
  const body = emptySlidesBody()
  const session = new SlidesSession(
    { ...body, slides: [{ id: 's', schemaVersion: 2, elements: [table] }] },
    { readOnly: false, onChange: vi.fn() },
  )
  session.select(['t'])
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(240)
  render(
    <SlidesSessionProvider value={session}>
      <Page id={null} />
    </SlidesSessionProvider>,
  )
  act(() =>
    session.changeElement('t', (element) => ({ ...element, cells: [['Wine'], ['Cakes and the long almond buns']] }) as SlideElement),
  )
  expect(session.elements[0]?.h).toBe(240)
  act(() => session.changeElement('t', (element) => ({ ...element, y: 600, h: 50 })))
  expect(session.elements[0]).toMatchObject({ y: 720 - 240, h: 240 })
  act(() => session.undo())
  act(() => session.undo())
  expect(session.elements[0]).toMatchObject({ y: 0, h: 100 })
})

test('smaller words bring the last rows of a table back onto the page', () => {
  const table: SlideElement = { id: 't', type: 'table', cells: [['Wine'], ['Bread']], fontSize: 20, ...at, h: 900 }
  const body = emptySlidesBody()
  const session = new SlidesSession(
    { ...body, slides: [{ id: 's', schemaVersion: 2, elements: [table] }] },
    { readOnly: false, onChange: vi.fn() },
  )
  session.select(['t'])
  // A table is as high as it is told to be, at least as high as its rows.
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    return Math.max(500, Number.parseFloat(this.style.height) || 0)
  })
  render(
    <SlidesSessionProvider value={session}>
      <Page id={null} />
    </SlidesSessionProvider>,
  )
  act(() => session.changeElement('t', (element) => ({ ...element, x: 10 })))
  expect(session.elements[0]?.h).toBe(900)
  act(() => session.changeElement('t', (element) => ({ ...element, fontSize: 12, h: 800 }) as SlideElement))
  expect(session.elements[0]).toMatchObject({ fontSize: 12, y: 0, h: 500 })
  // One more row, which is just as high as the frame has grown.
  act(() => session.changeElement('t', (element) => ({ ...element, y: 300, cells: [['Wine'], ['Bread'], ['']] }) as SlideElement))
  expect(session.elements[0]).toMatchObject({ y: 220, h: 500 })
})

test('Backspace in the list of slides removes one, but not when letters were typed there just before', () => {
  const run = vi.fn()
  const session = new SlidesSession(emptySlidesBody(), { readOnly: false, onChange: vi.fn() })
  render(
    <SlidesSessionProvider value={session}>
      <SlideList commands={new Map([['sl-del-slide', { id: 'sl-del-slide', label: 'Delete slide', run }]])} />
    </SlidesSessionProvider>,
  )
  const slide = screen.getByRole('button', { name: /Slide 1/ })
  const type = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(slide, { key })
  }
  type('Backspace')
  expect(run).toHaveBeenCalledOnce()
  type('P', 'l', 'Backspace', 'Backspace')
  expect(run).toHaveBeenCalledOnce()
  // Whoever has just pressed a slide draws on it next.
  type('m')
  expect(session.state.tool).toBe('rect')
})
