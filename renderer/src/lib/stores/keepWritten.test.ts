import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { endWriting, keepDraft, noteWriting } from '../drafts.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { watchWriting } from './keepWritten.start.ts'
import { keepWritten } from './keepWritten.ts'

const note = (id: string): Widget => ({ id, taskId: 'desk', kind: 'sticky', title: id, content: '' }) as Widget

test('of the notes that somebody else deleted, the one being written in comes back with its words', async () => {
  const stored = { ...note('mine') }
  const core = answerCalls({
    widgets: { restore: () => true, get: () => stored },
  })
  keepDraft('mine', () => {
    stored.content = 'half a sentence'
  })
  noteWriting('mine')
  const [other, ...back] = await keepWritten([note('other')], [note('other'), note('mine'), note('theirs')])
  expect([other?.id, back]).toEqual(['other', [{ ...note('mine'), content: 'half a sentence' }]])
  expect(core.argsOf('widgets:restore')).toEqual([['mine']])
  expect(useNoticeStore.getState().notice?.text).toContain('“mine” was deleted by somebody else')
  // What was deleted here stays deleted.
  endWriting('mine')
  expect(await keepWritten([], [note('mine')])).toEqual([])
})

test('a document on the desk comes back with what it shows, when somebody is typing in it', async () => {
  const document = { ...note('speech'), kind: 'doc', content: 'its-document' } as Widget
  const core = answerCalls({ widgets: { restore: () => true, get: () => document }, documents: { restore: () => true } })
  watchWriting()
  window.document.body.innerHTML = '<div data-widget-id="speech"><p contenteditable>Dear guests</p></div>'
  window.document.querySelector('p')?.dispatchEvent(new Event('input', { bubbles: true }))
  expect(await keepWritten([], [document, note('other')])).toEqual([document])
  expect(core.argsOf('documents:restore')).toEqual([['its-document']])
})

test('two looks at the desk at the same moment both find it', async () => {
  const back = new Set<string>()
  answerCalls({
    widgets: {
      restore: (id: string) => !back.has(id) && back.add(id) !== undefined,
      get: () => note('mine'),
      listByTask: () => [...back].map(note),
    },
  })
  noteWriting('mine')
  const looks = await Promise.all([keepWritten([], [note('mine')]), keepWritten([], [note('mine')])])
  expect(looks).toEqual([[note('mine')], [note('mine')]])
})
