// What the user wants to hear, kept in the window's own storage.

export const SOUND_PACKS = [
  { value: 'soft', label: 'Soft tap', blurb: 'Low gentle thump', family: 'tactile' },
  { value: 'mechanical', label: 'Mechanical', blurb: 'Crisp keyboard click', family: 'tactile' },
  { value: 'typewriter', label: 'Typewriter', blurb: 'Hollow ring with body', family: 'tactile' },
  { value: 'bubble', label: 'Bubble', blurb: 'Playful pop', family: 'tactile' },
  { value: 'marimba', label: 'Marimba', blurb: 'Warm wooden tone', family: 'tactile' },
  { value: 'whisper', label: 'Whisper', blurb: 'Breathy hush — barely there', family: 'ambient' },
  { value: 'vapor', label: 'Vapor', blurb: 'Air drift with a soft pad bloom', family: 'ambient' },
  { value: 'stardust', label: 'Stardust', blurb: 'Sparkling twinkle, dopamine ping', family: 'ambient' },
  { value: 'crystal', label: 'Crystal', blurb: 'Bell-like shimmer', family: 'ambient' },
  { value: 'halo', label: 'Halo', blurb: 'Pillowy pad swell', family: 'ambient' },
] as const
export type SoundPack = (typeof SOUND_PACKS)[number]['value']

export interface SoundPrefs {
  enabled: boolean
  /** 0 to 1. */
  volume: number
  typingClick: boolean
  typingClickStyle: SoundPack
  /** No interface sound while the user is inside a widget. */
  quietWhileWidgetActive: boolean
}

const KEY = 'zv.sound.prefs'
const defaults: SoundPrefs = {
  enabled: true,
  volume: 0.7,
  typingClick: false,
  typingClickStyle: 'soft',
  quietWhileWidgetActive: false,
}

export function readSoundPrefs(text: string | null): SoundPrefs {
  let stored: Record<string, unknown> = {}
  try {
    const value: unknown = JSON.parse(text || 'null')
    if (value && typeof value === 'object') stored = value as Record<string, unknown>
  } catch {
    // Nothing stored, or nothing readable.
  }
  const flag = (name: 'enabled' | 'typingClick' | 'quietWhileWidgetActive') =>
    typeof stored[name] === 'boolean' ? stored[name] : defaults[name]
  const { volume } = stored
  return {
    enabled: flag('enabled'),
    volume: typeof volume === 'number' && Number.isFinite(volume) ? Math.min(1, Math.max(0, volume)) : defaults.volume,
    typingClick: flag('typingClick'),
    typingClickStyle: SOUND_PACKS.find((pack) => pack.value === stored.typingClickStyle)?.value ?? defaults.typingClickStyle,
    quietWhileWidgetActive: flag('quietWhileWidgetActive'),
  }
}

function load(): SoundPrefs {
  try {
    return readSoundPrefs(localStorage.getItem(KEY))
  } catch {
    return defaults
  }
}

let prefs = load()
const listeners = new Set<(prefs: SoundPrefs) => void>()
let activeWidget: string | null = null

export const getSoundPrefs = (): SoundPrefs => prefs

export function updateSoundPrefs(part: Partial<SoundPrefs>): void {
  prefs = { ...prefs, ...part }
  try {
    localStorage.setItem(KEY, JSON.stringify(prefs))
  } catch {
    // They hold until the window closes.
  }
  for (const listener of [...listeners]) listener(prefs)
}

export function subscribeSoundPrefs(listener: (prefs: SoundPrefs) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export function setActiveSoundWidget(widgetId: string | null): void {
  activeWidget = widgetId
}

export const isSoundOn = (): boolean => prefs.enabled && !(prefs.quietWhileWidgetActive && activeWidget !== null)
