// What typing does to a story. Each function gives the new story and where the caret stands in it.
import type { DesignText, DesignTextBlock } from '../text.ts'
import {
  caretAt,
  clampPlace,
  isCollapsed,
  isTextBlock,
  placeIn,
  rangeOf,
  type Segment,
  type StoryPosition,
  type StorySelection,
  stepPlace,
  stepWord,
} from './places.ts'

export interface StoryEdit {
  doc: DesignText
  caret: StoryPosition
}

const keyOf = ({ block, item = -1 }: Pick<Segment, 'block' | 'item'>) => `${block} ${item}`
/** Lines and pictures that a selection runs over go with it; notes stay at their marks. */
const goesAlong = ({ kind }: DesignTextBlock) => kind === 'divider' || kind === 'pagebreak' || kind === 'image'

export function replaceStoryRange(story: DesignText, selection: StorySelection, text: string): StoryEdit {
  const range = rangeOf(story, selection)
  const words = text.replace(/\s*\n\s*/g, ' ')
  if (!range) return { doc: { blocks: [{ kind: 'paragraph', text: words }, ...story.blocks] }, caret: { block: 0, offset: words.length } }
  const { segments, first, last, from, to } = range
  const [start, end] = [segments[first] as Segment, segments[last] as Segment]
  const joined = start.text.slice(0, from) + words + end.text.slice(to)
  const gone = new Set(segments.slice(first + 1, last + 1).map(keyOf))
  const blocks = story.blocks.flatMap((block, index): DesignTextBlock[] => {
    const isStart = index === start.block
    if (block.kind === 'list') {
      const items = block.items.flatMap((item, at) => {
        if (isStart && at === start.item) return joined
        return gone.has(keyOf({ block: index, item: at })) ? [] : item
      })
      return items.length ? [{ ...block, items }] : []
    }
    if (isStart && isTextBlock(block)) return [{ ...block, text: joined }]
    if (gone.has(keyOf({ block: index }))) return []
    return index > start.block && index < end.block && goesAlong(block) ? [] : [block]
  })
  return { doc: { blocks }, caret: placeIn(start, from + words.length) }
}

const withoutSelection = (story: DesignText, selection: StorySelection): StoryEdit =>
  isCollapsed(selection) ? { doc: story, caret: clampPlace(story, selection.focus) } : replaceStoryRange(story, selection, '')

/** Enter. */
export function splitStoryBlock(story: DesignText, selection: StorySelection): StoryEdit {
  const { doc, caret } = withoutSelection(story, selection)
  const block = doc.blocks[caret.block]
  const put = (...made: DesignTextBlock[]): DesignText => ({ blocks: doc.blocks.toSpliced(caret.block, 1, ...made) })
  if (block?.kind === 'list' && caret.item !== undefined) {
    const text = block.items[caret.item] ?? ''
    if (text) {
      const items = block.items.toSpliced(caret.item, 1, text.slice(0, caret.offset), text.slice(caret.offset))
      return { doc: put({ ...block, items }), caret: { block: caret.block, item: caret.item + 1, offset: 0 } }
    }
    const [before, after] = [block.items.slice(0, caret.item), block.items.slice(caret.item + 1)]
    const part = (items: string[]): DesignTextBlock[] => (items.length ? [{ ...block, items }] : [])
    return {
      doc: put(...part(before), { kind: 'paragraph', text: '' }, ...part(after)),
      caret: { block: caret.block + (before.length ? 1 : 0), offset: 0 },
    }
  }
  if (!isTextBlock(block)) return { doc, caret }
  const [before, after] = [block.text.slice(0, caret.offset), block.text.slice(caret.offset)]
  // At the start of a heading, room is made above it.
  if (!before && after && block.kind !== 'paragraph') {
    return { doc: put({ kind: 'paragraph', text: '' }, block), caret: { block: caret.block + 1, offset: 0 } }
  }
  const next: DesignTextBlock =
    block.kind === 'quote'
      ? { kind: 'quote', text: after }
      : { kind: 'paragraph', text: after, ...(block.kind === 'paragraph' && block.styleId && { styleId: block.styleId }) }
  return { doc: put({ ...block, text: before }, next), caret: { block: caret.block + 1, offset: 0 } }
}

const wordsOf = (block: DesignTextBlock): string => (block.kind === 'list' ? block.items.join(' ') : isTextBlock(block) ? block.text : '')
const endOf = (block: DesignTextBlock, index: number): StoryPosition =>
  block.kind === 'list'
    ? { block: index, item: block.items.length - 1, offset: block.items.at(-1)?.length ?? 0 }
    : { block: index, offset: wordsOf(block).length }

type Note = Extract<DesignTextBlock, { kind: 'footnote' }>
const isNote = (block: DesignTextBlock): block is Note => block.kind === 'footnote'

function freeNoteId(taken: ReadonlySet<string>): string {
  let number = 1
  while (taken.has(String(number))) number++
  return String(number)
}

/** Notes that come along have numbers of their own in the other text: here they might be those of other notes. */
export function renumberNotes(story: DesignText, given: readonly DesignTextBlock[]): readonly DesignTextBlock[] {
  const own = new Map(story.blocks.filter(isNote).map(({ id, text }) => [id, text]))
  // What was copied here still has its note.
  const pasted = given.filter((block) => !isNote(block) || own.get(block.id) !== block.text)
  const notes = pasted.filter(isNote)
  const taken = new Set([...own.keys(), ...notes.map(({ id }) => id)])
  const ids = new Map<string, string>()
  for (const { id } of notes) {
    if (!own.has(id)) continue
    ids.set(id, freeNoteId(taken))
    taken.add(ids.get(id) ?? '')
  }
  if (!ids.size) return pasted
  const marked = (text: string) => text.replace(/\[\^([^\]\s]{1,64})\]/g, (mark, id: string) => (ids.has(id) ? `[^${ids.get(id)}]` : mark))
  return pasted.map((block) => {
    if (isNote(block)) return { ...block, id: ids.get(block.id) ?? block.id }
    if (block.kind === 'list') return { ...block, items: block.items.map(marked) }
    return isTextBlock(block) ? { ...block, text: marked(block.text) } : block
  })
}

export function pasteStoryBlocks(story: DesignText, selection: StorySelection, pasted: readonly DesignTextBlock[]): StoryEdit {
  const blocks = renumberNotes(story, pasted)
  const notes = blocks.filter(isNote)
  const edit = pasteRunning(
    story,
    selection,
    blocks.filter((block) => !isNote(block) && block.kind !== 'pagebreak'),
  )
  return notes.length ? { ...edit, doc: { blocks: [...edit.doc.blocks, ...notes] } } : edit
}

function pasteRunning(story: DesignText, selection: StorySelection, blocks: readonly DesignTextBlock[]): StoryEdit {
  const [first, ...others] = blocks
  if (!first) return { doc: story, caret: clampPlace(story, selection.focus) }
  if (!others.length && first.kind === 'paragraph') return replaceStoryRange(story, selection, first.text)
  const { doc, caret } = withoutSelection(story, selection)
  const own = doc.blocks[caret.block]
  const text = own?.kind === 'list' && caret.item !== undefined ? own.items[caret.item] : isTextBlock(own) ? own.text : undefined
  if (!own || text === undefined) {
    const all = [...doc.blocks, ...blocks]
    return { doc: { blocks: all }, caret: endOf(blocks.at(-1) as DesignTextBlock, all.length - 1) }
  }
  const [before, after] = [text.slice(0, caret.offset), text.slice(caret.offset)]
  // Into an empty text the first block comes with what it is.
  if (!text && own.kind === 'paragraph') {
    return {
      doc: { blocks: doc.blocks.toSpliced(caret.block, 1, ...blocks) },
      caret: endOf(blocks.at(-1) as DesignTextBlock, caret.block + blocks.length - 1),
    }
  }
  if (own.kind === 'list') return pasteIntoItem(doc, own, { ...caret, item: caret.item ?? 0 }, [first, ...others])
  const joined = before + wordsOf(first)
  const tail: DesignTextBlock[] = after ? [{ kind: 'paragraph', text: after }] : []
  const next = doc.blocks.toSpliced(caret.block, 1, { ...own, text: joined } as DesignTextBlock, ...others, ...tail)
  const last = caret.block + others.length
  if (tail.length) return { doc: { blocks: next }, caret: { block: last + 1, offset: 0 } }
  const end = others.at(-1)
  return { doc: { blocks: next }, caret: end ? endOf(end, last) : { ...caret, offset: joined.length } }
}

/** Items stay items, and what stands below the caret stays below what is pasted. */
function pasteIntoItem(
  { blocks }: DesignText,
  list: Extract<DesignTextBlock, { kind: 'list' }>,
  { block, item, offset }: StoryPosition & { item: number },
  [first, ...others]: readonly [DesignTextBlock, ...DesignTextBlock[]],
): StoryEdit {
  const text = list.items[item] ?? ''
  const [before, after] = [text.slice(0, offset), text.slice(offset)]
  const [start = '', ...more] = first.kind === 'list' ? first.items : [wordsOf(first)]
  const pasted = [...list.items.slice(0, item), before + start, ...more]
  const place = { block, item: pasted.length - 1, offset: pasted.at(-1)?.length ?? 0 }
  const below = list.items.slice(item + 1)
  if (!others.length && more.length) {
    const items = [...pasted.with(-1, `${pasted.at(-1)}${after}`), ...below]
    return { doc: { blocks: blocks.with(block, { ...list, items }) }, caret: place }
  }
  const rest = after ? [after, ...below] : below
  if (!others.length) {
    const caret = after ? { block, item: item + 1, offset: 0 } : place
    return { doc: { blocks: blocks.with(block, { ...list, items: [...pasted, ...rest] }) }, caret }
  }
  const last = block + others.length
  const tail = rest.length ? [{ ...list, items: rest }] : []
  return {
    doc: { blocks: blocks.toSpliced(block, 1, { ...list, items: pasted }, ...others, ...tail) },
    caret: after ? { block: last + 1, item: 0, offset: 0 } : endOf(others.at(-1) as DesignTextBlock, last),
  }
}

export type StoryBlockKind = 'bullet' | 'ordered' | 'quote' | 'paragraph' | 'title' | 'heading1' | 'heading2' | 'heading3'

function blockOfKind(kind: StoryBlockKind, text: string): DesignTextBlock {
  switch (kind) {
    case 'bullet':
    case 'ordered':
      return { kind: 'list', ordered: kind === 'ordered', items: [text] }
    case 'quote':
    case 'paragraph':
    case 'title':
      return { kind, text }
    default:
      return { kind: 'heading', level: Number(kind.at(-1)) as 1 | 2 | 3, text }
  }
}

export function kindOfBlock(block: DesignTextBlock | undefined): StoryBlockKind | null {
  switch (block?.kind) {
    case 'list':
      return block.ordered ? 'ordered' : 'bullet'
    case 'heading':
      return `heading${block.level}`
    case 'quote':
    case 'paragraph':
    case 'title':
      return block.kind
    case 'subtitle':
      return 'paragraph'
    default:
      return null
  }
}

/** Lists next to each other that are alike become one. */
function withJoinedLists(blocks: readonly DesignTextBlock[], at: number): { blocks: DesignTextBlock[]; caret: StoryPosition } {
  const [before, own, after] = [blocks[at - 1], blocks[at], blocks[at + 1]]
  if (own?.kind !== 'list') return { blocks: [...blocks], caret: { block: at, offset: 0 } }
  const joins = (other: DesignTextBlock | undefined) => (other?.kind === 'list' && other.ordered === own.ordered ? other.items : [])
  const [above, below] = [joins(before), joins(after)]
  const from = above.length ? at - 1 : at
  const count = 1 + Number(above.length > 0) + Number(below.length > 0)
  return {
    blocks: blocks.toSpliced(from, count, { ...own, items: [...above, ...own.items, ...below] }),
    caret: { block: from, item: above.length, offset: 0 },
  }
}

export function setStoryBlockKind(story: DesignText, place: StoryPosition, kind: StoryBlockKind): StoryEdit {
  const caret = clampPlace(story, place)
  const block = story.blocks[caret.block]
  if (!block || kindOfBlock(block) === kind) return { doc: story, caret }
  const isList = kind === 'bullet' || kind === 'ordered'
  if (block.kind === 'list' && caret.item !== undefined) {
    // All of a list changes its marks.
    if (isList) return { doc: { blocks: story.blocks.with(caret.block, { ...block, ordered: kind === 'ordered' }) }, caret }
    const [before, after] = [block.items.slice(0, caret.item), block.items.slice(caret.item + 1)]
    const part = (items: string[]): DesignTextBlock[] => (items.length ? [{ ...block, items }] : [])
    const made = [...part(before), blockOfKind(kind, block.items[caret.item] ?? ''), ...part(after)]
    return {
      doc: { blocks: story.blocks.toSpliced(caret.block, 1, ...made) },
      caret: { block: caret.block + (before.length ? 1 : 0), offset: caret.offset },
    }
  }
  if (!isTextBlock(block)) return { doc: story, caret }
  const text = block.kind === 'quote' && block.attribution ? `${block.text} — ${block.attribution}` : block.text
  const blocks = story.blocks.with(caret.block, blockOfKind(kind, text))
  if (!isList) return { doc: { blocks }, caret }
  const joined = withJoinedLists(blocks, caret.block)
  return { doc: { blocks: joined.blocks }, caret: { ...joined.caret, offset: caret.offset } }
}

/** Another look for that block; undefined is the usual one of its kind. */
export function setStoryStyle(story: DesignText, place: StoryPosition, styleId: string | undefined): DesignText {
  const block = story.blocks[place.block]
  if (!block || !(isTextBlock(block) || block.kind === 'list')) return story
  const { styleId: _, ...rest } = block
  return { blocks: story.blocks.with(place.block, { ...rest, ...(styleId && { styleId }) } as DesignTextBlock) }
}

interface Deletion {
  by: 1 | -1
  wholeWord?: boolean
}
/** Backspace and Delete. At its edge a text joins the next one; a line or a picture between them goes first. */
export function deleteInStory(story: DesignText, selection: StorySelection, { by, wholeWord = false }: Deletion): StoryEdit {
  if (!isCollapsed(selection)) return replaceStoryRange(story, selection, '')
  const place = clampPlace(story, selection.focus)
  if (by < 0 && !place.offset && place.item !== undefined) return setStoryBlockKind(story, place, 'paragraph')
  const next = wholeWord ? stepWord(story, place, by) : stepPlace(story, place, by)
  const isOut = next.block !== place.block
  const between = story.blocks[place.block + by]
  if (between && goesAlong(between) && (isOut || next.offset === place.offset)) {
    const blocks = story.blocks.toSpliced(place.block + by, 1)
    return { doc: { blocks }, caret: by < 0 ? { ...place, block: place.block - 1 } : place }
  }
  // An empty line above a heading goes; the heading stays one.
  const before = story.blocks[next.block]
  if (by < 0 && isOut && before?.kind === 'paragraph' && !before.text) {
    return { doc: { blocks: story.blocks.toSpliced(next.block, 1) }, caret: { ...place, block: place.block - 1 } }
  }
  return replaceStoryRange(story, by > 0 ? { anchor: place, focus: next } : { anchor: next, focus: place }, '')
}

/** A mark at the selection and a note of its own; `caret` stands behind the mark. */
export function addFootnote(story: DesignText, selection: StorySelection): StoryEdit & { id: string } {
  const id = freeNoteId(new Set(story.blocks.filter(isNote).map((note) => note.id)))
  const { doc, caret } = replaceStoryRange(story, caretAt(selection.focus), `[^${id}]`)
  return { doc: { blocks: [...doc.blocks, { kind: 'footnote', id, text: '' }] }, caret, id }
}
