// How the user wants to work beside another member: kept on this computer and told to the whole window.
import { useEffect, useState } from 'react'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../storeKit/stored.ts'

export const BODY_DOUBLE_MODES = [
  {
    id: 'silent',
    label: 'Silent',
    tagline: 'Cameras only. No microphone and no chat, just someone else working too.',
    icon: 'volume_off',
  },
  {
    id: 'greetings',
    label: 'Intros only',
    tagline: 'Say hello and what you are working on. Mics mute after two minutes, then quiet.',
    icon: 'waving_hand',
  },
  {
    id: 'light',
    label: 'A little chat is fine',
    tagline: 'Mics start muted. Text chat, or unmute for a quick word now and then.',
    icon: 'forum',
  },
  { id: 'open', label: 'Happy to talk', tagline: 'Mics on and chat open. Co-working out loud.', icon: 'chat' },
] as const
export type BodyDoubleMode = (typeof BODY_DOUBLE_MODES)[number]['id']

/** Whether a session can be started in this window; who starts them says so. */
export const useBodyDoublePairing = createWindowStore<{ isOffered: boolean }>(() => ({ isOffered: false }))

const KEY = 'zv.bodyDouble.defaultMode'
const CHANGED = 'zv:body-double-mode-changed'
const modeOf = (value: unknown): BodyDoubleMode | undefined => BODY_DOUBLE_MODES.find(({ id }) => id === value)?.id

export const readBodyDoubleMode = (): BodyDoubleMode => modeOf(readStored(KEY)) ?? 'silent'
export function writeBodyDoubleMode(mode: BodyDoubleMode): void {
  writeStored(KEY, mode)
  dispatchEvent(new CustomEvent(CHANGED, { detail: { mode } }))
}

export function useBodyDoubleMode(): [BodyDoubleMode, (mode: BodyDoubleMode) => void] {
  const [mode, setMode] = useState(readBodyDoubleMode)
  useEffect(() => {
    const follow = (event: Event) => {
      const told = event instanceof CustomEvent ? modeOf(event.detail?.mode) : undefined
      if (told) setMode(told)
    }
    addEventListener(CHANGED, follow)
    return () => removeEventListener(CHANGED, follow)
  }, [])
  return [mode, writeBodyDoubleMode]
}
