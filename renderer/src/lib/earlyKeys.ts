// Keys pressed before the field that they are meant for is there. They are kept, and given to it in their order as if typed only then.
import { focusWithoutScroll } from './primaryInput.ts'
import { isEditableTarget } from './widgetFrame/bodyHelpers.ts'

export interface EarlyKeys {
  readonly keys: KeyboardEvent[]
  /** Until the user goes elsewhere. What was typed by then still arrives. */
  isOpen: boolean
  /** Whatever has the keyboard: the user was elsewhere when the widget was asked for. */
  isAnywhere?: boolean
  /** What they are for is still to be asked for: even a field that has the keyboard gets none of them. */
  isAhead?: boolean
  /** The field that one was in when it was asked for, as the menus of an editor leave it: nothing more is meant for that. */
  from?: Element | null
  /** What comes has no text of its own: the keys may be commands as well, and only a letter begins words. */
  isUnsure?: boolean
  /** What they are for was there before, and may itself have been copied: a paste that comes first is not meant for its text. */
  isOlder?: boolean
  /** Something else has been asked for meanwhile, and is only made once this has its words. */
  next?: PromiseWithResolvers<void>
}

/** How the keys of a caret move it. */
const MOVES: Partial<Record<string, readonly [direction: string, by: string]>> = {
  ArrowLeft: ['backward', 'character'],
  ArrowRight: ['forward', 'character'],
  ArrowUp: ['backward', 'line'],
  ArrowDown: ['forward', 'line'],
  Home: ['backward', 'lineboundary'],
  End: ['forward', 'lineboundary'],
}
const WRITING: ReadonlySet<string> = new Set([...Object.keys(MOVES), 'Enter', 'Tab', 'Backspace', 'Delete'])

/** What was pasted, by the key that stands for it among the others. */
const pasted = new WeakMap<KeyboardEvent, DataTransfer>()
export const isPaste = (event: KeyboardEvent) => pasted.has(event)

/** When those were pressed that are only given to their field now. */
const pressedAt = new WeakMap<Event, number>()
export const isOlderThan = (given: Event, other: Event): boolean => (pressedAt.get(given) ?? Number.POSITIVE_INFINITY) < other.timeStamp

export const isLetter = ({ key }: KeyboardEvent) => [...key].length === 1
const isForCapital = ({ key }: KeyboardEvent) => key === 'Shift' || key === 'CapsLock'
const isWordLetter = (event: KeyboardEvent) => isWriting(event) && isLetter(event) && event.key !== ' '
/** A letter that another one follows. One that stands alone, or is only repeated, is a command. */
export const isWord = ([first, ...rest]: readonly KeyboardEvent[]): boolean =>
  !!first && isWordLetter(first) && rest.some((event) => isLetter(event) && event.key !== first.key)
/** Commands with a modifier go their own way. */
const isWriting = (event: KeyboardEvent) =>
  !event.ctrlKey && !event.metaKey && !event.altKey && !event.isComposing && (isLetter(event) || WRITING.has(event.key))

let early: EarlyKeys | null = null
const leave = () => {
  if (early) early.isOpen = false
}

/** Keeps the keys from here on, until they are given on or the user presses somewhere else. */
export function keepKeys(isOpen = true, keys: KeyboardEvent[] = []): EarlyKeys {
  leave()
  early = { keys, isOpen }
  addEventListener('pointerdown', leave, { capture: true, once: true })
  addEventListener('keydown', followFirst, true)
  addEventListener('paste', followPaste, true)
  return early
}

export function forgetKeys(own: EarlyKeys) {
  own.isOpen = false
  own.next?.resolve()
  if (early !== own) return
  early = null
  removeEventListener('keydown', followFirst, true)
  removeEventListener('paste', followPaste, true)
}

/** Not in a field, or in the one that was left. */
const isOnTheWay = (own: EarlyKeys, target: EventTarget | null) => own.isAhead || !isEditableTarget(target) || target === own.from

/** A field may take the keyboard as soon as it is there. It must not get the later keys before the first. */
function followFirst(event: KeyboardEvent) {
  const isAwaited = early?.keys.length || (early?.isAnywhere && isOnTheWay(early, event.target))
  if (isGiving || !isAwaited || !keepEarlyKey(event)) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** The browser says where the caret was last, not what has the keyboard. */
function followPaste(event: ClipboardEvent) {
  if (isGiving || !early?.isOpen) return
  const isFirst = !early.isOlder && !early.isUnsure && isOnTheWay(early, document.activeElement)
  if (early.keys.length || isFirst) keepPaste(event, early.keys)
}

function keepPaste(event: ClipboardEvent, keys: KeyboardEvent[]) {
  if (!event.clipboardData) return
  event.preventDefault()
  event.stopImmediatePropagation()
  const key = new KeyboardEvent('keydown', { key: 'Paste' })
  // What an event brings along is empty once it is over.
  const data = new DataTransfer()
  for (const type of event.clipboardData.types) if (type !== 'Files') data.setData(type, event.clipboardData.getData(type))
  for (const file of event.clipboardData.files) data.items.add(file)
  pasted.set(key, data)
  keys.push(key)
}

/** Words have been begun for a field that is still to come: the next keys belong to them. */
export const isAwaitingField = (): boolean => isGiving || (!!early?.isOpen && early.keys.length > 0)
/** The same also once the user has pressed somewhere else. */
export const isFieldBegun = (): boolean => isGiving || !!early?.keys.length
/** What is open by now gets no key that the user presses, not even the first: something else was asked for. */
export const isLeaving = (): boolean =>
  isGiving ? !isReplaying : !!early?.isOpen && (early.keys.length > 0 || (!!early.isAnywhere && !early.isUnsure))

/** True when the key was taken for the field to come. */
export function keepEarlyKey(event: KeyboardEvent): boolean {
  if (!early?.isOpen) return false
  // Still the press that asked for it.
  if (event.repeat && !early.keys.length) return true
  if (early.isUnsure && !early.keys.length && !isWordLetter(event)) {
    // Whatever else is pressed first is something else that is done.
    if (!isForCapital(event)) leave()
    return false
  }
  if (isWriting(event)) return early.keys.push(event) > 0
  if (event.key === 'Escape') leave()
  return false
}

/** `lead` brings the keyboard to where the keys belong. Whatever is typed until all of them are there waits its turn. */
export async function giveKeys(own: EarlyKeys, lead: () => unknown) {
  // One of the keys that are just given may have asked for this, and the next ones come here first.
  while (isGiving) await nextPicture()
  const later: KeyboardEvent[] = []
  const hold = (event: KeyboardEvent) => {
    if (isReplaying || !isWriting(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    const next = own.next && early?.isOpen ? early.keys : later
    next.push(event)
  }
  const holdPaste = (event: ClipboardEvent) => isReplaying || keepPaste(event, later)
  const before = document.activeElement
  const hasLeft = !own.isOpen
  addEventListener('keydown', hold, true)
  addEventListener('paste', holdPaste, true)
  isGiving = true
  try {
    await lead()
    // The first key may be a command that adds a widget, for which the others are then kept.
    own.isOpen = false
    await replay(own.keys)
    const written = document.activeElement
    if (hasLeft && written !== before && written instanceof HTMLElement) {
      if (before instanceof HTMLElement && before !== document.body) focusWithoutScroll(before)
      else written.blur()
    }
    await replay(later)
  } finally {
    removeEventListener('keydown', hold, true)
    removeEventListener('paste', holdPaste, true)
    isGiving = false
    forgetKeys(own)
  }
}

let isGiving = false
let isReplaying = false

async function replay(keys: KeyboardEvent[]) {
  for (let event = keys.shift(); event; event = keys.shift()) {
    const field = document.activeElement ?? document.body
    const clipboardData = pasted.get(event)
    const given = clipboardData
      ? new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true, composed: true })
      : new KeyboardEvent('keydown', event)
    pressedAt.set(given, event.timeStamp)
    isReplaying = true
    const isFree = field.dispatchEvent(given)
    isReplaying = false
    // The browser puts a letter into the field that has just been opened by it, as the next idea of a mind map is.
    const into = isLetter(event) ? document.activeElement : field
    if (isFree && isEditableTarget(into)) {
      if (clipboardData) document.execCommand('insertText', false, clipboardData.getData('text'))
      else write(event)
    }
    // Without it the desk would wait for the end of a key that was let go long ago.
    document.activeElement?.dispatchEvent(new KeyboardEvent('keyup', event))
    // A grid opens the field of its cell at the first letter; others go on to their next field at "Enter".
    if (!isEditableTarget(field) || !isLetter(event)) await new Promise(requestAnimationFrame)
  }
}

/** What the browser does by itself at a key, but not at one that comes from a script. */
function write({ key, shiftKey }: KeyboardEvent) {
  const move = MOVES[key]
  const { activeElement } = document
  if (key === 'Enter' && activeElement instanceof HTMLInputElement) activeElement.form?.requestSubmit()
  else if (move) getSelection()?.modify(shiftKey ? 'extend' : 'move', ...move)
  else if (key === 'Backspace') document.execCommand('delete')
  else if (key === 'Delete') document.execCommand('forwardDelete')
  else if (key !== 'Tab') document.execCommand('insertText', false, key === 'Enter' ? '\n' : key)
}

const LONGEST_WAIT_MS = 10_000
/** For what was asked for next, when no field comes after all. */
const NEXT_WAITS_MS = 3000
/** Whoever is still in the same field by then goes on writing there. */
const LEAVING_MS = 2000
const MOST_CLOSING_PICTURES = 20
const nextPicture = () => new Promise<unknown>(requestAnimationFrame)
/** Most fields close as soon as one presses somewhere else: what was typed for them has to be there before. */
const nextPictureOrPress = () =>
  new Promise<void>((resolve) => {
    const end = () => {
      cancelAnimationFrame(picture)
      removeEventListener('pointerdown', end, true)
      resolve()
    }
    const picture = requestAnimationFrame(end)
    addEventListener('pointerdown', end, true)
  })

let askedAt = Number.NEGATIVE_INFINITY
/** When something was last made whose field gets the keyboard. */
export const askedForNextAt = () => askedAt

/**
 * For a press that makes something and leads to the field of its name or its text: what is typed until that has the keyboard goes there.
 * `make` answers null when nothing was made.
 */
export async function typeIntoNext<Made>(make: () => Promise<Made>): Promise<Made> {
  askedAt = performance.now()
  // Whoever led to the screen that makes it keeps the keys since then.
  if (early?.isOpen && early.isAnywhere && !early.isUnsure) return make()
  const first = early?.isAnywhere && early.keys.length ? early : null
  const own: EarlyKeys = Object.assign(keepKeys(), { isAnywhere: true, isAhead: !!first })
  if (first) {
    first.isOpen = true
    first.next = Promise.withResolvers()
    await first.next.promise
  }
  await leaveClosingDialog(own)
  const before = document.activeElement
  own.from = before
  let leaving = Number.POSITIVE_INFINITY
  const older = new Set(document.querySelectorAll('input, textarea, [contenteditable]'))
  const isThere = () => {
    const { activeElement } = document
    // Whoever goes to another field meanwhile finds nothing there that was not meant for it.
    const isLeft = activeElement !== before || performance.now() > leaving
    return isLeft && isEditableTarget(activeElement) && (own.isOpen || !older.has(activeElement as Element))
  }
  try {
    const made = await make()
    own.isAhead = false
    leaving = performance.now() + LEAVING_MS
    if (made === null) forgetKeys(own)
    else void handOver(own, isThere).finally(() => forgetKeys(own))
    return made
  } catch (error) {
    forgetKeys(own)
    throw error
  }
}

/** The palette closes as something is chosen in it, and gives the caret back to a text that has nothing to do with what comes. */
async function leaveClosingDialog(own: EarlyKeys) {
  const from = document.activeElement
  if (!from?.closest('[role="dialog"]')) return
  own.isAhead = true
  for (let pictures = 0; from.isConnected && pictures < MOST_CLOSING_PICTURES; pictures++) await nextPicture()
  await nextPicture()
  if (!from.isConnected && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  own.isAhead = false
}

async function handOver(own: EarlyKeys, isThere: () => boolean) {
  const start = performance.now()
  const isWaiting = () => own.isOpen && performance.now() - start < (own.next ? NEXT_WAITS_MS : LONGEST_WAIT_MS)
  while (isWaiting() && !isThere()) await nextPictureOrPress()
  // A field that has just come may not listen yet.
  if (own.keys.length && isThere()) await giveKeys(own, () => own.isOpen && nextPictureOrPress())
}

const OPENING_MS = 1500
/** For the way to a screen that mostly opens with its field, once it is shown. Whatever is pressed before a letter means something else. */
export async function typeIntoScreen(shown: Promise<unknown> = Promise.resolve()): Promise<void> {
  if (early?.isOpen && early.isAnywhere) return
  const older = new Set(document.querySelectorAll('input, textarea, [contenteditable]'))
  const own: EarlyKeys = Object.assign(keepKeys(), { isAnywhere: true, isUnsure: true, isAhead: true })
  const isThere = () => isEditableTarget(document.activeElement) && !older.has(document.activeElement as Element)
  // Its code may still be loading. Whoever goes back meanwhile never sees it.
  let until = performance.now() + LONGEST_WAIT_MS
  void shown.then(() => (until = performance.now() + OPENING_MS))
  while (own.isOpen && !isThere() && performance.now() < until) await nextPicture()
  // It may have none, and somebody may still be writing where they were.
  const isWritten = isThere() || (own.isOpen && isEditableTarget(document.activeElement))
  if (own.keys.length && isWritten) await giveKeys(own, nextPicture)
  forgetKeys(own)
}

/**
 * For the way to a desk, where a single letter is a command and the next ones of a word are none: it hears all of them, and in their order.
 */
export async function typeOnScreen(shown: Promise<unknown>): Promise<void> {
  if (early?.isOpen && early.isAnywhere) return
  const own: EarlyKeys = Object.assign(keepKeys(), { isAnywhere: true, isUnsure: true })
  await shown
  if (own.isOpen && own.keys.length) await giveKeys(own, () => {})
  forgetKeys(own)
}

/**
 * For a press that a dialog is over with: whoever was writing behind it goes on there, and what is typed until the text has the keyboard
 * again follows. It also does when something else was opened meanwhile, or when the dialog has to stay.
 */
export async function typeOnBehind<Result>(finish: () => Promise<Result>): Promise<Result> {
  const own: EarlyKeys = Object.assign(keepKeys(), { isAnywhere: true, from: document.activeElement })
  try {
    return await finish()
  } finally {
    own.from = null
    // Many press Enter twice: behind the dialog it could send what is half written.
    while (own.keys[0]?.key === 'Enter') own.keys.shift()
    // The dialog goes with one picture, and its caret comes back with the next.
    void nextPicture()
      .then(nextPicture)
      .then(() => (own.keys.length && isEditableTarget(document.activeElement) ? giveKeys(own, nextPicture) : undefined))
      .finally(() => forgetKeys(own))
  }
}
