import { expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { endWriting, keepDraft, noteWriting } from '../drafts.ts'
import { useNoticeStore } from '../notice/notices.ts'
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
