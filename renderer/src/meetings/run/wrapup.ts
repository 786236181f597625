// Turns a recording into a meeting with transcript, summary, Brief, commitments and a desk. The sound is on disk first; whatever fails
// later can be asked for again from the meeting's record.
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import type { MeetingOrigin } from '../../../../shared/meetings/origin.ts'
import type { CarriedItem, TranscriptSegment } from '../../../../shared/meetings/records.ts'
import type { MeetingCommitment } from '../../../../shared/meetings/validate.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { api } from '../../lib/api/index.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useOrgStore, whenActive } from '../../lib/stores/organisations.ts'
import { announceWorkItems, useWorkItemStore } from '../../lib/stores/workItems.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { isPlausible } from '../audio/silences.ts'
import { findMeeting } from '../bookedMeetings.ts'
import { useMeetingsStore } from '../meetingsStore.ts'
import { takeMeetingOrigin } from '../origin.ts'
import { putOnDesk } from '../record/putOnDesk.ts'
import { type AccountsByName, hearTakes } from '../record/transcribeTakes.ts'
import { findMeetingFolder, saveMeetingNotesDoc, saveMeetingTranscriptDoc, saveNotesAlone } from './documents.ts'
import type { KeptRecording, LiveRecording } from './liveRecording.ts'
import { askForBrief, askForCommitments, spansOfNotes } from './questions.ts'
import { type Attendee, shareMeetingBrief } from './shareBrief.ts'

export interface WrapupInput {
  recording: Pick<LiveRecording, 'finish'>
  /** Of the meeting, for notes that are kept without a recording. */
  title?: string
  accounts?: AccountsByName
  notes?: string
  /** Milliseconds on the meeting's clock. */
  moments?: readonly number[]
  attendees?: readonly Attendee[]
  /** Its record goes onto this desk instead of one of its own. */
  deskNodeId?: string | null
  /** A shorter recording leaves nothing. */
  leastSec?: number
}

export interface WrapupResults {
  title: string
  /** The line of progress. */
  step: string
  summary: string
  transcript: string
  /** What could be made of the conversation. */
  proposals: readonly ChatProposal[]
  error: string | null
  needsApiKey: boolean
  folderId: string | null
  folderName: string
  transcriptDocId: string | null
  meetingId: string | null
  deskNodeId: string | null
  commitments: readonly MeetingCommitment[]
  carried: readonly CarriedItem[]
  lastMeeting: { title: string; createdAt: number } | null
  /** Nobody looks at it: it waits beside the work, where it takes no key from somebody who is writing. */
  isBeside: boolean
  /** Where the meeting was held: what comes of it belongs there. */
  orgId: string | null
}
interface WrapupState extends WrapupResults {
  status: 'idle' | 'processing' | 'review' | 'error'
  begin(input: WrapupInput): Promise<void>
  /** Runs again what ended in an error: all of it, or only the questions about what was said. */
  again(): Promise<void>
  /** The run goes on; its result waits beside the work. */
  dismiss(): void
  lookAtIt(): void
}

const NOTHING: WrapupResults = {
  title: '',
  step: '',
  summary: '',
  transcript: '',
  proposals: [],
  error: null,
  needsApiKey: false,
  folderId: null,
  folderName: '',
  transcriptDocId: null,
  meetingId: null,
  deskNodeId: null,
  commitments: [],
  carried: [],
  lastMeeting: null,
  isBeside: false,
  orgId: null,
}
const NO_SPEECH = 'No words were heard in this recording, so there is nothing to write down. The recording is kept with the meeting.'
const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || 'unknown error'
/** What a run can do without. */
const orNull = <T>(what: string, asked: Promise<T>): Promise<T | null> =>
  asked.catch((fault: unknown) => {
    console.warn(`[meetings] ${what} failed:`, fault)
    return null
  })

/** The documents with the user's own notes, by meeting. */
const notesDocs = new Map<string, Promise<string | null>>()
/** Only the newest run shows; an older one still stores its meeting. */
let runs = 0
let failed: (() => Promise<void>) | null = null
/** What nobody had looked at when the next meeting was over. */
const unseen: Partial<WrapupState>[] = []

export const useWrapupStore = createWindowStore<WrapupState>((set, get) => {
  async function run(input: WrapupInput, origin: MeetingOrigin | null) {
    const number = ++runs
    failed = null
    const show = (part: Partial<WrapupState>) => {
      if (number === runs) set(part)
    }
    const offerAgain = (work: () => Promise<void>) => {
      if (number === runs) failed = work
    }
    const fail = (part: Partial<WrapupState>) => {
      offerAgain(() => run(input, origin))
      show({ status: 'error', ...part })
    }
    try {
      const kept = await input.recording.finish(input.leastSec ?? 0)
      // Too short to be a meeting; what the user wrote in it is no less worth.
      if (!kept) return await saveNotesAlone(input)
      const { title, meetingId } = kept
      const before = get()
      if (number === runs && before.isBeside && before.status === 'review' && !before.error) unseen.push({ ...before })
      // The others may have ended the call while one writes.
      const isBeside = isEditableTarget(document.activeElement)
      const orgId = useOrgStore.getState().activeOrgId
      show({ ...NOTHING, status: 'processing', title, meetingId, isBeside, orgId, step: 'Transcribing the conversation…' })
      await new Run(kept, { ...input, origin, show, fail, offerAgain }).go()
    } catch (fault) {
      console.error('[meetings] the wrap-up failed:', fault)
      fail({ ...NOTHING, isBeside: get().isBeside, error: `The meeting wrap-up could not finish: ${messageOf(fault)}.` })
    }
  }
  return {
    status: 'idle',
    ...NOTHING,
    begin: (input) => run(input, takeMeetingOrigin()),
    async again() {
      const work = failed
      failed = null
      await work?.()
    },
    dismiss() {
      if (get().status === 'processing') set({ status: 'idle', isBeside: true })
      else set(unseen.pop() ?? { status: 'idle', ...NOTHING })
    },
    lookAtIt: () => set({ isBeside: false }),
  }
})
Object.assign(globalThis, { __zvWrapup: useWrapupStore })

interface RunOptions extends WrapupInput {
  origin: MeetingOrigin | null
  show(part: Partial<WrapupState>): void
  fail(part: Partial<WrapupState>): void
  offerAgain(work: () => Promise<void>): void
}
type Said = Pick<WrapupResults, 'summary' | 'proposals' | 'commitments' | 'error' | 'needsApiKey'>

class Run {
  readonly #kept: KeptRecording
  readonly #options: RunOptions
  readonly #notes: string
  readonly #startedAt: number
  readonly #orgId = useOrgStore.getState().activeOrgId

  constructor(kept: KeptRecording, options: RunOptions) {
    this.#kept = kept
    this.#options = options
    this.#notes = options.notes?.trim() ?? ''
    this.#startedAt = Date.now() - kept.durationSec * 1000
  }

  get #seriesId(): string | null {
    const { origin } = this.#options
    return (origin?.kind === 'calendar' && origin.seriesId) || null
  }

  /** What a meeting leaves belongs where it was held. Whoever has opened another organisation meanwhile comes back first. */
  async #atHome(): Promise<void> {
    const { activeOrgId, orgs } = useOrgStore.getState()
    if (activeOrgId === this.#orgId) return
    const name = orgs.find(({ id }) => id === this.#orgId)?.name ?? 'the organisation of this meeting'
    this.#options.show({ step: `Goes on when you are back in ${name}. The recording is kept with the meeting.` })
    await whenActive(this.#orgId)
  }

  async go(): Promise<void> {
    const { meetingId, title } = this.#kept
    const { show, fail, moments = [], accounts } = this.#options
    const { update } = useMeetingsStore.getState()
    const folder = await findMeetingFolder(title, this.#startedAt, this.#seriesId)
    const folderId = folder?.folderId ?? null
    const notes = { title, notes: this.#notes, moments, time: this.#startedAt, folderId }
    // Trying again may come here a second time.
    if (!(await notesDocs.get(meetingId))) notesDocs.set(meetingId, saveMeetingNotesDoc(notes))
    const yours = spansOfNotes(this.#notes)
    if (yours.length) await update(meetingId, { record: { spans: yours, generatedAt: Date.now() } })

    const heard = await hearTakes({ id: meetingId, record: null }, (step) => show({ step }), accounts)
    await this.#atHome()
    if (!heard.ok) {
      const whose = heard.speaker ? ` for ${heard.speaker}` : ''
      const why = 'Meeting audio never leaves this machine, so there is no cloud fallback — fix the local engine and re-run.'
      return fail({ error: `On-device transcription failed${whose}: ${heard.error} ${why} The recording is kept with the meeting.` })
    }
    const { segments, transcript } = heard
    if (!isPlausible(segments.map(({ text }) => text).join(' '), heard.durationSec)) return fail({ error: NO_SPEECH })
    await update(meetingId, { transcript })
    const transcriptDocId = await saveMeetingTranscriptDoc(title, transcript, folderId)
    show({ transcript, folderId, folderName: folder?.folderName ?? '', transcriptDocId })

    const said = await this.#summarise(transcript, segments)
    const prep = this.#seriesId ? await orNull('the last meeting', this.#prepare(this.#seriesId)) : null
    await orNull('removing the recording', this.#forgetSound())
    await this.#atHome()
    const deskNodeId = await orNull('the desk of a meeting', this.#place(transcriptDocId))
    show({ status: 'review', step: '', ...said, carried: prep?.carried ?? [], lastMeeting: prep?.lastMeeting ?? null, deskNodeId })
  }

  /** Can be asked again when it fails: the words are there. */
  async #summarise(transcript: string, segments: readonly TranscriptSegment[]): Promise<Said> {
    const { meetingId, title } = this.#kept
    const { show, offerAgain } = this.#options
    const { update } = useMeetingsStore.getState()
    show({ step: 'Summarising and finding deliverables…' })
    const end = await api.voiceNote
      .processMeetingEnd({ transcript, meetingTitle: title })
      .catch((fault: unknown) => ({ ok: false as const, error: messageOf(fault), needsApiKey: undefined }))
    await this.#atHome()
    const summary = end.ok ? end.summary : ''
    const proposals = end.ok ? end.proposals : []
    const tasks = proposals.flatMap((one) => (one.kind === 'create-task' || one.kind === 'create-work-item' ? [one.title] : []))
    await update(meetingId, { summary, actionItems: tasks })
    // Without a key the two other questions would be refused as well.
    const commitments = end.ok ? await this.#askModel(segments) : []
    await this.#atHome()
    if (commitments.length) await update(meetingId, { actionItems: commitments.map((one) => one.title) })

    if (summary) await this.#tellSummary(summary)
    if (!end.ok)
      offerAgain(async () => {
        show({ status: 'processing', error: null, needsApiKey: false })
        show({ status: 'review', step: '', ...(await this.#summarise(transcript, segments)) })
      })
    const isReplaced = ({ kind }: ChatProposal) => commitments.length > 0 && (kind === 'create-task' || kind === 'create-work-item')
    return {
      summary,
      proposals: proposals.filter((one) => !isReplaced(one)),
      commitments,
      needsApiKey: !end.ok && end.needsApiKey === true,
      error: end.ok ? null : this.#withoutSummary(end),
    }
  }

  #withoutSummary({ error, needsApiKey }: { error: string; needsApiKey?: boolean }): string {
    return needsApiKey
      ? 'Add an Anthropic API key in Settings → AI to get a summary and deliverables.'
      : `Could not summarise the conversation: ${error}`
  }

  async #askModel(segments: readonly TranscriptSegment[]): Promise<MeetingCommitment[]> {
    const { show } = this.#options
    const { meetingId, title } = this.#kept
    const about = { title, notes: this.#notes, segments }
    show({ step: 'Building the record…' })
    const brief = await orNull('the Brief', askForBrief({ ...about, yours: spansOfNotes(this.#notes) }))
    if (brief?.ok) await useMeetingsStore.getState().update(meetingId, { record: brief.record })
    show({ step: 'Finding commitments…' })
    const found = await orNull('looking for commitments', askForCommitments(about))
    return found?.ok ? found.commitments : []
  }

  #prepare(seriesId: string) {
    return api.meetings.prep({ seriesId, excludeMeetingId: this.#kept.meetingId })
  }

  async #tellSummary(summary: string): Promise<void> {
    const { meetingId, title } = this.#kept
    const { attendees = [] } = this.#options
    const seriesId = this.#seriesId
    const prefs = seriesId ? await orNull('the choices of the series', api.meetings.getSeriesPrefs(seriesId)) : null
    if (prefs?.briefs ?? true) {
      const draft = {
        title: `Meeting brief — ${title || 'Meeting'}`,
        notes: summary,
        intentClass: 'to_know',
        dueAt: null,
        confidence: 1,
        approvalState: 'approved' as const,
        wiOrigin: 'ai' as const,
        sourceType: 'meeting',
        sourceRef: meetingId,
      }
      if (await orNull('the brief in Focus', useWorkItemStore.getState().create(draft))) announceWorkItems()
    }
    if (!seriesId || !prefs?.shareBriefs || !attendees.length) return
    const selfAccountId = useAccountStore.getState().account?.id ?? null
    void shareMeetingBrief({ title, summary, seriesId, meetingId, attendees, selfAccountId })
  }

  /** Who keeps no recordings keeps this one only until it has been written down. */
  async #forgetSound(): Promise<void> {
    if ((await api.meetings.getAudioRetention()) === '0') await api.meetings.saveAudioTakes(this.#kept.meetingId, [])
  }

  /** Where it was begun, or what it was booked for. */
  async #deskOfOrigin(): Promise<string | null> {
    const { origin } = this.#options
    if (origin?.kind === 'desk') return origin.nodeId
    const booked = origin?.kind === 'calendar' && origin.blockId ? await findMeeting(origin.blockId, this.#startedAt) : null
    const isDesk = ({ id, kind, archived }: Node) => id === booked?.taskId && kind === 'task' && !archived
    return useNodeStore.getState().nodes.find(isDesk)?.id ?? null
  }

  async #place(transcriptDocId: string | null): Promise<string | null> {
    const { deskNodeId = await this.#deskOfOrigin() } = this.#options
    const meeting = await api.meetings.get(this.#kept.meetingId)
    return meeting && putOnDesk(meeting, { deskNodeId, transcriptDocId })
  }
}
