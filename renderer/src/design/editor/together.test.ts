// Two windows with one shared design: what one person sees while the other one types.
import { expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { newDesignBody, normalizeDesignBody } from '../../../../shared/design/body.ts'
import { replaceStoryRange, splitStoryBlock } from '../../../../shared/design/story/edits.ts'
import { caretAt } from '../../../../shared/design/story/places.ts'
import type { DesignBody } from '../../../../shared/design/types.ts'
import { keepSame } from '../../../../shared/liveDocuments/keepSame.ts'
import { withOwnParts, withoutOwnParts } from '../../../../shared/liveDocuments/ownParts.ts'
import { type Fields, SharedBody } from '../../../../shared/liveDocuments/sharedBody.ts'
import { pourText } from './clipboard.ts'
import { DesignSession } from './session.ts'

function openWindow(start: Uint8Array) {
  const doc = new Y.Doc()
  const shared = new SharedBody(doc)
  Y.applyUpdate(doc, start, 'remote')
  const read = (): DesignBody => {
    const body = withOwnParts('design', shared.value, session?.design ? { activePage: session.design.activePage } : {})
    return keepSame(body, normalizeDesignBody(body, { isOpen: true }))
  }
  let session: DesignSession | undefined
  const own = new DesignSession(read(), {
    readOnly: false,
    onChange: (design) => shared.change(() => withoutOwnParts('design', design as unknown as Fields), own),
  })
  session = own
  shared.onChange(() => own.takeIn(read()))
  const storyId = Object.keys(own.design.stories ?? {})[0] ?? ''
  return {
    doc,
    session: own,
    stored: () => linesOf(shared.value as unknown as DesignBody),
    words: () => own.storyOf(storyId).blocks,
    lines: () => linesOf(own.design),
    putCaret: (offset: number) => own.editStory(storyId, { block: 0, item: 0, offset }),
    caret: () => own.state.story?.selection.focus,
    type(text: string) {
      const { doc: next, caret } = replaceStoryRange(
        own.storyOf(storyId),
        own.state.story?.selection ?? caretAt({ block: 0, offset: 0 }),
        text,
      )
      own.changeStory(storyId, next, { caret })
    },
    press() {
      const { doc: next, caret } = splitStoryBlock(own.storyOf(storyId), own.state.story?.selection ?? caretAt({ block: 0, offset: 0 }))
      own.changeStory(storyId, next, { caret })
    },
  }
}
const linesOf = ({ pages }: DesignBody) =>
  pages
    .flatMap(({ elements }) => elements.flatMap((element) => ('flowLines' in element ? (element.flowLines ?? []) : [])))
    .map(({ text }) => text)

test('two type in one story at the same moment: both see every letter, the caret stays in place, and so do the stored lines', async () => {
  vi.useFakeTimers()
  const first = new DesignSession(newDesignBody({ w: 800, h: 600, category: 'custom' }, 1), { readOnly: false, onChange: () => {} })
  pourText(first, { blocks: [{ kind: 'list', ordered: false, items: ['Come to the fair'] }] })
  const seed = new Y.Doc()
  new SharedBody(seed).change(() => withoutOwnParts('design', first.design as unknown as Fields), 'seed')
  const [ann, ben] = [openWindow(Y.encodeStateAsUpdate(seed)), openWindow(Y.encodeStateAsUpdate(seed))]
  const meet = () => {
    const [one, other] = [ann, ben].map(({ doc }) => Y.encodeStateAsUpdate(doc)) as [Uint8Array, Uint8Array]
    Y.applyUpdate(ann.doc, other, 'remote')
    Y.applyUpdate(ben.doc, one, 'remote')
  }
  ann.putCaret(0)
  ben.putCaret(16)
  ann.type('Please ')
  ben.type(' today')
  meet()
  const expected = 'Please Come to the fair today'
  expect([ann, ben].map(({ lines, caret }) => [lines().join(' '), caret()?.offset])).toEqual([
    [expected, 7],
    [expected, expected.length],
  ])
  vi.advanceTimersByTime(1000)
  meet()
  expect(ben.stored().join(' ')).toBe(expected)
  // An item that was just begun has no words yet.
  ben.press()
  meet()
  ann.type('do ')
  ben.type('Bring tea')
  meet()
  expect([ann.words(), ben.words()]).toEqual(
    [1, 2].map(() => [{ kind: 'list', ordered: false, items: ['Please do Come to the fair today', 'Bring tea'] }]),
  )
  vi.useRealTimers()
})
