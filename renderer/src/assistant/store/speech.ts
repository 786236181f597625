// Answers read aloud: what is said of them, and whether the user wants to hear them.
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'

export function toSpeechText(text: string, limit = 420): string {
  const spoken = text
    .replace(/```[\s\S]*?(?:```|$)/g, ' (code omitted) ')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/\[\d+\](?!\()/g, '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/https?:\/\/\S+/g, ' a link ')
    .replace(/^\s{0,3}#{1,6}\s+/gm, '')
    .replace(/^\s*(?:[-*+]|\d+[.)])\s+/gm, '')
    .replace(/(\*\*|__)(.*?)\1/g, '$2')
    .replace(/(?<![\w*])([*_])([^*_\n]+)\1(?![\w*])/g, '$2')
    .replace(/\s+/g, ' ')
    .trim()
  if (spoken.length <= limit) return spoken
  const cut = spoken.slice(0, limit)
  const end = Math.max(cut.lastIndexOf('. '), cut.lastIndexOf('! '), cut.lastIndexOf('? '))
  return end > limit / 2 ? cut.slice(0, end + 1) : `${cut.trimEnd()}…`
}

export interface VoicePrefs {
  commandMode: 'press-hold' | 'click-toggle'
  autoStopSilenceMs: number
  /** Answers are read aloud. */
  voiceback: boolean
}
const DEFAULTS: VoicePrefs = { commandMode: 'press-hold', autoStopSilenceMs: 2500, voiceback: false }
let cached: VoicePrefs | null = null

function readVoicePrefs(given: Partial<Record<keyof VoicePrefs, unknown>>): VoicePrefs {
  const silence = given.autoStopSilenceMs
  return {
    commandMode: given.commandMode === 'click-toggle' ? 'click-toggle' : 'press-hold',
    autoStopSilenceMs: typeof silence === 'number' && silence >= 1000 && silence <= 30_000 ? silence : DEFAULTS.autoStopSilenceMs,
    voiceback: typeof given.voiceback === 'boolean' ? given.voiceback : DEFAULTS.voiceback,
  }
}

/** As far as they are known: a key that is pressed waits for nobody. */
export const voicePrefsNow = (): VoicePrefs => cached ?? DEFAULTS

export async function fetchVoicePrefs(): Promise<VoicePrefs> {
  if (cached) return { ...cached }
  try {
    cached = readVoicePrefs((await api.voiceCommand.getPrefs()) ?? {})
    return { ...cached }
  } catch {
    return { ...DEFAULTS }
  }
}

/** Gives what holds from now on. */
export async function changeVoicePrefs(patch: Partial<VoicePrefs>): Promise<VoicePrefs> {
  const before = await fetchVoicePrefs()
  try {
    await api.voiceCommand.setPrefs(patch)
    cached = { ...before, ...patch }
    return { ...cached }
  } catch {
    showNotice({ text: 'This could not be saved. Please try again.', icon: 'error' }, 8000)
    return before
  }
}

type Speak = (answer: string, on: boolean) => unknown
let speak: Speak | null = null
/** Whoever can speak takes the answers. */
export function provideSpeech(next: Speak | null) {
  speak = next
}
export async function speakAnswer(answer: string): Promise<void> {
  if (speak) speak(toSpeechText(answer), (await fetchVoicePrefs()).voiceback)
}
