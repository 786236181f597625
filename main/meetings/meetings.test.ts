import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { mkdir, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { AudioTake, MeetingBrief, SegmentDraft } from '../../shared/meetings/records.ts'
import { closeDb } from '../db/database.ts'
import { createNode } from '../db/nodes.ts'
import { setActiveOrgId } from '../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../db/testing.ts'
import { getWidget } from '../db/widgetRecords.ts'
import { createWidget } from '../db/widgets.ts'
import { meetingRecallSources } from '../knowledge/sources/meetings.ts'
import { setPlatform } from '../platform/contract.ts'
import { createStandInPlatform } from '../platform/standIn.ts'
import { createWorkItem, setWorkItemState } from '../workItems/store.ts'
import {
  addAudioParts,
  audioInfo,
  finishAudio,
  getAudioRetention,
  keepInterruptedAudio,
  loadAudioTakes,
  saveAudioTakes,
  setAudioRetention,
  setKeepAudio,
  sweepMeetingAudio,
} from './audio.ts'
import { exportMeeting, toMarkdown } from './export.ts'
import { buildMeetingPrep, getSeriesPrefs, setSeriesPrefs } from './prep.ts'
import { listTranscriptSegments, saveTranscriptSegments, searchMeetingSegments } from './segments.ts'
import { createMeeting, deleteMeeting, getMeeting, listMeetings, updateMeeting } from './store.ts'

let workspace: TestDatabase
let platform: ReturnType<typeof createStandInPlatform>
beforeEach(() => {
  workspace = openTestDatabase()
  platform = createStandInPlatform()
  setPlatform(platform)
})
afterEach(() => {
  setPlatform(null)
  workspace.end()
})

const DAY = 86_400_000
const line = (text: string, startMs = 0, speakerName = 'Ann'): SegmentDraft => ({
  speakerAccountId: null,
  speakerName,
  startMs,
  endMs: startMs + 900,
  text,
  confidence: null,
})
const take = (speaker: string, mimeType = 'audio/webm'): AudioTake => ({ speaker, offsetMs: 0, mimeType, bytes: new Uint8Array([1, 2]) })
const record: MeetingBrief = {
  generatedAt: 5,
  spans: [
    { tier: 'yours', text: 'Ask about the roof', segmentId: null, startMs: null, section: null },
    { tier: 'heard', text: 'The roof is paid for', segmentId: 's1', startMs: 61_999, section: 'Decisions' },
    { tier: 'inferred', text: 'Everybody was tired', segmentId: null, startMs: null, section: null },
  ],
}

test('a change writes what it names: null keeps texts and clears the rest', () => {
  const { id } = createMeeting({ title: 'Roof', durationSec: 61.4, actionItems: ['Call Jo'] })
  updateMeeting(id, { record })
  expect(updateMeeting(id, { title: null, actionItems: null })).toMatchObject({
    title: 'Roof',
    durationSec: 61,
    actionItems: ['Call Jo'],
    record,
  })
  expect(updateMeeting(id, { durationSec: null, record: null })).toMatchObject({ title: 'Roof', durationSec: null, record: null })
  expect(updateMeeting('nobody', {})).toBeNull()
  setActiveOrgId('team')
  expect([listMeetings(), getMeeting(id)?.title]).toEqual([[], 'Roof'])
})

test('a record on a desk is renamed with its meeting, unless it has a name of its own', () => {
  const { id } = createMeeting({ title: 'Roof' })
  const taskId = createNode({ kind: 'task', title: 'House' }).id
  const place = (title: string) => createWidget({ taskId, kind: 'meeting-record', title, content: id, x: 0, y: 0 }).id
  const [same, own] = [place('Roof'), place('What we agreed')]
  updateMeeting(id, { title: 'Roof and walls' })
  expect([same, own].map((widget) => getWidget(widget)?.title)).toEqual(['Roof and walls', 'What we agreed'])
})

test('recordings are kept by speaker, and only a real id reaches the disk', async () => {
  const { id } = createMeeting({})
  const speakers = [take('.'), take(''), take('Room Host (guest)', 'audio/ogg; codecs=opus')]
  const { path } = await saveAudioTakes(id, speakers)
  expect(readdirSync(path).sort()).toEqual(['00-_.webm', '01-speaker-1.webm', '02-Room_Host_guest_.ogg', 'take.json'])
  expect(await loadAudioTakes(id)).toEqual(speakers)
  expect(await audioInfo(id)).toMatchObject({ present: true, files: 3, bytes: 6, kept: false })
  const list = JSON.parse(readFileSync(join(path, 'take.json'), 'utf8'))
  list.takes[0].file = '../secret'
  writeFileSync(join(path, 'take.json'), JSON.stringify(list))
  expect((await loadAudioTakes(id)).map(({ speaker }) => speaker)).toEqual(['', 'Room Host (guest)'])
  for (const bad of ['..', '', '../..']) {
    expect([await deleteMeeting(bad), await audioInfo(bad), await setKeepAudio(bad, true)]).toMatchObject([
      false,
      { present: false },
      false,
    ])
    await expect(saveAudioTakes(bad, [])).rejects.toThrow()
  }
  expect(await loadAudioTakes(id)).toHaveLength(2)
  saveTranscriptSegments(id, [line('Gone soon')])
  expect(await deleteMeeting(id)).toBe(true)
  expect([existsSync(path), listTranscriptSegments(id)]).toEqual([false, []])
})

test('a recording grows part by part; after a crash it is kept like any other, and stays until it is written down', async () => {
  const [running, broken] = [createMeeting({}).id, createMeeting({}).id]
  const part = (number: number, text: string, at: number) => ({
    ...take('Ann'),
    bytes: new TextEncoder().encode(text),
    number,
    lengthMs: 1000,
    at,
  })
  const textsOf = async (id: string) => (await loadAudioTakes(id)).map(({ bytes }) => new TextDecoder().decode(bytes))
  for (const id of [running, broken]) await addAudioParts(id, [part(0, 'one ', 0), part(1, 'other', 0)])
  // Its first answer got lost.
  for (let times = 0; times < 2; times++) await addAudioParts(running, [part(0, 'two', 4)])
  expect(await textsOf(running)).toEqual(['one two', 'other'])
  await finishAudio(running)
  expect(await textsOf(running)).toEqual(['one two', 'other'])
  expect((await loadAudioTakes(running, 1)).length).toBe(1)

  setAudioRetention('0')
  await keepInterruptedAudio()
  const filesOf = async (id: string) => readdirSync((await audioInfo(id)).path).sort()
  // This very core records it.
  expect(await filesOf(broken)).toContain('growing-000.webm')
  closeDb()
  await keepInterruptedAudio()
  expect(await filesOf(broken)).toEqual(['00-Ann.webm', '01-Ann.webm', 'take.json'])
  updateMeeting(running, { transcript: 'one two' })
  expect(await sweepMeetingAudio(Date.now() + DAY)).toBe(1)
  expect(await textsOf(broken)).toEqual(['one ', 'other'])
})

test('the sweep removes what is older than the user wants to keep', async () => {
  const [old, recent, flagged, bare] = [0, 1, 2, 3].map(() => createMeeting({}).id) as [string, string, string, string]
  const now = Date.now()
  const savedAt = async (id: string, time: number) => {
    const { path } = await saveAudioTakes(id, [take('Ann')])
    await writeFile(join(path, 'take.json'), JSON.stringify({ savedAt: time, takes: [] }))
  }
  expect(getAudioRetention()).toBe('30')
  setAudioRetention('7')
  await savedAt(old, now - 7 * DAY - 1)
  await savedAt(recent, now - 7 * DAY)
  await savedAt(flagged, 0)
  await setKeepAudio(flagged, true)
  const folder = join(workspace.folder, 'meeting-audio', bare)
  await mkdir(folder)
  await utimes(folder, 1, 1)
  expect(await sweepMeetingAudio(now)).toBe(2)
  expect(readdirSync(join(workspace.folder, 'meeting-audio')).sort()).toEqual([recent, flagged].sort())
  setAudioRetention('keep')
  expect(await sweepMeetingAudio(now + 900 * DAY)).toBe(0)
  expect(() => setAudioRetention('1')).toThrow()
  // What could not be saved would not hold after the next start.
  await mkdir(join(workspace.folder, 'meeting-audio-retention.json.writing'))
  expect(() => setAudioRetention('7')).toThrow()
  expect(getAudioRetention()).toBe('keep')
})

test('a search gives a few lines of each meeting, the best first', () => {
  const [long, short] = [createMeeting({ title: 'Long' }).id, createMeeting({ title: 'Short' }).id]
  saveTranscriptSegments(
    long,
    Array.from({ length: 10 }, (_, at) => line('the kiln', at * 1000)),
  )
  const longer = 'well, what about that old kiln in the yard'
  saveTranscriptSegments(short, [line(longer, 61_500)])
  expect(searchMeetingSegments('kiln').map(({ meetingTitle }) => meetingTitle)).toEqual(['Long', 'Long', 'Long', 'Long', 'Short'])
  expect(searchMeetingSegments('a ? !')).toEqual([])
  const [first, second] = meetingRecallSources('kiln')
  expect([first?.text.split('\n').length, first?.score, second]).toEqual([
    3,
    1,
    { docId: short, title: 'Short', docType: 'meeting', snippet: `[1:02] Ann: ${longer}`, text: `[1:02] Ann: ${longer}`, score: 0.99 },
  ])
  saveTranscriptSegments(long, [])
  expect(searchMeetingSegments('kiln')).toMatchObject([{ meetingId: short, speakerName: 'Ann' }])
  setActiveOrgId('team')
  expect(searchMeetingSegments('kiln')).toEqual([])
})

test('the preparation names what the last meeting left open, and what is open with whom', () => {
  const last = createMeeting({ title: 'Monday', seriesId: 's' })
  const item = (title: string, dueAt: string | null, mentions?: string) =>
    createWorkItem({ title, dueAt, mentions, sourceType: 'meeting', sourceRef: last.id })
  item('Later', null)
  item('Soon', '2027-01-02')
  setWorkItemState(item('Done', null).id, 'completed')
  for (const n of [1, 2, 3, 4, 5, 6]) createWorkItem({ title: `Jo ${n}`, mentions: '[{"title":"Jo Berg"}]' })
  const prep = buildMeetingPrep({ seriesId: 's', agenda: ' Roof ', invitees: ['jo.berg@example.org', 'al@example.org', ' '] })
  expect(prep).toMatchObject({ agenda: 'Roof', lastMeeting: { id: last.id }, carried: [{ title: 'Soon' }, { title: 'Later' }] })
  expect(prep.attendees.map(({ invitee, items }) => [invitee, items.length])).toEqual([['jo.berg@example.org', 5]])
  expect(buildMeetingPrep({ seriesId: 's', excludeMeetingId: last.id })).toEqual({
    agenda: null,
    lastMeeting: null,
    carried: [],
    attendees: [],
  })
  const older = createMeeting({ title: 'The Monday before, written down later', seriesId: 's', createdAt: last.createdAt - 7 * 86_400_000 })
  expect(buildMeetingPrep({ seriesId: 's', excludeMeetingId: older.id }).lastMeeting).toBeNull()
  expect(buildMeetingPrep({ seriesId: 's', excludeMeetingId: last.id }).lastMeeting?.id).toBe(older.id)
})

test('choices of one series leave the others alone, and a broken file is set aside', () => {
  setSeriesPrefs('a', { briefs: false })
  expect(setSeriesPrefs('b', { followBriefs: false })).toEqual({ briefs: true, shareBriefs: false, followBriefs: false })
  expect([getSeriesPrefs('a').briefs, getSeriesPrefs('constructor').briefs]).toEqual([false, true])
  const path = join(workspace.folder, 'meeting-series-prefs.json')
  writeFileSync(path, '{"a": {"briefs": fal')
  setSeriesPrefs('b', { shareBriefs: true })
  expect(readdirSync(workspace.folder).some((name) => name.startsWith('meeting-series-prefs.json.damaged'))).toBe(true)
  expect(getSeriesPrefs('b').shareBriefs).toBe(true)
})

test('a meeting is exported with all that is known of it', async () => {
  const { id } = createMeeting({ title: 'Ÿ', durationSec: 90, actionItems: ['Call Jo'] })
  updateMeeting(id, { record })
  saveTranscriptSegments(id, [line('The roof is paid for.', 61_999), line('Good.', 63_000, '')])
  const text = (await toMarkdown(id))?.replace(/^_.* · /m, '_').replaceAll('\n\n', '\n')
  expect(text).toBe(`# Ÿ
_2 min_
## Your notes
Ask about the roof
## Commitments
- [ ] Call Jo
## Brief
### Decisions
> [1:01] The roof is paid for
### Notes
Everybody was tired _(inferred)_
## Transcript
**[1:01] Ann:** The roof is paid for.
**[1:03] Speaker:** Good.
`)
  const path = join(workspace.folder, 'out.json')
  platform.answers.saveAs.push(path, null)
  expect(await exportMeeting(id, 'json')).toEqual({ ok: true, path })
  expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({
    meeting: { id },
    segments: [{ text: 'The roof is paid for.' }, {}],
    audio: { present: false },
  })
  expect(await exportMeeting(id, 'markdown')).toEqual({ ok: false, error: 'cancelled' })
  expect(platform.asked.at(-1)?.[1]).toMatchObject({ title: 'Export meeting', startAt: expect.stringMatching(/meeting\.md$/) })
})
