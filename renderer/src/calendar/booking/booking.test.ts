import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TimeBlock, TimeBlockDraft } from '../../../../shared/records/timeBlock.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { createBlockWithInvites } from './booking.ts'
import { INVITE_HOLD_MS } from './invitations.ts'

let core: FakeCore
let made = 0
const meeting = { roomId: 'r 1', invitees: ['Kim@example.org', 'kim@example.org ', 'nobody'], joinUrl: null, location: 'Studio' }
const book = () => createBlockWithInvites({ title: 'Tea', startMs: Date.now(), durationMin: 30, meeting })
const mails = () => core.argsOf('mail:send').map(([mail]) => mail as { to: string[]; text: string })

beforeEach(() => {
  vi.useFakeTimers()
  useUndoStore.getState().clear()
  core = answerCalls({
    timeBlocks: {
      create: (draft: TimeBlockDraft) => ({ ...draft, id: `${++made}`, seriesId: null }) as TimeBlock,
      delete: () => true,
      list: () => [],
    },
    mail: { send: () => ({ ok: true }) },
  })
})
afterEach(() => vi.useRealTimers())

test('invitations wait, and an undo in time holds them back', async () => {
  await book()
  expect(useUndoStore.getState().past).toHaveLength(1)
  expect(useUndoStore.getState().toast?.label).toMatch(/^Scheduled “Tea” · Today .* · invites hold 10s$/)
  await useUndoStore.getState().undo()
  await vi.advanceTimersByTimeAsync(2 * INVITE_HOLD_MS)
  expect([mails(), core.argsOf('timeblocks:delete')]).toEqual([[], [[String(made), 'one']]])

  await useUndoStore.getState().redo()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  expect(mails().map(({ to }) => to)).toEqual([['kim@example.org']])
  expect(mails()[0]?.text).toContain("Can't be there? Join remotely in OmbrixDesk: ombrix://meet?room=r%201")
  expect(useNoticeStore.getState().notice?.text).toBe('1 invitation sent.')
})

test('a window that closes sends at once what it has promised', async () => {
  await book()
  dispatchEvent(new Event('pagehide'))
  await vi.advanceTimersByTimeAsync(2 * INVITE_HOLD_MS)
  expect(mails()).toHaveLength(1)
})
