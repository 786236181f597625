import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MeetingRecord } from '../../../../shared/meetings/records.ts'
import { collides } from '../../../../shared/placement/overlaps.ts'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useMeetingsStore } from '../meetingsStore.ts'
import { markCalendarOrigin } from '../origin.ts'
import { notesText } from './documents.ts'
import { useWrapupStore } from './wrapup.ts'

const WORDS = 'I will send the report on Friday'
const meetings = new Map<string, MeetingRecord>()
let hear: () => Promise<unknown>
let core: FakeCore
const state = () => useWrapupStore.getState()
/** A recording that is on disk already. */
const recordingOf = (title: string) => {
  const empty = { transcript: '', summary: '', actionItems: [], record: null, deskNodeId: null, seriesId: null, blockId: null }
  meetings.set(title, { id: title, title, durationSec: 5, createdAt: 1, updatedAt: 1, ...empty })
  return { finish: async () => ({ meetingId: title, title, durationSec: 5 }) }
}

beforeEach(() => {
  hear = async () => ({ ok: true, transcript: WORDS, durationSec: 5, language: null, segments: null })
  const samples = new Float32Array(80_000)
  vi.stubGlobal(
    'OfflineAudioContext',
    class {
      decodeAudioData = async () => ({ length: samples.length, numberOfChannels: 1, getChannelData: () => samples })
    },
  )
  const folder = { id: 'f', kind: 'folder', name: 'Meetings' }
  core = answerCalls({
    meetings: {
      get: (id) => meetings.get(id) ?? null,
      update: (id, patch) => {
        const next = { ...meetings.get(id), ...patch } as MeetingRecord
        meetings.set(id, next)
        return next
      },
      segments: () => [],
      saveSegments: (meetingId, drafts) => drafts.map((draft, at) => ({ ...draft, meetingId, id: `s${at}` })),
      audioInfo: () => ({ present: true, files: 1, bytes: 4, kept: false, path: '' }),
      loadAudioTakes: (_, at) => (at ? [] : [{ speaker: 'You', offsetMs: 0, mimeType: 'audio/webm', bytes: new Uint8Array(4) }]),
      getAudioRetention: () => '0',
      saveAudioTakes: () => ({ ok: true, path: '' }),
      enhanceRecord: () => ({ ok: true, spans: [{ tier: 'heard', text: 'A report', segmentId: 's0', section: 'Decisions' }] }),
      extractCommitments: () => ({ ok: true, commitments: [{ title: 'Send the report', segmentId: 's0' }] }),
    },
    voiceNote: {
      transcribe: () => hear() as never,
      processMeetingEnd: () => ({
        ok: true,
        summary: 'A report is due.',
        proposals: [
          { id: 'md-0', kind: 'create-work-item', title: 'Report' },
          { id: 'md-1', kind: 'create-document', docType: 'doc', title: 'Report' },
        ],
      }),
    },
    fileManager: { list: () => [folder] as never, createFolder: () => folder as never, fileDocument: () => null },
    documents: { create: () => ({ id: 'd' }) as never, list: () => [] },
    workItems: { create: (draft) => ({ ...draft, id: 'w', kind: 'work_item' }) as never, list: () => [] },
  })
  useMeetingsStore.setState({ meetings: [] })
})
afterEach(() => {
  state().dismiss()
  vi.unstubAllGlobals()
})

test('a recording becomes a meeting with summary, Brief and commitments, which take the place of tasks; its sound goes when none is kept', async () => {
  await state().begin({ recording: recordingOf('Roof'), notes: 'Ask Jo' })
  expect(state()).toMatchObject({ status: 'review', title: 'Roof', summary: 'A report is due.', error: null })
  expect(state().commitments.map(({ title, anchored }) => [title, anchored])).toEqual([['Send the report', true]])
  expect(state().proposals.map(({ kind }) => kind)).toEqual(['create-document'])
  const stored = meetings.get('Roof')
  expect(stored).toMatchObject({ transcript: `[0:00] You: ${WORDS}`, actionItems: ['Send the report'] })
  expect(stored?.record?.spans.map(({ tier, text }) => [tier, text])).toEqual([
    ['yours', 'Ask Jo'],
    ['heard', 'A report'],
  ])
  expect(core.argsOf('meetings:saveAudioTakes')).toEqual([['Roof', []]])
})

test('nothing of a meeting lands in an organisation that was opened while it was written down', async () => {
  const works = hear
  hear = () => {
    useOrgStore.setState({ activeOrgId: 'other' })
    return works()
  }
  const done = state().begin({ recording: recordingOf('Roof') })
  await vi.waitFor(() => expect(state().step).toContain('when you are back in Personal'))
  expect(core.argsOf('documents:create')).toEqual([])
  useOrgStore.setState({ activeOrgId: PERSONAL_ORG_ID })
  await done
  expect([state().status, core.argsOf('documents:create').length]).toEqual(['review', 1])
})

test('without a speech model the recording stays, and the same one can be tried again', async () => {
  const works = hear
  hear = async () => ({ ok: false, reason: 'model_load', error: 'There is no model.' })
  await state().begin({ recording: recordingOf('Loft'), notes: 'Ask Jo' })
  expect(state()).toMatchObject({ status: 'error', meetingId: 'Loft' })
  expect(state().error).toContain('There is no model.')
  expect(core.argsOf('meetings:saveAudioTakes')).toEqual([])
  hear = works
  await state().again()
  expect(state()).toMatchObject({ status: 'review', title: 'Loft' })
  expect(core.argsOf('documents:create')).toMatchObject([[{ title: 'Loft — your notes' }], [{ title: 'Loft — transcript' }]])
})

test('a summary that failed is asked for again, and the meeting stays one', async () => {
  const processMeetingEnd = () => ({ ok: true as const, summary: 'Late, but here.', proposals: [] })
  core.answer({ voiceNote: { processMeetingEnd: () => ({ ok: false, error: 'The line is cut.' }) as never } })
  await state().begin({ recording: recordingOf('Roof') })
  expect(state()).toMatchObject({ status: 'review', summary: '', error: expect.stringContaining('The line is cut.') })
  const heard = core.argsOf('ai:transcribeAudio').length
  core.answer({ voiceNote: { processMeetingEnd: processMeetingEnd as never } })
  await state().again()
  expect(state()).toMatchObject({ status: 'review', meetingId: 'Roof', summary: 'Late, but here.', error: null })
  expect(core.argsOf('ai:transcribeAudio')).toHaveLength(heard)
})

test('without a key for AI only the summary is missing', async () => {
  core.answer({ voiceNote: { processMeetingEnd: () => ({ ok: false, reason: 'no_key', error: 'No key.', needsApiKey: true }) } })
  await state().begin({ recording: recordingOf('Roof') })
  expect(state()).toMatchObject({ status: 'review', needsApiKey: true, summary: '' })
  expect(meetings.get('Roof')?.transcript).toContain(WORDS)
})

test('what comes out of a meeting waits beside the work of whoever went on, also when the next one is over before it is looked at', async () => {
  const works = hear
  hear = async () => {
    state().dismiss()
    return works()
  }
  await state().begin({ recording: recordingOf('First') })
  const whole = { status: 'review', commitments: [expect.objectContaining({ title: 'Send the report' })], folderId: 'f' }
  expect(state()).toMatchObject({ ...whole, isBeside: true, title: 'First', meetingId: 'First' })
  hear = works
  await state().begin({ recording: recordingOf('Second') })
  expect(state()).toMatchObject({ ...whole, isBeside: false, title: 'Second', meetingId: 'Second' })
  state().dismiss()
  expect(state()).toMatchObject({ ...whole, isBeside: true, title: 'First', meetingId: 'First' })
  state().dismiss()
  expect(state()).toMatchObject({ status: 'idle', title: '', commitments: [] })
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  await state().begin({ recording: recordingOf('Third') })
  expect(state()).toMatchObject({ ...whole, isBeside: true, title: 'Third' })
  field.remove()
})

test('a later meeting is not shown the results of an earlier one, which is stored all the same', async () => {
  let go = () => {}
  const works = hear
  hear = async () => {
    await new Promise<void>((done) => (go = done))
    return works()
  }
  const first = state().begin({ recording: recordingOf('First') })
  await vi.waitFor(() => expect(core.argsOf('ai:transcribeAudio')).toHaveLength(1))
  hear = works
  await state().begin({ recording: recordingOf('Second') })
  go()
  await first
  expect(state()).toMatchObject({ status: 'review', title: 'Second', meetingId: 'Second' })
  expect(meetings.get('First')?.summary).toBe('A report is due.')
})

test('the record of a meeting that was booked for a desk goes onto that desk, beside what lies there', async () => {
  const there = { id: 'letter', kind: 'sticky', x: 40, y: 40, width: 900, height: 400 }
  core.answer({
    timeBlocks: { list: () => [{ id: 'talk', taskId: 'wedding', startMs: Date.now(), meeting: { roomId: 'r', invitees: [] } }] as never },
    widgets: { listByTask: () => [there] as never, create: (draft) => ({ ...draft, id: draft.kind }) as never },
  })
  useNodeStore.setState({ nodes: [{ id: 'wedding', kind: 'task', title: 'Wedding', archived: false } as Node] })
  markCalendarOrigin({ title: 'Tasting', blockId: 'talk' })
  await state().begin({ recording: recordingOf('Tasting') })
  expect([state().deskNodeId, meetings.get('Tasting')?.deskNodeId]).toEqual(['wedding', 'wedding'])
  const placed = core.argsOf('widgets:create').map(([draft]) => draft as typeof there)
  expect(placed.map(({ kind }) => kind)).toEqual(['meeting-record', 'doc'])
  for (const one of placed) expect(collides(one, there, 0)).toBe(false)
})

test('marked moments stand below the notes', () => {
  expect(notesText(' Ask Jo ', [65_900])).toBe('Ask Jo\n\n---\n\nMarked moments\n- ⚑ 1:05')
  expect(notesText(' ', [])).toBe('')
})
