// One spoken input, from the microphone to the words in a field or in the assistant.
import { showNotice } from '../../lib/notice/notices.ts'
import { endStream, openMicrophone, transcribeRecording } from '../../meetings/index.ts'
import { fetchVoicePrefs } from '../store/speech.ts'
import { insertDictation, isDictationTarget, isWritingElsewhere } from './dictation.ts'
import { watchSilence } from './silence.ts'
import { awaitSpokenAnswer, listenInstead } from './speakBack.ts'
import { showPhase } from './voiceStore.ts'

const SLICE_MS = 250
const LONGEST_STOP_MS = 600
/** "Hey Ombrix, …", "Ombrix: …" */
const ADDRESS = /^\s*(?:(?:hey|hi|hello|ok|okay)[\s,]+)?ombri(?:x|ks|cks)\b[\s,.:;!?-]*/i

const BLOCKED =
  'Microphone access is blocked. Allow it in System Settings → Privacy & Security → Microphone, then try again. (A development build is listed there under the name of its browser.)'
function microphoneProblem(fault: unknown): string {
  const { name, message } = fault instanceof Error ? fault : { name: '', message: '' }
  if (name === 'NotAllowedError' || name === 'SecurityError' || message === 'the system does not allow it') return BLOCKED
  if (name === 'NotFoundError') return 'No microphone found. Connect one and try again.'
  return message || 'Microphone unavailable.'
}

const openAssistant = () => dispatchEvent(new Event('zv:open-assistant'))
function handToAssistant(text: string, isWriting: boolean): void {
  dispatchEvent(new CustomEvent('zv:composer-stage', { detail: text }))
  if (isWriting) {
    const said = 'You were writing elsewhere, so what you said is in your message to the assistant.'
    showNotice({ text: said, icon: 'mic', action: { label: 'Show', run: openAssistant } })
    return
  }
  openAssistant()
  awaitSpokenAnswer()
}

class VoiceCapture {
  readonly #target = isDictationTarget(document.activeElement) ? document.activeElement : null
  readonly #pieces: Blob[] = []
  #isWanted = true
  #stream: MediaStream | null = null
  #recorder: MediaRecorder | null = null
  #endWatch: (() => void) | null = null
  /** Ends by itself when nobody speaks any more; letting go of the keys does not end it. */
  endsBySilence = false

  async start(): Promise<void> {
    listenInstead()
    showPhase('idle')
    try {
      const stream = await openMicrophone()
      this.#stream = stream
      if (!this.#isWanted) return this.#end()
      const recorder = new MediaRecorder(stream)
      recorder.ondataavailable = ({ data }) => data.size > 0 && this.#pieces.push(data)
      recorder.start(SLICE_MS)
      this.#recorder = recorder
      showPhase('listening')
      const { commandMode, autoStopSilenceMs } = await fetchVoicePrefs()
      if (commandMode !== 'click-toggle' || !this.#isWanted) return
      this.endsBySilence = true
      this.#endWatch = watchSilence(stream, autoStopSilenceMs, () => void this.finish())
    } catch (fault) {
      this.#end(microphoneProblem(fault))
    }
  }

  #end(error: string | null = null): void {
    this.#endWatch?.()
    if (this.#stream) endStream(this.#stream)
    this.#stream = null
    this.#recorder = null
    if (current === this) current = null
    showPhase('idle', error)
  }

  async #stopRecorder(recorder: MediaRecorder): Promise<void> {
    if (recorder.state === 'inactive') return
    await new Promise<void>((done) => {
      recorder.onstop = () => done()
      setTimeout(done, LONGEST_STOP_MS)
      try {
        recorder.stop()
      } catch {
        done()
      }
    })
  }

  /** Nothing of it is kept or sent. */
  drop(): void {
    this.#isWanted = false
    // Without a recorder the microphone is still being opened, and ends by itself.
    if (!this.#recorder) return
    if (this.#recorder.state !== 'inactive') this.#recorder.stop()
    this.#end()
  }

  async finish(): Promise<void> {
    const recorder = this.#recorder
    const wasWanted = this.#isWanted
    this.#isWanted = false
    this.endsBySilence = false
    this.#endWatch?.()
    if (!recorder || !wasWanted) return
    await this.#stopRecorder(recorder)
    if (this.#stream) endStream(this.#stream)
    if (!this.#pieces.length) return this.#end('No audio captured. Hold the mascot a moment longer while you speak.')
    showPhase('transcribing')
    try {
      const bytes = new Uint8Array(await new Blob(this.#pieces, { type: 'audio/webm' }).arrayBuffer())
      const heard = await transcribeRecording(bytes, 'audio/webm')
      if (!heard.ok) return this.#end(heard.error)
      const text = heard.transcript.trim()
      if (!text) return this.#end('Nothing heard — try again a little closer to the mic.')
      this.#deliver(text)
      this.#end()
      dispatchEvent(new Event('zv:ombrix-moment'))
    } catch (fault) {
      this.#end((fault instanceof Error && fault.message) || 'Transcription failed.')
    }
  }

  #deliver(text: string): void {
    const isAddressed = ADDRESS.test(text)
    if (!isAddressed && this.#target && insertDictation(this.#target, text)) return
    handToAssistant(text.replace(ADDRESS, '').trim() || text, isWritingElsewhere(this.#target))
  }
}

let current: VoiceCapture | null = null
export const isCapturing = (): boolean => current !== null

export async function startVoiceCapture(): Promise<void> {
  if (current) return
  current = new VoiceCapture()
  await current.start()
}
export const finishVoiceCapture = async (): Promise<void> => current?.finish()
export const toggleVoiceCapture = (): Promise<void> => (current ? finishVoiceCapture() : startVoiceCapture())

/** The end of a hold. One that ends by silence goes on: its keys are let go of as well. */
export async function releaseVoiceCapture(): Promise<void> {
  const { commandMode } = await fetchVoicePrefs()
  if (commandMode === 'press-hold') await finishVoiceCapture()
}
/** Escape: nothing was said. */
export const dropVoiceCapture = (): void => current?.drop()
export const endsBySilence = (): boolean => current?.endsBySilence === true
