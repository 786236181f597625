// Records what is said outside the rooms of the application: at a table, or in a call of another program.
import { api } from '../lib/api/index.ts'
import { formatFullMoment } from '../lib/dates.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { isTalking, onVoices } from '../lib/peers/talking.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { watchLevel } from './audio/level.ts'
import { endStream, isWithheld, openMicrophone } from './audio/microphone.ts'
import { openSystemSound, type SystemSound } from './audio/systemSound.ts'
import { meetingAt } from './bookedMeetings.ts'
import { clearMeetingOrigin, markCalendarOrigin, markDeskOrigin } from './origin.ts'
import { LiveRecording } from './run/liveRecording.ts'
import { YOU } from './run/questions.ts'
import { useWrapupStore } from './run/wrapup.ts'

export interface CaptureDraft {
  title?: string
  blockId?: string | null
  seriesId?: string | null
  agenda?: string | null
  notes?: string
  deskNodeId?: string | null
  /** Without what the computer plays. */
  micOnly?: boolean
}
export type StartResult = { ok: true } | { ok: false; reason: 'failed' | 'mic-silent'; message: string }

interface CaptureState {
  status: 'idle' | 'opening' | 'recording' | 'saving'
  mode: 'both' | 'mic-only'
  title: string
  notes: string
  startedAt: number
  /** Milliseconds on the recording's clock. */
  moments: readonly number[]
  micPeak: number
  /** How long the microphone has given nothing but zeros. */
  micSilentMs: number
  start(draft?: CaptureDraft): Promise<StartResult>
  markMoment(): void
  stop(): Promise<void>
}

const IDLE = { status: 'idle', mode: 'mic-only', title: '', notes: '', startedAt: 0, moments: [], micPeak: 0, micSilentMs: 0 } as const
const ME = 'me'
const THEM = 'them'
const OTHERS = 'Others'
const IN_A_TALK = 'You are in a call. Transcribe it from the call itself, so that the others are asked.'
const MIC_SILENT = 'No sound comes from the microphone. Allow OmbrixDesk to use it in the privacy settings of your system.'
const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)
const failed = (message: string, reason: 'failed' | 'mic-silent' = 'failed'): StartResult => ({ ok: false, reason, message })

interface Running {
  recording: LiveRecording
  deskNodeId: string | null
  /** Closes everything that hears. */
  end(): void
}
let running: Running | null = null

/** What was said is a meeting of the calendar, when one takes place now. */
async function findPlace(given: CaptureDraft, startedAt: number): Promise<Pick<CaptureDraft, 'title' | 'blockId' | 'seriesId' | 'agenda'>> {
  if (given.blockId || given.seriesId || given.deskNodeId) return given
  const booked = await meetingAt(startedAt)
  return booked ? { title: given.title || booked.title, blockId: booked.id, seriesId: booked.seriesId } : given
}

export const useMeetingCaptureStore = createWindowStore<CaptureState>((set, get) => ({
  ...IDLE,
  async start(draft = {}) {
    if (get().status !== 'idle') return failed('A capture is already running.')
    // A recording of the room would pass over those who are asked there.
    if (isTalking()) return failed(IN_A_TALK)
    set({ ...IDLE, status: 'opening' })
    let microphone: MediaStream | null = null
    const giveUp = (result: StartResult) => {
      if (microphone) endStream(microphone)
      set(IDLE)
      return result
    }
    try {
      microphone = await openMicrophone()
    } catch (fault) {
      return giveUp(failed(`The microphone could not be used: ${messageOf(fault)}.`))
    }
    if (await isWithheld(microphone)) return giveUp(failed(MIC_SILENT, 'mic-silent'))
    const system: SystemSound | null = draft.micOnly ? null : await openSystemSound()
    // A call may have begun while the devices opened.
    if (isTalking()) {
      system?.end()
      return giveUp(failed(IN_A_TALK))
    }
    const startedAt = Date.now()
    const place = findPlace(draft, startedAt)
    const fallback = `Meeting · ${formatFullMoment(startedAt)}`
    const titled = async () => {
      const { title, blockId = null, seriesId = null } = await place
      return { title: title?.trim() || fallback, blockId, seriesId }
    }
    const recording = new LiveRecording({ about: titled, nameOf: (speaker) => (speaker === ME ? YOU : OTHERS) })
    recording.recorder.tap(ME, microphone)
    if (system) recording.recorder.tap(THEM, system.stream)
    const stopLevel = watchLevel(microphone, (micPeak, micSilentMs) => set({ micPeak, micSilentMs }))
    const heard = microphone
    // Whoever is called meanwhile is asked in the call itself, and never recorded by the way of the loudspeaker.
    const unfollow = onVoices(() => {
      recording.recorder.untap(THEM)
      system?.end()
      set({ mode: 'mic-only' })
    })
    running = {
      recording,
      deskNodeId: draft.deskNodeId ?? null,
      end() {
        unfollow()
        stopLevel()
        endStream(heard)
        system?.end()
      },
    }
    const notes = draft.notes?.trim() ?? ''
    set({ ...IDLE, status: 'recording', mode: system ? 'both' : 'mic-only', title: draft.title?.trim() || fallback, notes, startedAt })
    void titled().then(({ title }) => running?.recording === recording && set({ title }))
    void place.then(({ title, blockId, seriesId, agenda }) => {
      if (running?.recording !== recording) return
      if (blockId || seriesId) markCalendarOrigin({ title: title ?? fallback, blockId, seriesId, agenda })
      else if (draft.deskNodeId) markDeskOrigin(draft.deskNodeId, title ?? fallback)
      else clearMeetingOrigin()
    })
    return { ok: true }
  },
  markMoment() {
    const { status, startedAt, moments } = get()
    if (status === 'recording') set({ moments: [...moments, Date.now() - startedAt] })
  },
  async stop() {
    const own = running
    if (!own || get().status !== 'recording') return
    const { notes, moments } = get()
    set({ status: 'saving' })
    running = null
    own.end()
    try {
      const kept = await own.recording.finish()
      if (!kept) return showNotice({ text: 'Nothing was recorded — the recorder could not start on this machine.', icon: 'error' }, 12_000)
    } catch {
      // The wrap-up says so, and offers to try again.
    } finally {
      set(IDLE)
    }
    void useWrapupStore.getState().begin({ recording: own.recording, notes, moments, deskNodeId: own.deskNodeId })
  },
}))

/** By a button: what goes wrong is said. */
export async function startCapture(draft?: CaptureDraft): Promise<StartResult> {
  const result = await useMeetingCaptureStore.getState().start(draft)
  if (!result.ok) showNotice({ text: result.message, icon: 'error' }, 12_000)
  return result
}
export const startQuickRecording = (draft: CaptureDraft = {}): Promise<StartResult> => startCapture({ ...draft, micOnly: true })

/** Where the system lets programs use the microphone. */
export function microphoneSettingsPlace(): string {
  if (api.platform === 'darwin') return 'Open System Settings › Privacy & Security › Microphone and allow OmbrixDesk.'
  if (api.platform === 'win32') return 'Open Settings › Privacy & security › Microphone and allow desktop apps to use it.'
  return 'Open the sound settings of your system and see whether the right microphone is chosen and not muted.'
}
