// A click on a widget whose body is not alive yet would hit a picture of it. The body gets it as soon as it is there, and after it
// what was typed meanwhile.

import { type EarlyKeys, giveKeys, isLetter, keepKeys } from '../../lib/earlyKeys.ts'
import { focusWithoutScroll } from '../../lib/primaryInput.ts'
import { focusAt } from '../../lib/services/textField.ts'
import { fieldAround } from '../../lib/widgetFrame/bodyHelpers.ts'
import { DRAG_THRESHOLD } from '../constants.ts'
import { fieldIn } from './earlyTyping.ts'

const LONGEST = 2000
/** Words are waited for longer than a click, which would surprise by then. */
const LONGEST_WITH_KEYS = 10_000
const AT_REST = '[data-at-rest]'
/** A body may be there before what it shows. */
const WAKING = `${AT_REST}, [data-waking]`
/** The user has not seen these, so they cannot have been meant: but for the place of a text. */
const CONTROLS = 'button, a[href], input, select, summary, label, [role="button"]'
/** Who clicks one of these and writes means its text, also when the click hits no field. */
export const TEXTS: ReadonlySet<string | undefined> = new Set(['sticky', 'note', 'page', 'markdown', 'card', 'task-list'])

interface EarlyClick {
  frame: HTMLElement
  at: PointerEvent
  count: number
  early: EarlyKeys
}
const waiting = new Map<Element, EarlyClick>()

const isWaking = (target: Element) =>
  !!target.closest(WAKING) || (target.matches('[data-widget-body]') && target.querySelector('[data-waking]') !== null)

export function keepEarlyClick(press: PointerEvent) {
  const target = press.target as Element
  const frame = target.closest<HTMLElement>('[data-widget-id]')
  if (press.button !== 0 || !frame || !isWaking(target)) return
  const followed = new AbortController()
  const { signal } = followed
  const onUp = (event: PointerEvent) => {
    followed.abort()
    if (Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > DRAG_THRESHOLD) return
    // The second press of a double click takes the place of the first.
    const first = waiting.get(frame)
    const own = { frame, at: event, count: first ? 2 : 1, early: Object.assign(keepKeys(true, first?.early.keys), { isOlder: true }) }
    waiting.set(frame, own)
    void handOver(own)
  }
  addEventListener('pointerup', onUp, { capture: true, signal })
  addEventListener('pointercancel', () => followed.abort(), { signal })
}

const nextFrame = () => new Promise(requestAnimationFrame)

async function handOver(own: EarlyClick) {
  const { frame, early } = own
  const { keys } = early
  const start = performance.now()
  const isLate = () => performance.now() - start > (keys.length ? LONGEST_WITH_KEYS : LONGEST)
  do await nextFrame()
  while (waiting.get(frame) === own && frame.querySelector(WAKING) && !isLate())
  if (waiting.get(frame) !== own) return
  waiting.delete(frame)
  await giveKeys(early, async () => {
    if (!frame.querySelector(AT_REST)) click(own)
    if (!keys.length) return
    await nextFrame()
    if (hasKeyboard(frame)) return
    openText(frame)
    await nextFrame()
    // One letter is a command, as it would be at any other time. Several were words, and words must not add widgets.
    if (!hasKeyboard(frame) && keys.filter(isLetter).length > 1) keys.length = 0
  })
}

const hasKeyboard = (frame: Element) => frame !== document.activeElement && frame.contains(document.activeElement)

function click({ frame, at, count }: EarlyClick) {
  const { clientX, clientY } = at
  const target = document.elementFromPoint(clientX, clientY)
  if (!target || !frame.contains(target)) return
  const field = fieldAround(target)
  if (field) return putCaret(field, clientX, clientY)
  if (target.closest(CONTROLS) && !target.closest('[data-opens-text]')) return
  const where = { clientX, clientY, bubbles: true, cancelable: true }
  const grid = target.closest<HTMLElement>('[role="grid"]')
  // A grid chooses its cells by the press.
  if (grid) {
    grid.focus({ preventScroll: true })
    for (let press = 0; press < count; press++) {
      for (const type of ['pointerdown', 'pointerup']) target.dispatchEvent(new PointerEvent(type, where))
    }
  }
  // Without a count it would pass for a click by a key.
  target.dispatchEvent(new MouseEvent('click', { ...where, detail: 1 }))
  if (count > 1) target.dispatchEvent(new MouseEvent('dblclick', where))
}

function putCaret(field: HTMLElement, x: number, y: number) {
  if (field.contains(document.activeElement)) return
  if (field instanceof HTMLTextAreaElement) return focusAt(field, { x, y })
  focusWithoutScroll(field)
  const place = field.isContentEditable && document.caretRangeFromPoint(x, y)
  if (place && field.contains(place.startContainer)) getSelection()?.collapse(place.startContainer, place.startOffset)
}

function openText(frame: HTMLElement) {
  if (!TEXTS.has(frame.dataset.widgetKind)) return
  const reading = frame.querySelector<HTMLElement>('[data-widget-body] [data-opens-text]')
  const field = reading ? null : fieldIn(frame.dataset.widgetId ?? '')
  if (reading) reading.click()
  else if (field) focusWithoutScroll(field)
}
