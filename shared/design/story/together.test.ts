// Several people who write in one running story at the same moment.
import { isDeepStrictEqual } from 'node:util'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { seededRandom } from '../../draw/seededRandom.ts'
import { seedLiveDocument } from '../../liveDocuments/seed.ts'
import { type Fields, SharedBody } from '../../liveDocuments/sharedBody.ts'
import { type DesignText, type DesignTextBlock, storyPlainText } from '../text.ts'
import { replaceStoryRange, splitStoryBlock } from './edits.ts'
import { followStory } from './follow.ts'
import { caretAt, placeIn, segmentsOf } from './places.ts'

const BLOCKS: DesignTextBlock[] = [
  { kind: 'heading', level: 2, text: 'Spring fair', styleId: 'wide' },
  { kind: 'paragraph', text: 'Come early.[^1]' },
  { kind: 'list', ordered: true, items: ['Tea', 'Cake'] },
  { kind: 'list', ordered: true, items: ['Games'] },
  { kind: 'image', src: 'a.png', alt: 'A tent', caption: 'The tent' },
  { kind: 'divider' },
  { kind: 'quote', text: 'Lovely', attribution: 'Ann' },
  { kind: 'footnote', id: '1', text: 'At nine.' },
]

class Writer {
  readonly doc = new Y.Doc()
  readonly shared = new SharedBody(this.doc)
  get story(): DesignText {
    return (this.shared.value as { stories: Record<string, DesignText> }).stories.s ?? { blocks: [] }
  }
  write(change: (story: DesignText) => DesignText): void {
    this.shared.change((body) => ({ ...body, stories: { ...(body.stories as Fields), s: change(this.story) } }), this)
  }
  type(segment: number, at: number, text: string): void {
    this.write((story) => {
      const own = segmentsOf(story)[segment]
      return own ? replaceStoryRange(story, caretAt(placeIn(own, Math.min(at, own.text.length))), text).doc : story
    })
  }
}
async function writers(count: number, blocks = BLOCKS): Promise<Writer[]> {
  const start = await seedLiveDocument('x', (doc) => new SharedBody(doc).change(() => ({ stories: { s: { blocks } } }), 'seed'))
  const all = Array.from({ length: count }, () => new Writer())
  for (const { doc } of all) Y.applyUpdate(doc, start, 'remote')
  return all
}
function meet(all: readonly Writer[]): void {
  for (const one of all) for (const other of all) if (one !== other) Y.applyUpdate(other.doc, Y.encodeStateAsUpdate(one.doc), 'remote')
}

test('two type in one paragraph, one item and one note at once: every letter is there for both, and all else is as it was', async () => {
  const [ann, ben] = (await writers(2)) as [Writer, Writer]
  ann.type(1, 0, 'Please ')
  ben.type(1, 10, ' and stay')
  ann.type(2, 0, 'Green ')
  ben.type(2, 3, ' for all')
  const note = (from: string, to: string) => (story: DesignText) => ({
    blocks: story.blocks.map((block) => (block.kind === 'footnote' ? { ...block, text: block.text.replace(from, to) } : block)),
  })
  ann.write(note('At', 'Just at'))
  ben.write(note('nine.', 'nine sharp.'))
  meet([ann, ben])
  expect(ann.story).toEqual(ben.story)
  expect(ann.story.blocks).toEqual([
    BLOCKS[0],
    { kind: 'paragraph', text: 'Please Come early and stay.[^1]' },
    { kind: 'list', ordered: true, items: ['Green Tea for all', 'Cake'] },
    ...BLOCKS.slice(3, 7),
    { kind: 'footnote', id: '1', text: 'Just at nine sharp.' },
  ])
})

test('both write the first words of an empty story', async () => {
  const [ann, ben] = (await writers(2, [])) as [Writer, Writer]
  ann.write(() => ({ blocks: [{ kind: 'paragraph', text: 'one' }] }))
  ben.write(() => ({ blocks: [{ kind: 'paragraph', text: 'two' }] }))
  meet([ann, ben])
  expect([ann.story, storyPlainText(ben.story).split('\n').sort()]).toEqual([ben.story, ['one', 'two']])
})

test('three write, break paragraphs and go offline for a while, and no letter gets lost or stands there twice', async () => {
  const faults: string[] = []
  for (let seed = 1; seed <= 60; seed++) {
    const random = seededRandom(seed)
    const upTo = (count: number) => Math.floor(random() * count)
    // Whose words a quote is stands with either half of it.
    const all = await writers(
      3,
      BLOCKS.filter(({ kind }) => kind !== 'quote'),
    )
    const before = storyPlainText((all[0] as Writer).story)
    let typed = ''
    for (let step = 0; step < 40; step++) {
      const writer = all[upTo(3)] as Writer
      const segments = segmentsOf(writer.story)
      const segment = segments[upTo(segments.length)]
      if (random() < 0.2) meet(all.filter(() => random() < 0.7))
      else if (random() < 0.15 && segment) {
        writer.write((story) => splitStoryBlock(story, caretAt(placeIn(segment, upTo(segment.text.length + 1)))).doc)
      } else {
        typed += `<${step}>`
        writer.type(upTo(segments.length), upTo(12), `<${step}>`)
      }
    }
    meet(all)
    meet(all)
    const [first, ...others] = all.map(({ story }) => story)
    if (!first || others.some((other) => !isDeepStrictEqual(other, first))) faults.push(`${seed}: apart`)
    const letters = (text: string) => [...text.replace(/\s/g, '')].sort().join('')
    const words = storyPlainText(first ?? { blocks: [] })
    if (letters(words) !== letters(before + typed)) faults.push(`${seed}: ${words}`)
  }
  expect(faults).toEqual([])
})

test.each([
  ['words before it', 'paragraph', 'Now come early.', { block: 0, offset: 9 }, { block: 0, offset: 13 }],
  ['words behind it', 'paragraph', 'Come early, all.', { block: 0, offset: 4 }, { block: 0, offset: 4 }],
] as const)('the caret stays with its words after %s', (_name, kind, text, place, expected) => {
  const story = (words: string): DesignText => ({ blocks: [{ kind, text: words }] })
  expect(followStory(story('Come early.'), story(text), caretAt(place)).focus).toEqual(expected)
})
