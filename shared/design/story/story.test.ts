import { expect, test } from 'vitest'
import { newDesignBody } from '../body.ts'
import { resolveFootnoteMarkers } from '../flow/notes.ts'
import { reflowStories, storyParagraphs } from '../flow/reflow.ts'
import { type DesignText, type DesignTextBlock, storyNotes } from '../text.ts'
import { newFrame } from '../threads.ts'
import type { DesignBody, DesignElement } from '../types.ts'
import { addFootnote, deleteInStory, pasteStoryBlocks, type StoryEdit, setStoryBlockKind, splitStoryBlock } from './edits.ts'
import { caretRectFor, placeOnNextLine, positionAtPoint, selectionRects } from './geometry.ts'
import { caretAt, type StoryPosition, selectedBlocks, selectedText, selectStory, stepPlace, textAround, wordAround } from './places.ts'
import { readSource, sourcePieces, sourceText, storyOfPieces } from './source.ts'

const paragraph = (text: string): DesignTextBlock => ({ kind: 'paragraph', text })
const list = (...items: string[]): DesignTextBlock => ({ kind: 'list', ordered: false, items })
const story = (...blocks: DesignTextBlock[]): DesignText => ({ blocks })
const at = (block: number, offset: number, item?: number): StoryPosition => ({ block, offset, ...(item !== undefined && { item }) })
/** As typed text, with the caret shown. */
const shown = ({ doc, caret }: StoryEdit) => {
  const mark = (text: string, isHere: boolean) => (isHere ? `${text.slice(0, caret.offset)}|${text.slice(caret.offset)}` : text)
  return doc.blocks
    .map((block, index) => {
      const isHere = index === caret.block
      if (block.kind === 'list') return block.items.map((item, n) => `- ${mark(item, isHere && n === caret.item)}`).join(' ')
      const sign = { heading: '# ', quote: '> ', paragraph: '', divider: '---' }[block.kind as string] ?? `${block.kind} `
      return sign + ('text' in block ? mark(block.text, isHere) : '')
    })
    .join(' / ')
}

const words = story({ kind: 'heading', level: 1, text: 'Head' }, paragraph('one two'), list('a', 'b', 'c'), { kind: 'quote', text: 'said' })
test.each<[string, StoryEdit, string]>([
  ['Enter in a paragraph', splitStoryBlock(words, caretAt(at(1, 3))), '# Head / one / | two / - a - b - c / > said'],
  ['Enter in a quote', splitStoryBlock(words, caretAt(at(3, 2))), '# Head / one two / - a - b - c / > sa / > |id'],
  ['Enter in an item', splitStoryBlock(words, caretAt(at(2, 1, 1))), '# Head / one two / - a - b - | - c / > said'],
  ['Enter in an empty last item', splitStoryBlock(story(list('a', '')), caretAt(at(0, 0, 1))), '- a / |'],
  ['a selection over several texts', deleteInStory(words, { anchor: at(3, 2), focus: at(1, 4) }, { by: 1 }), '# Head / one |id'],
  ['Backspace at the start', deleteInStory(words, caretAt(at(1, 0)), { by: -1 }), '# Head|one two / - a - b - c / > said'],
  [
    'Backspace at the start of an item',
    deleteInStory(words, caretAt(at(2, 0, 1)), { by: -1 }),
    '# Head / one two / - a / |b / - c / > said',
  ],
  [
    'Backspace after a line',
    deleteInStory(story(paragraph('a'), { kind: 'divider' }, paragraph('b')), caretAt(at(2, 0)), { by: -1 }),
    'a / |b',
  ],
  ['Delete of an emoji', deleteInStory(story(paragraph('a👩‍🚒b')), caretAt(at(0, 1)), { by: 1 }), 'a|b'],
  ['the mark of a note goes whole', deleteInStory(story(paragraph('a[^12]b')), caretAt(at(0, 6)), { by: -1 }), 'a|b'],
  ['a heading inside a list', setStoryBlockKind(words, at(2, 0, 1), 'heading2'), '# Head / one two / - a / # |b / - c / > said'],
  [
    'a quote keeps who said it',
    setStoryBlockKind(story({ kind: 'quote', text: 'So', attribution: 'Ada' }), at(0, 2), 'paragraph'),
    'So| — Ada',
  ],
  [
    'two pasted paragraphs',
    pasteStoryBlocks(words, caretAt(at(1, 4)), [paragraph('X'), paragraph('Y')]),
    '# Head / one X / Y / |two / - a - b - c / > said',
  ],
  [
    'items within an item',
    pasteStoryBlocks(words, caretAt(at(2, 1, 0)), [list('X', 'Y')]),
    '# Head / one two / - aX - Y| - b - c / > said',
  ],
  [
    'several texts within an item',
    pasteStoryBlocks(words, caretAt(at(2, 0, 1)), [paragraph('X'), paragraph('Y')]),
    '# Head / one two / - a - X / Y / - |b - c / > said',
  ],
  ['only a page break', pasteStoryBlocks(words, caretAt(at(0, 4)), [{ kind: 'pagebreak' }]), '# Head| / one two / - a - b - c / > said'],
])('%s', (_, edit, expected) => expect(shown(edit)).toBe(expected))

test('notes that are pasted keep their words beside those that are there, and what was copied here keeps its note', () => {
  const note = (id: string, text: string): DesignTextBlock => ({ kind: 'footnote', id, text })
  const own = story(paragraph('Fire[^1] slowly'), note('1', 'By wood.'))
  const other = story(paragraph('Glaze[^1] thinly'), note('1', 'By brush.'))
  const copied = selectedBlocks(other, { anchor: at(0, 0), focus: at(0, 9) })
  const pasted = pasteStoryBlocks(own, caretAt(at(0, 15)), copied)
  expect(pasted.doc).toEqual(story(paragraph('Fire[^1] slowlyGlaze[^2]'), note('1', 'By wood.'), note('2', 'By brush.')))
  expect(pasted.caret).toEqual(at(0, 24))
  expect(pasteStoryBlocks(other, caretAt(at(0, 16)), copied).doc).toEqual(
    story(paragraph('Glaze[^1] thinlyGlaze[^1]'), note('1', 'By brush.')),
  )
})

test('typing into the source changes what was typed, and nothing else', () => {
  const before = story(
    { kind: 'subtitle', text: 'Below the title', styleId: 'own' },
    { kind: 'image', src: 'data:image/png;base64,AA' },
    { kind: 'heading', level: 1, text: 'Clay', styleId: 'big' },
    paragraph('Old words'),
    paragraph(''),
    paragraph('Last'),
  )
  const pieces = sourcePieces(before)
  const text = sourceText(pieces)
  expect(storyOfPieces(readSource(text, pieces))).toEqual(before)
  const next = storyOfPieces(readSource(text.replace('Clay', 'Clays').replace('Last', 'Last\n\n- new'), pieces)).blocks
  expect(next.slice(0, 4)).toEqual([before.blocks[0], before.blocks[1], { ...before.blocks[2], text: 'Clays' }, before.blocks[3]])
  expect(next.slice(-2)).toEqual([paragraph('Last'), list('new')])
})

test('a new note takes the first free number', () => {
  const { doc } = addFootnote(
    story(paragraph('Glaze'), { kind: 'footnote', id: '1', text: 'x' }, { kind: 'footnote', id: '3', text: 'y' }),
    caretAt(at(0, 5)),
  )
  expect(doc.blocks[0]).toEqual(paragraph('Glaze[^2]'))
  expect(doc.blocks.at(-1)).toEqual({ kind: 'footnote', id: '2', text: '' })
})

/** Every letter is half as wide as the text is high. */
const measure = (text: string, font: string) => text.length * (Number(/([\d.]+)px/.exec(font)?.[1]) / 2)

test('a press and the caret it gives belong together, over columns, notes and both sides of a picture', () => {
  const text = 'Throwing a pot needs water[^1] and  patience, more than any hand can hold at once. '.repeat(6).trim()
  const own = story(paragraph('Start'), paragraph(text), list('First item', 'Second'), { kind: 'footnote', id: '1', text: 'Not much.' })
  const blank = newDesignBody({ w: 600, h: 400, category: 'custom' }, 2)
  const picture = {
    id: 'p',
    type: 'image',
    src: '',
    x: 120,
    y: 90,
    w: 60,
    h: 60,
    z: 1,
    wrap: { mode: 'square', offset: 4 },
  } as DesignElement
  const pages = blank.pages.map((page, index) => ({
    ...page,
    elements: [newFrame({ x: 20, y: 20, w: 260, h: 180 }, 's', index, 1), ...(index ? [] : [picture])],
  }))
  const design: DesignBody = reflowStories({ ...blank, pages, elements: pages[0]?.elements ?? [], stories: { s: own } }, measure)
  const paragraphs = resolveFootnoteMarkers(storyParagraphs(design, own, 260), storyNotes(own))
  let place = at(0, 0)
  const seen: string[] = []
  for (let step = 0; step < 2000; step++) {
    const caret = caretRectFor(design, 's', paragraphs, place, measure)
    if (!caret) throw new Error(`There is no caret at ${JSON.stringify(place)}`)
    const point = { pageIndex: caret.pageIndex, x: caret.x + 0.1, y: caret.y + caret.h / 2 }
    const back = positionAtPoint(design, 's', paragraphs, point, measure)
    // A blank at the end of a line has no place of its own to press at.
    const isNear = back && back.block === place.block && back.item === place.item && Math.abs(back.offset - place.offset) <= 2
    if (!isNear) seen.push(`${JSON.stringify(place)} gave ${JSON.stringify(back)}`)
    const next = stepPlace(own, place, 1)
    if (next === place || JSON.stringify(next) === JSON.stringify(place)) break
    place = next
  }
  expect(seen).toEqual([])
  expect(place).toEqual(at(2, 6, 1))
  const all = selectionRects(design, 's', paragraphs, { story: own, selection: { anchor: at(0, 0), focus: place }, measure })
  expect(new Set(all.map(({ pageIndex }) => pageIndex))).toEqual(new Set([0, 1]))
  // Down from the first line to the last, and never back.
  const next = (from: StoryPosition) => placeOnNextLine(design, 's', paragraphs, { place: from, by: 1, measure })
  let line = at(0, 2)
  let count = 0
  for (let below = next(line); below && count < 100; below = next(line), count++) line = below
  expect(line.block).toBe(2)
  expect(count).toBeGreaterThan(10)
})

test('signs typed one by one make what they stand for', () => {
  const typed = '### Tides\n\n- a\n\n> said\n\n1. x\n2. y\n\n12. March'
  let pieces = sourcePieces({ blocks: [paragraph('')] })
  for (const end of typed.split('').keys()) pieces = readSource(typed.slice(0, end + 1), pieces)
  expect(storyOfPieces(pieces).blocks).toEqual([
    { kind: 'heading', level: 2, text: 'Tides' },
    list('a'),
    { kind: 'quote', text: 'said' },
    { kind: 'list', ordered: true, items: ['x', 'y'] },
    paragraph('12. March'),
  ])
})

test('a counted list stays one when a line is taken out of it, put in between and written on', () => {
  let pieces = sourcePieces({ blocks: [{ kind: 'list', ordered: true, items: ['a', 'b', 'c'] }] })
  for (const [text, items] of [
    ['2. b\n3. c', ['b', 'c']],
    ['2. b\n2. new\n3. c', ['b', 'new', 'c']],
    ['3. c', ['c']],
    ['3. cd', ['cd']],
  ] as const) {
    pieces = readSource(text, pieces)
    expect(storyOfPieces(pieces).blocks).toEqual([{ kind: 'list', ordered: true, items }])
  }
})

test('what is cut from a story and pasted again is the same', () => {
  const whole: DesignText = {
    blocks: [
      { kind: 'title', text: 'The leat' },
      { kind: 'heading', level: 2, text: 'Done' },
      { kind: 'list', ordered: true, items: ['bank', 'gates', 'rail'] },
      { kind: 'divider' },
      { kind: 'paragraph', text: '4. is no list[^1]', styleId: 'small' },
      { kind: 'footnote', id: '1', text: 'Here.' },
    ],
  }

  for (const selection of [
    selectStory(whole),
    { anchor: at(0, 4), focus: at(2, 4, 2) },
    { anchor: at(2, 0, 0), focus: at(2, 4, 2) },
    { anchor: at(2, 0, 0), focus: at(2, 5, 1) },
    { anchor: at(4, 0), focus: at(4, 13) },
    { anchor: at(2, 2, 0), focus: at(2, 3, 1) },
  ]) {
    const { doc, caret } = deleteInStory(whole, selection, { by: 1 })
    expect(pasteStoryBlocks(doc, caretAt(caret), selectedBlocks(whole, selection)).doc).toEqual(whole)
  }
})

test('a second press chooses the word, also at its first letter, a third one the whole line', () => {
  const own = story(paragraph('Tomato soup · 6'))
  const chosen = [3, 7, 9].map((offset) => selectedText(own, wordAround(own, at(0, offset))))
  expect(chosen).toEqual(['Tomato', 'soup', 'soup'])
  expect(selectedText(own, textAround(own, at(0, 7)))).toBe('Tomato soup · 6')
})
