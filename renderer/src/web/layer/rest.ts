// What becomes of a site that nobody sees: after a minute it sleeps and keeps everything; after ten it ends, unless something was typed
// there. What sounds or is worked on goes on.
import type { GuestPane } from '../../lib/guests/panes.ts'

export interface Place {
  address: string
  x: number
  y: number
  /** What stands in its fields, in their order. */
  fields?: readonly (string | boolean)[]
}

const SLEEPS_MS = 60_000
const ENDS_MS = 10 * 60_000
/** A site that hangs does not keep its widget empty. */
const LONGEST_READ_MS = 1000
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

const FIELDS = `[...document.querySelectorAll('input, textarea, select, [contenteditable=""], [contenteditable=true]')]
  .filter((field) => !/^(hidden|submit|button|reset|image|file)$/.test(field.type))
  .map((field) => [field, field.isContentEditable ? 'innerHTML' : /^(checkbox|radio)$/.test(field.type) ? 'checked' : 'value'])`

/** For a site that has to begin anew elsewhere, with all that can be taken along. */
export async function readWhole(pane: GuestPane): Promise<Place> {
  const address = pane.address()
  const look = async () => {
    await pane.sleep(false)
    return pane.run<Omit<Place, 'address'>>(`({ x: scrollX, y: scrollY, fields: ${FIELDS}.map(([field, name]) => field[name]) })`)
  }
  const late = new Promise<undefined>((done) => setTimeout(done, LONGEST_READ_MS))
  const seen = await Promise.race([look().catch(() => undefined), late])
  return { x: 0, y: 0, ...seen, address }
}

// A page may make its fields only after it has loaded, and one that led elsewhere gets nothing. The setter is that of the element's
// class: some sites replace the element's own to tell what is typed from what they write.
const FILL = `((address, known, tries) => {
  const fill = () => {
    if (location.href !== address) return
    const fields = ${FIELDS}
    if (fields.length !== known.length) return --tries && setTimeout(fill, 250)
    fields.forEach(([field, name], at) => {
      if (field[name] === known[at]) return
      const owner = name === 'innerHTML' ? Element.prototype : Object.getPrototypeOf(field)
      Object.getOwnPropertyDescriptor(owner, name).set.call(field, known[at])
      for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
    })
  }
  fill()
})`

/** Fills in and scrolls to what the site was, once it stands again. */
export function returnTo(pane: GuestPane, { address, x, y, fields }: Place): void {
  const remove = pane.on('loaded', () => {
    remove()
    if (fields?.length) void pane.run(`${FILL}(${JSON.stringify(address)}, ${JSON.stringify(fields)}, 20)`)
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
