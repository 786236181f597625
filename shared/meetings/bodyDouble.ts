// How two strangers keep each other company, by the mode that both have chosen.
export const BODY_DOUBLE_RULES = {
  silent: { audio: false, startMuted: true, introMs: null, chat: false },
  greetings: { audio: true, startMuted: false, introMs: 120_000, chat: true },
  light: { audio: true, startMuted: true, introMs: null, chat: true },
  open: { audio: true, startMuted: false, introMs: null, chat: true },
} as const satisfies Record<string, { audio: boolean; startMuted: boolean; introMs: number | null; chat: boolean }>
export type PairingMode = keyof typeof BODY_DOUBLE_RULES

interface LineOptions {
  muted: boolean
  /** null without an introduction that goes on. */
  introLeftMs: number | null
}
export function bodyDoubleLine(mode: PairingMode, { muted, introLeftMs }: LineOptions): string {
  switch (mode) {
    case 'silent':
      return 'Silent · no microphone, just company'
    case 'greetings': {
      if (introLeftMs === null || introLeftMs <= 0)
        return muted ? 'Intros done · mic muted, unmute to say goodbye' : 'Intros done · mic is on'
      const seconds = Math.ceil(introLeftMs / 1000)
      return `Intros · your mic mutes in ${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
    }
    case 'light':
      return muted ? 'A little chat · mic muted, unmute for a quick word' : 'A little chat · mic is on'
    case 'open':
      return 'Happy to talk · mic and chat are open'
  }
}
