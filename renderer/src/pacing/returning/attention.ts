// Notices when the user comes back after a long time away from the open desk, and when they have worked for long without a pause.
import { openDeskId } from '../../lib/services/openDesk.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const MINUTE = 60_000
/** Shorter absences need no help: what was on the desk is still in mind. */
const DRIFT = 10 * MINUTE
/** Whoever has been at the desk again for so long has found the way alone. */
const WELCOME = 2 * MINUTE
const PAUSE = 5 * MINUTE
const LONG_RUN = 50 * MINUTE
const SNOOZE = 25 * MINUTE
const STRETCH = 3 * MINUTE
const EVERY = 15_000

interface Drift {
  /** null while there is nothing to welcome back. */
  driftedForMs: number | null
  dismiss(): void
}
export const useDriftStore = createWindowStore<Drift>((set) => ({
  driftedForMs: null,
  dismiss: () => set({ driftedForMs: null }),
}))

interface Streak {
  bannerVisible: boolean
  /** Of work without a pause. */
  currentRunMs: number
  stretchEndsAt: number | null
  snooze(): void
  stretch(): void
  /** After a break, a new run begins. */
  reset(): void
}
let runStart = 0
let lastInput = 0
let snoozedUntil = 0

export const useStreakStore = createWindowStore<Streak>((set) => ({
  bannerVisible: false,
  currentRunMs: 0,
  stretchEndsAt: null,
  snooze() {
    snoozedUntil = Date.now() + SNOOZE
    set({ bannerVisible: false })
  },
  stretch: () => set({ bannerVisible: false, stretchEndsAt: Date.now() + STRETCH }),
  reset() {
    runStart = Date.now()
    snoozedUntil = 0
    set({ bannerVisible: false, currentRunMs: 0, stretchEndsAt: null })
  },
}))

function countRun() {
  const now = Date.now()
  const currentRunMs = lastInput && now - lastInput <= PAUSE ? now - runStart : 0
  const bannerVisible = currentRunMs >= LONG_RUN && now >= snoozedUntil && useStreakStore.getState().stretchEndsAt === null
  useStreakStore.setState({ currentRunMs, bannerVisible })
}

function noteInput() {
  const now = Date.now()
  if (now - lastInput > PAUSE) runStart = now
  lastInput = now
}

/** A web page on the desk takes the keys from the window, and still the user is here. */
const isHere = () => !document.hidden && (document.hasFocus() || document.activeElement?.localName === 'iframe')

export function followAttention(): () => void {
  let left: { at: number; deskId: string } | null = null
  let backAt = 0
  const look = () => {
    const deskId = openDeskId()
    const now = Date.now()
    const { driftedForMs, dismiss } = useDriftStore.getState()
    if (!isHere()) {
      if (!left && deskId) left = { at: now, deskId }
      return
    }
    if (left && left.deskId === deskId && now - left.at >= DRIFT) {
      backAt = now
      useDriftStore.setState({ driftedForMs: now - left.at })
    } else if (driftedForMs !== null && now - backAt >= WELCOME) dismiss()
    left = null
  }
  const tick = () => {
    look()
    countRun()
  }
  const inputs = ['keydown', 'pointerdown', 'wheel'] as const
  const changes = ['focus', 'blur'] as const
  for (const type of inputs) addEventListener(type, noteInput, { capture: true, passive: true })
  for (const type of changes) addEventListener(type, look)
  document.addEventListener('visibilitychange', look)
  const timer = setInterval(tick, EVERY)
  return () => {
    clearInterval(timer)
    for (const type of inputs) removeEventListener(type, noteInput, { capture: true })
    for (const type of changes) removeEventListener(type, look)
    document.removeEventListener('visibilitychange', look)
  }
}
Object.assign(globalThis, { __zvDrift: useDriftStore, __zvStreak: useStreakStore })
