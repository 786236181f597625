// What becomes of a site that nobody sees: after a minute it sleeps and keeps everything; after ten it ends, unless something was typed
// there. What sounds or is worked on goes on.
import type { GuestPane } from '../../lib/guests/panes.ts'

export interface Place {
  address: string
  x: number
  y: number
}

const SLEEPS_MS = 60_000
const ENDS_MS = 10 * 60_000
const LOOK = `(() => {
  const typed = [...document.querySelectorAll('input, textarea')].some((field) => !/^(hidden|submit|button|reset|image)$/.test(field.type) && (field.value !== field.defaultValue || field.checked !== field.defaultChecked))
  const written = [...document.querySelectorAll('[contenteditable=""], [contenteditable=true]')].some((field) => field.innerText.trim() !== '')
  return { typed: typed || written, x: scrollX, y: scrollY }
})()`

/** It sounds, or shows a call in which nobody speaks. */
export const isPlaying = async (pane: GuestPane): Promise<boolean> =>
  (await pane.sounds()) ||
  (await pane.run<boolean>("[...document.querySelectorAll('video, audio')].some((media) => media.srcObject?.active)")) === true

/** null when ending the site would lose what somebody has typed there, or when it does not say. */
export async function readPlace(pane: GuestPane): Promise<Place | null> {
  // It answers only when awake.
  await pane.sleep(false).catch(() => {})
  const seen = await pane.run<{ typed: boolean; x: number; y: number }>(LOOK).catch(() => undefined)
  return seen && !seen.typed ? { address: pane.address(), x: seen.x, y: seen.y } : null
}

/** Scrolls to where the site was, once it stands again. */
export function returnTo(pane: GuestPane, { x, y }: Place): void {
  const remove = pane.on('loaded', () => {
    remove()
    if (x || y) void pane.run(`scrollTo(${Number(x)}, ${Number(y)})`)
  })
}

interface Rest {
  isBusy(pane: GuestPane): Promise<boolean>
  end(place: Place): void
}

/** Returns the way to call it off. Whoever does so wakes the page. */
export function restAfter(opening: Promise<GuestPane | null>, { isBusy, end }: Rest): () => void {
  let isOver = false
  let isAsleep = false
  let timer: ReturnType<typeof setTimeout>
  const parkedAt = Date.now()

  async function look() {
    const pane = await opening
    if (!pane || isOver) return
    const isLate = Date.now() - parkedAt >= ENDS_MS
    const goesOn = await isBusy(pane).catch(() => true)
    if (isOver) return
    if (!goesOn && isLate) {
      const place = await readPlace(pane)
      if (isOver) return
      if (place) return end(place)
    }
    if (!goesOn) {
      isAsleep = true
      await pane.sleep(true).catch(() => {})
      // It may have been wanted in that very moment.
      if (isOver) await pane.sleep(false).catch(() => {})
    }
    if (!isOver && !(isLate && isAsleep)) timer = setTimeout(() => void look(), isAsleep ? ENDS_MS - SLEEPS_MS : SLEEPS_MS)
  }
  timer = setTimeout(() => void look(), SLEEPS_MS)
  return () => {
    isOver = true
    clearTimeout(timer)
  }
}
