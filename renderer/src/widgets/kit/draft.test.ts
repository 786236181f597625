import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seededRandom } from '../../../../shared/draw/seededRandom.ts'
import { mergeTexts } from '../../../../shared/mergeTexts.ts'
import { type DraftForm, WidgetDraft } from './draft.ts'
import { mergeFields } from './mergeEdits.ts'

const answers: (() => void)[] = []
const written: string[] = []
const form: DraftForm<string> = {
  read: (content) => content,
  write: (text) => text,
  save(text) {
    written.push(text)
    return new Promise<void>((done) => answers.push(done))
  },
}
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  answers.length = 0
  written.length = 0
})

test('typing writes once, after the pause; what came back is not written again', () => {
  const draft = new WidgetDraft('w', '', form)
  for (const text of ['t', 'te', 'tea']) {
    draft.set(text)
    vi.advanceTimersByTime(150)
  }
  expect(written).toEqual([])
  vi.advanceTimersByTime(200)
  expect(written).toEqual(['tea'])
  draft.set('tea!')
  draft.set('tea')
  vi.advanceTimersByTime(600)
  expect(written).toEqual(['tea'])
})

test('the answer to an older save never wipes newer text', async () => {
  const draft = new WidgetDraft('w', '', form)
  draft.set('one')
  void draft.flush()
  draft.set('one two')
  void draft.flush()
  draft.set('one two three')
  expect(draft.take('one')).toBe(false)
  answers[0]?.()
  await vi.advanceTimersByTimeAsync(0)
  expect(draft.take('one')).toBe(false)
  expect(draft.value).toBe('one two three')
})

test('text from elsewhere comes in, beside what is typed here and not saved yet', () => {
  const draft = new WidgetDraft('w', 'Tea.', form)
  expect(draft.take('Tea. Bread.')).toBe(true)
  expect(draft.value).toBe('Tea. Bread.')
  draft.set('Tea. Bread. Mine.')
  draft.take('Theirs. Tea. Bread.')
  expect(draft.value).toBe('Theirs. Tea. Bread. Mine.')
  vi.advanceTimersByTime(600)
  expect(written).toEqual(['Theirs. Tea. Bread. Mine.'])
})

test('a flush waits until the text is stored; a failed save keeps the text and tries again', async () => {
  let fails = 1
  const draft = new WidgetDraft('w', '', {
    ...form,
    async save(text) {
      written.push(text)
      if (fails-- > 0) throw new Error('no room')
    },
  })
  draft.set('kept')
  await draft.flush()
  expect(draft.value).toBe('kept')
  await vi.advanceTimersByTimeAsync(3000)
  expect(written).toEqual(['kept', 'kept'])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(written).toHaveLength(2)
})

test('what is typed while a save is under way that fails goes on from what is stored', async () => {
  const save = vi.fn(async () => {}).mockImplementationOnce(() => new Promise((_, fail) => setTimeout(fail, 5000, new Error('busy'))))
  const draft = new WidgetDraft('w', 'Tea.', { ...form, save })
  draft.set('Tea. Milk.')
  await vi.advanceTimersByTimeAsync(1000)
  draft.set('Tea. Milk. Bread.')
  await vi.advanceTimersByTimeAsync(9000)
  expect(save.mock.calls).toEqual([
    ['Tea. Milk.', 'Tea.'],
    ['Tea. Milk. Bread.', 'Tea. Milk.'],
    // The second one arrived without the words of the first.
    ['Tea. Milk. Bread.', 'Tea. Bread.'],
  ])
})

test('no word is lost where some saves fail while newer ones are on their way: 300 runs', async () => {
  const faults: string[] = []
  for (let run = 1; run <= 300; run++) {
    const random = seededRandom(run)
    let stored = 'Tea.'
    let last: Promise<unknown> = Promise.resolve()
    const draft = new WidgetDraft('w', stored, {
      ...form,
      // One after the other, and beside what is stored by then.
      save(text, began) {
        const turn = last.then(async () => {
          await new Promise((done) => setTimeout(done, random() * 1500))
          if (random() < 0.4) throw new Error('no room')
          stored = began === stored ? text : mergeTexts(began, text, stored)
          draft.take(stored)
        })
        last = turn.catch(() => {})
        return turn
      },
    })
    const words = Array.from({ length: 8 }, (_, at) => `w${at}.`)
    for (const word of words) {
      draft.set((text) => (random() < 0.7 ? `${text} ${word}` : `${word} ${text}`))
      if (random() < 0.5) void draft.flush()
      await vi.advanceTimersByTimeAsync(random() * 1200)
    }
    await vi.advanceTimersByTimeAsync(120_000)
    if (stored !== draft.value || ['Tea.', ...words].some((word) => stored.split(word).length !== 2)) faults.push(`${run}: ${stored}`)
  }
  expect(faults).toEqual([])
})

test('what may not be changed writes nothing', async () => {
  const draft = new WidgetDraft('w', 'old', form)
  draft.isEditable = false
  draft.set('new')
  draft.touch()
  await draft.flush()
  expect([draft.value, written]).toEqual(['old', []])
})

test.each([
  ['both at the end', 'a', 'a mine', 'a theirs', 'a theirs mine'],
  ['different places', 'one two three', 'ONE two three', 'one two THREE', 'ONE two THREE'],
  ['the same word', 'one two', 'one mine', 'one theirs', 'one theirs\nmine'],
  ['both behind the last word', 'Buy tea', 'Buy tea: green', 'Buy tea, milk', 'Buy tea, milk: green'],
  ['one in the middle of a word', 'Buy mil', 'Buy milk', 'Buy mil, eggs', 'Buy milk, eggs'],
  ['both behind a blank', 'Buy ', 'Buy milk', 'Buy eggs', 'Buy eggs milk'],
  ['the same change', 'one two', 'one new', 'one new', 'one new'],
  ['one deletes the line that the other writes in', 'Milk\n• Eggs', 'Milk today\n• Eggs', '• Eggs', 'today\n• Eggs'],
  ['one deletes what the other keeps', 'one two three', 'one three', 'one two three four', 'one three four'],
])('two writers: %s', (_, base, mine, theirs, joined) => {
  expect(mergeTexts(base, mine, theirs)).toBe(joined)
})

test('fields of an object keep the change of whoever made it', () => {
  const base = JSON.stringify({ title: 'a', body: 'b', icon: '' })
  const merged = mergeFields(
    base,
    JSON.stringify({ title: 'A', body: 'b', icon: '' }),
    JSON.stringify({ title: 'a', body: 'B', icon: 'x' }),
  )
  expect(JSON.parse(merged)).toEqual({ title: 'A', body: 'B', icon: 'x' })
})
