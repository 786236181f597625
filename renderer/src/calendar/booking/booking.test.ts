import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import type { TimeBlock, TimeBlockDraft } from '../../../../shared/records/timeBlock.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { provideMeetingRooms } from '../../lib/services/meetingRoom.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { writeMail } from '../../mail/index.ts'
import { createBlockWithInvites, removeBlock, updateBlockWithUndo } from './booking.ts'
import { tellOfChangeElsewhere } from './changedElsewhere.ts'
import { INVITE_HOLD_MS } from './invitations.ts'

vi.mock('../../mail/index.ts', async (importOriginal) => ({ ...(await importOriginal<object>()), writeMail: vi.fn(async () => true) }))

const sender = { name: '', sendingHost: '', sendingPort: 0 }
let core: FakeCore
let made = 0
const meeting = { roomId: 'r 1', invitees: ['Kim@example.org', 'kim@example.org ', 'nobody'], joinUrl: null, location: 'Studio' }
const book = () => createBlockWithInvites({ title: 'Tea', startMs: Date.now(), durationMin: 30, meeting })
const mails = () => core.argsOf('mail:send').map(([mail]) => mail as { to: string[]; text: string })

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 45) })
  useUndoStore.getState().clear()
  core = answerCalls({
    timeBlocks: {
      create: (draft: TimeBlockDraft) => ({ ...draft, id: `${++made}`, seriesId: null }) as TimeBlock,
      delete: () => true,
      restore: (id: string) => ({ id, seriesId: null }) as TimeBlock,
      update: (id: string, patch) =>
        ({ title: 'Tea', meeting, durationMin: 30, startMs: Date.now(), ...patch, id, seriesId: null }) as TimeBlock,
      list: () => [],
    },
    mail: {
      send: () => ({ ok: true }),
      holdLetters: () => {},
      releaseLetters: () => true,
      getAccount: () => ({ configured: true, host: 'h', port: 993, secure: true, user: 'ann', email: 'ann@example.org', ...sender }),
    },
  })
})
afterEach(() => {
  useNoticeStore.getState().clear()
  vi.useRealTimers()
})

test('invitations wait, and an undo in time holds them back', async () => {
  await book()
  expect(useUndoStore.getState().past).toHaveLength(1)
  expect(useUndoStore.getState().toast?.label).toMatch(/^Scheduled “Tea” · Today .* · invites hold 10s$/)
  await useUndoStore.getState().undo()
  await vi.advanceTimersByTimeAsync(2 * INVITE_HOLD_MS)
  expect([mails(), core.argsOf('timeblocks:delete')]).toEqual([[], [[String(made), 'one']]])

  provideMeetingRooms({ join() {} })
  await useUndoStore.getState().redo()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  expect(mails().map(({ to }) => to)).toEqual([['kim@example.org']])
  expect(mails()[0]?.text).toMatch(
    /^ann@example\.org has invited you to a meeting\.\n\nWhat: Tea\nWhen: Thursday, 31 December 2026, 23:45 – Friday, 1 January 2027, 00:15 \(GMT/,
  )
  expect(mails()[0]?.text).toContain("Can't be there? Join remotely in OmbrixDesk: ombrix://meet?room=r%201")
  provideMeetingRooms(null)
  expect(useNoticeStore.getState().notice?.text).toBe('1 invitation sent. No invitation went to nobody: an email address is missing.')
})

test('what a closing window has promised goes from the core, as it stands then, and never twice', async () => {
  const block = await book()
  await vi.advanceTimersByTimeAsync(1)
  await updateBlockWithUndo(block, { startMs: new Date(2027, 0, 2, 9).getTime() }, true)
  const held = core.argsOf('mail:holdLetters').at(-1) as [string, { to: string[]; text: string }[], number]
  expect(held[1].map(({ to, text }) => [to, text.includes('Saturday, 2 January 2027')])).toEqual([[['kim@example.org'], true]])
  core.answer({ mail: { releaseLetters: () => false } })
  await vi.advanceTimersByTimeAsync(2 * INVITE_HOLD_MS)
  expect(mails()).toEqual([])
})

test('whoever goes to another organisation meanwhile has invited all the same, and hears when there is no line', async () => {
  const block = await book()
  useOrgStore.setState({ activeOrgId: 'work' })
  useTimeBlockStore.setState({ blocks: [], rangeFrom: block.startMs - 1, rangeTo: block.startMs + 1 })
  core.answer({ mail: { send: () => ({ ok: false, error: 'No line.', waits: true }) } })
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  expect(useNoticeStore.getState().notice?.text).toBe(
    "The mail server can't be reached: kim@example.org will be invited once it can. No invitation went to nobody: an email address is missing.",
  )
  const [, held] = core.argsOf('mail:holdLetters').at(-1) as [string, { id: string }[]]
  expect(mails()).toMatchObject([{ id: held[0]?.id }])
  useOrgStore.setState({ activeOrgId: PERSONAL_ORG_ID })
  useTimeBlockStore.setState({ rangeFrom: null, rangeTo: null })
})

test('guests get the time that holds when their invitations go, and later changes are left to the user', async () => {
  const block = await book()
  const startMs = new Date(2027, 0, 2, 9).getTime()
  await updateBlockWithUndo(block, { startMs }, true)
  expect(useNoticeStore.getState().notice).toBeNull()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  expect(mails()[0]?.text).toContain('When: Saturday, 2 January 2027, 09:00 – 09:30 (')
  await updateBlockWithUndo({ ...block, startMs }, { startMs: new Date(2027, 0, 3, 9).getTime() }, true)
  // Whoever looks away would leave them waiting at the old time.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(useNoticeStore.getState().notice).toMatchObject({
    text: 'The guests have not been told of the new time.',
    action: { label: 'Write to them' },
  })
  // One of a series among many: which day it was stands there too.
  await useNoticeStore.getState().notice?.action?.run()
  const letter = vi.mocked(writeMail).mock.lastCall?.[0].text
  expect(letter).toMatch(/^Our meeting on Saturday, 2 January.* has a new time\.\n/)
  expect(letter).toContain('When: Sunday, 3 January')
})

test.each([
  ['one guest', { ...meeting, invitees: ['Kim@example.org'] }, ['kim@example.org ']],
  ['all guests', null, ['Kim@example.org', 'kim@example.org ']],
])('%s taken off a meeting can be told, with a file that takes it off their calendars', async (_, left, to) => {
  const notice = () => useNoticeStore.getState().notice
  const block = await book()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  await updateBlockWithUndo(block, { startMs: block.startMs, meeting: left })
  expect(notice()?.text).toBe('The guests you took off have not been told.')
  await notice()?.action?.run()
  expect(vi.mocked(writeMail).mock.lastCall?.[0]).toMatchObject({ to, meeting: { cancelled: true } })
  await useUndoStore.getState().undo()
  expect(notice()?.text).toBe('The new guests have not been invited yet.')
})

test('whoever is taken off a meeting that also gets a new time can be told after the others, unless it is undone', async () => {
  const notice = () => useNoticeStore.getState().notice
  const block = await book()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  const change = { startMs: block.startMs + 3_600_000, meeting: { ...meeting, invitees: ['Kim@example.org'] } }
  const tellOthers = async () => {
    expect(notice()?.text).toBe('The guests have not been told of the new time, nor have those you took off.')
    await notice()?.action?.run()
    expect(vi.mocked(writeMail).mock.lastCall?.[0]).toMatchObject({ to: ['Kim@example.org'], subject: 'New time: Tea' })
  }
  await updateBlockWithUndo(block, change)
  await tellOthers()
  useNoticeStore.getState().clear()
  await vi.waitFor(() => expect(notice()?.text).toBe('The guests you took off have not been told.'))
  await notice()?.action?.run()
  expect(vi.mocked(writeMail).mock.lastCall?.[0]).toMatchObject({ to: ['kim@example.org '], meeting: { cancelled: true } })
  useNoticeStore.getState().clear()

  await updateBlockWithUndo(block, change)
  // Another letter is still being written: theirs is offered again after it.
  vi.mocked(writeMail).mockResolvedValueOnce(false)
  await tellOthers()
  useNoticeStore.getState().clear()
  await vi.waitFor(() => expect(notice()).not.toBeNull())
  await tellOthers()
  await useUndoStore.getState().undo()
  useNoticeStore.getState().clear()
  await vi.advanceTimersByTimeAsync(100)
  expect(notice()).toBeNull()
})

test('guests who may have been told something hear of its undo, and all guests of a series hear that it is off', async () => {
  const notice = () => useNoticeStore.getState().notice
  const { undo } = useUndoStore.getState()
  const block = await book()
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  await undo()
  expect(notice()?.text).toBe('The guests have not been told that it is off.')

  const first = { ...block, id: 's', seriesId: 's', recurrence: 'weekly' as const }
  const second = { ...first, id: 's@1', startMs: block.startMs + 7 * 86_400_000, meeting: { ...meeting, invitees: ['ruth@example.org'] } }
  core.answer({ timeBlocks: { list: () => [first, second, { ...second, seriesId: 'other' }] } })
  await removeBlock(first, 'series')
  // Nobody was told yet, so there is nothing to put right.
  await undo()
  expect(notice()).toBeNull()
  await removeBlock(first, 'series')
  await notice()?.action?.run()
  expect(vi.mocked(writeMail).mock.lastCall?.[0].to).toEqual(['Kim@example.org', 'kim@example.org ', 'ruth@example.org'])
  await undo()
  expect(notice()?.text).toBe('The guests may still think that it is off.')
})

test('a meeting that was booked and moved outside the calendar is announced in one letter, as it stands', async () => {
  const notice = () => useNoticeStore.getState().notice
  const at = (hour: number, updatedAt: number) =>
    ({ id: 'focus', title: 'Tea', startMs: new Date(2027, 0, 2, hour).getTime(), durationMin: 30, meeting, updatedAt }) as TimeBlock
  tellOfChangeElsewhere(null, at(9, 1))
  tellOfChangeElsewhere(at(9, 1), at(11, 2))
  expect(notice()?.text).toBe('The new guests have not been invited yet.')
  await notice()?.action?.run()
  expect(vi.mocked(writeMail).mock.lastCall?.[0].text).toMatch(/^Please join us\.[\s\S]*11:00 – 11:30/)
  useNoticeStore.getState().clear()
  tellOfChangeElsewhere(at(11, 2), at(12, 3))
  expect(notice()?.text).toBe('The guests have not been told of the new time.')
  // Undone before anybody was told.
  tellOfChangeElsewhere(at(12, 3), at(11, 4))
  expect(notice()).toBeNull()
})

test('guests who were invited to a time that was chosen outside the calendar hear when it is changed back', async () => {
  const notice = () => useNoticeStore.getState().notice
  const block = await book()
  const later = { ...block, startMs: block.startMs + 3_600_000, updatedAt: 1 }
  tellOfChangeElsewhere(block, later)
  await vi.advanceTimersByTimeAsync(INVITE_HOLD_MS)
  useNoticeStore.getState().clear()
  tellOfChangeElsewhere(later, { ...block, updatedAt: 2 })
  expect(notice()?.text).toBe('The guests have not been told of the new time.')
})
