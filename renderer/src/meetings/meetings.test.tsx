import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { meetingLinkFor } from '../../../shared/meetings/link.ts'
import type { MeetingRecord, TranscriptSegment } from '../../../shared/meetings/records.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { joinMeetingRoom } from './launch/launch.ts'
import { useMeetingsStore } from './meetingsStore.ts'
import { getMeetingOrigin } from './origin.ts'
import { matchSegments, segmentAt } from './record/model.ts'
import { RecordView } from './record/RecordView.tsx'
import { transcribeTakes } from './record/transcribeTakes.ts'
import { useMeetingRoomStore } from './room/roomStore.ts'
import { receiveMeetings } from './rooms.start.ts'

const line = (id: string, startMs: number, speakerName: string, text: string): TranscriptSegment => ({
  id,
  meetingId: 'm',
  speakerAccountId: speakerName === 'Jo' ? 'jo' : null,
  speakerName,
  startMs,
  endMs: startMs + 1000,
  text,
  confidence: null,
})
const segments = [line('s1', 0, 'Ann', 'Shall we start?'), line('s2', 2000, 'Jo', 'I will call (the) roofer.')]
const meeting: MeetingRecord = {
  id: 'm',
  title: 'Roof',
  transcript: '',
  summary: '',
  actionItems: [' call the ROOFER', 'Pay'],
  durationSec: 3,
  record: {
    generatedAt: 1,
    spans: [
      { tier: 'yours', text: 'Ask Jo', segmentId: null, startMs: null, section: null },
      { tier: 'heard', text: 'Jo calls', segmentId: 's2', startMs: 2000, section: 'Decisions' },
    ],
  },
  deskNodeId: null,
  seriesId: null,
  blockId: null,
  createdAt: 1,
  updatedAt: 1,
}
const item = (title: string, more: Partial<WorkItem> = {}) =>
  ({ id: title, title, kind: 'work_item', sourceRef: 'm', workItemState: 'open', intentClass: 'to_do', ...more }) as WorkItem

let core: FakeCore
let items: WorkItem[]
beforeEach(() => {
  // Not there outside a real window.
  Element.prototype.scrollIntoView = vi.fn()
  items = [item('Call the roofer', { sourceUrl: meetingLinkFor('m', 's2') })]
  useWorkItemStore.setState({ items })
  useMeetingsStore.setState({ meetings: [meeting] })
  useUndoStore.getState().clear()
  core = answerCalls({
    meetings: {
      segments: () => segments,
      audioInfo: () => ({ present: false, files: 0, bytes: 0, kept: false, path: '' }),
      update: (_, patch) => ({ ...meeting, ...patch }) as MeetingRecord,
    },
    workItems: { list: () => items as never },
  })
})
afterEach(cleanup)

const show = async (initialSegment: string | null = null) => {
  const onShown = vi.fn()
  render(<RecordView meeting={meeting} initialSegment={initialSegment} onShown={onShown} onBack={() => {}} />)
  await screen.findByText('Shall we start?')
  return onShown
}
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const selected = () => document.querySelector('[aria-current=true][data-segment]')?.getAttribute('data-segment')

test('a moment that was asked for is shown once, and a jump clears what would hide the line', async () => {
  const onShown = await show('s2')
  await waitFor(() => expect(selected()).toBe('s2'))
  expect(onShown).toHaveBeenCalledTimes(1)
  press('Ann')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'START' } })
  expect(document.querySelector('mark')?.textContent).toBe('start')
  press('0:02 in transcript')
  expect(screen.getByRole<HTMLInputElement>('searchbox').value).toBe('')
  expect(document.querySelectorAll('[data-segment]')).toHaveLength(2)
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: '(the)' } })
  expect(document.querySelector('mark')?.textContent).toBe('(the)')
})

test('lines and what was made of them lead to each other; a filed line is not offered again', async () => {
  await show()
  expect(screen.queryByText('call the ROOFER')).toBeNull()
  expect(screen.getByText('Pay')).toBeTruthy()
  press('In Brief · Decisions')
  expect(screen.getByRole('tab', { name: 'Overview' }).getAttribute('aria-selected')).toBe('true')
  fireEvent.keyDown(document.body, { key: '3' })
  expect(screen.getByText('Talk time')).toBeTruthy()
})

test('a new Record keeps the own notes and trusts only known lines', async () => {
  core.answer({ meetings: { enhanceRecord: () => ({ ok: true, spans: [{ tier: 'heard', text: 'It rains', segmentId: 's9' }] }) } })
  await show()
  fireEvent.keyDown(document.body, { key: '1' })
  press('Build the Record again')
  await waitFor(() => expect(core.argsOf('meetings:update')).toHaveLength(1))
  expect(core.argsOf('meetings:update')[0]?.[1]).toMatchObject({
    record: { spans: [{ text: 'Ask Jo' }, { tier: 'inferred', text: 'It rains' }] },
  })
})

test('what could not be filed stays, and what was filed is not filed twice', async () => {
  const commitments = [
    { title: 'CALL the roofer' },
    { title: 'One', segmentId: 's2' },
    { title: 'Two' },
    { title: 'Three', ownerAccountId: 'jo', ownerName: 'Jo' },
  ]
  let full = true
  core.answer({
    meetings: { extractCommitments: () => ({ ok: true, commitments }) },
    workItems: {
      create: ({ title, ...more }) => {
        if (title === 'Two' && full) throw new Error('The disk is full.')
        return item(title, more as Partial<WorkItem>)
      },
      setState: () => true,
      get: (id) => item(id, { workItemState: 'dismissed' }),
    },
  })
  await show()
  press('Find commitments')
  expect(await screen.findByText(/found 3 things/)).toBeTruthy()
  // The keys are heard once the effects of that picture have run.
  await act(async () => {})
  // Enter on a button presses that button only.
  fireEvent.keyDown(screen.getByRole('button', { name: 'File 2 items' }), { key: 'Enter' })
  expect(core.argsOf('workItems:create')).toEqual([])
  fireEvent.keyDown(document.body, { key: 'Enter' })
  expect((await screen.findByRole('alert')).textContent).toBe('1 item filed. The rest was not: The disk is full.')
  full = false
  press('File 1 item')
  await waitFor(() => expect(screen.queryByTestId('commitments')).toBeNull())
  const drafts = core.argsOf('workItems:create').map(([draft]) => draft)
  expect(drafts).toMatchObject([
    { title: 'One', sourceUrl: meetingLinkFor('m', 's2'), confidence: 0.95, notes: expect.stringContaining('0:02 — Jo') },
    { title: 'Two' },
    { title: 'Two', sourceUrl: null, confidence: 0.6, sourceType: 'meeting', sourceRef: 'm' },
  ])
  expect(useUndoStore.getState().past.map(({ label }) => label)).toEqual(['Filed 1 from the meeting', 'Filed 1 from the meeting'])
  await act(() => useUndoStore.getState().undo())
  expect(core.argsOf('workItems:setState')[0]?.slice(0, 2)).toEqual(['Two', 'dismissed'])
})

test('a second transcription keeps speakers and links, and a failed one stores nothing', async () => {
  vi.stubGlobal(
    'OfflineAudioContext',
    class {
      decodeAudioData = async () => ({ length: 1, numberOfChannels: 1, getChannelData: () => new Float32Array(1) })
    },
  )
  const take = { speaker: 'Jo', offsetMs: 1500, mimeType: 'audio/webm', bytes: new Uint8Array(1) }
  const heard = {
    ok: true as const,
    transcript: 'x',
    durationSec: 2,
    language: null,
    segments: [{ startMs: 400, endMs: 1500, text: ' I call. ', confidence: null }],
  }
  core.answer({
    meetings: {
      loadAudioTakes: (_, at) => (at ? [] : [take]),
      saveSegments: (_, drafts) => drafts.map((draft, at) => ({ ...draft, id: `new${at}`, meetingId: 'm' })),
    },
    voiceNote: { transcribe: () => heard, process: () => ({ ok: false, error: '', reason: 'no_key' }) },
    workItems: { updateFields: (id, patch) => item(id, patch as Partial<WorkItem>) },
  })
  const answer = await transcribeTakes(meeting, () => {})
  expect(answer).toMatchObject({
    ok: true,
    transcript: '[0:01] Jo: I call.',
    segments: [{ speakerAccountId: 'jo', startMs: 1900, endMs: 3000 }],
    record: { spans: [{ tier: 'yours' }, { tier: 'heard', segmentId: 'new0', startMs: 1900 }] },
  })
  expect(core.argsOf('ai:transcribeAudio')[0]?.[0]).toMatchObject({ forceProvider: 'local' })
  expect(core.argsOf('workItems:updateFields')[0]?.[1]).toEqual({ sourceUrl: meetingLinkFor('m', 'new0') })
  core.answer({ voiceNote: { transcribe: () => ({ ok: false, error: 'No model.', reason: 'model_load' }) } })
  expect(await transcribeTakes(meeting, () => {})).toMatchObject({ ok: false, error: 'No model.' })
  expect(core.argsOf('meetings:saveSegments')).toHaveLength(1)
  vi.unstubAllGlobals()
})

test('a place in time is that of the line before it', () => {
  expect([0, 1500, 2000, 9000].map((ms) => segmentAt(segments, ms)?.id)).toEqual(['s1', 's1', 's2', 's2'])
  expect([...matchSegments(segments, [line('n', 2500, 'Jo', '')]).entries()]).toMatchObject([['s2', { id: 'n' }]])
})

test('a link into a meeting lets nobody see or hear this person before they have agreed', async () => {
  const join = vi.fn(async () => true)
  useMeetingRoomStore.setState({ join })
  answerCalls({ meet: { getPending: () => 'meet-stranger' } })
  await receiveMeetings()
  await waitFor(() => expect(usePromptStore.getState().req?.title).toBe('Join this meeting?'))
  expect(join).not.toHaveBeenCalled()
  usePromptStore.getState().settle('')
  await waitFor(() => expect(join).toHaveBeenCalledWith('meet-stranger', 'Meeting'))
})

test('whoever joins by a link alone is in the meeting that was booked for that room', async () => {
  const join = vi.fn(async () => true)
  useMeetingRoomStore.setState({ join })
  const booked = (title: string, hours: number, roomId = 'meet-bus') =>
    ({
      id: title,
      title,
      startMs: Date.now() + hours * 3_600_000,
      seriesId: 's',
      meeting: { roomId, invitees: [], agenda: 'Seats' },
    }) as never
  answerCalls({ timeBlocks: { list: () => [booked('Bus, yesterday', -20), booked('Other', 0, 'meet-other'), booked('Bus', 1)] } })
  await joinMeetingRoom('meet-bus')
  expect(join).toHaveBeenCalledWith('meet-bus', 'Bus')
  expect(getMeetingOrigin()).toMatchObject({ kind: 'calendar', title: 'Bus', blockId: 'Bus', seriesId: 's', agenda: 'Seats' })
})
