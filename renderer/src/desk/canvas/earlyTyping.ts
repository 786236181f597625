// Between adding a widget and the moment its field is there, some words may have been typed already. They belong into it.

import { type EarlyKeys, forgetKeys, giveKeys, isWord, keepKeys } from '../../lib/earlyKeys.ts'
import { findPrimaryInput, focusWithoutScroll, isFocusFree } from '../../lib/primaryInput.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { frameElement } from '../frame/frameElements.ts'
import { setRenaming } from '../frame/frameState.ts'
import { isOnCanvas, isWrittenIn, takeAhead } from './earlyKeys.ts'

const LONGEST = 10_000
const FIELD = '[contenteditable="true"], textarea, input:not([type]), input[type="text"], input[type="url"]'

/** For so long after one without a text was added, a word is its name. */
const FRESH = 2000
/** A letter that no other one has followed by then is a command. */
const ALONE = 350

/**
 * Resolves as soon as the widget is there; its field gets the keyboard when it comes.
 * `isOnDesk`: there one without a text has its name.
 */
export async function typeIntoNew<Made extends { id: string }>(
  kind: string,
  add: () => Promise<Made | null>,
  isOnDesk = false,
): Promise<Made | null> {
  // The palette has just given the caret back to where it was. What is typed from now on is not meant for that.
  if ((isFocusFree() || !isWrittenIn(kind)) && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const kept = takeAhead()
  const isUnsure = isOnDesk && isOnCanvas() && !isWrittenIn(kind)
  const isWritten = isWrittenIn(kind) && (!!kept || kind === 'section' || !!bodyOfKind(kind))
  const own = keepKeys(isWritten || isUnsure, isWritten || isUnsure ? kept?.keys : undefined)
  Object.assign(own, { isAnywhere: !!kept && !isUnsure, isUnsure })
  try {
    const widget = await add()
    if (widget) void (isUnsure ? nameByTyping : handOver)(widget.id, own).finally(() => forgetKeys(own))
    else forgetKeys(own)
    return widget
  } catch (error) {
    forgetKeys(own)
    throw error
  }
}

/** Whoever was led to a text goes on writing in it, often with a blank. A letter alone is a command there too. */
export async function writeOn(id: string, first: KeyboardEvent, blank: KeyboardEvent | null) {
  const own = Object.assign(keepKeys(true, [first]), { isUnsure: true })
  await nameByTyping(id, own, () => openTextAtEnd(id), blank).finally(() => forgetKeys(own))
}
function openTextAtEnd(id: string) {
  const field = fieldIn(id)
  if (!field) return
  focusWithoutScroll(field)
  if (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement)
    field.setSelectionRange(field.value.length, field.value.length)
  else {
    getSelection()?.selectAllChildren(field)
    getSelection()?.collapseToEnd()
  }
}

/** Whoever types a word right after adding a shape or a chart means what it is called. */
async function nameByTyping(id: string, own: EarlyKeys, open = setRenaming, blank: KeyboardEvent | null = null) {
  const start = performance.now()
  let [count, newest] = [0, start]
  const isWaiting = () => {
    const now = performance.now()
    if (own.keys.length !== count) [count, newest] = [own.keys.length, now]
    return count ? !isWord(own.keys) && now - newest < ALONE : own.isOpen && now - start < FRESH
  }
  while (isWaiting()) await new Promise(requestAnimationFrame)
  if (!own.keys.length) return
  const isName = isWord(own.keys)
  await giveKeys(own, async () => {
    if (!isName) return
    // The body that comes alive brings a header of its own, and the field of the name would go with the one before.
    // A section has none, but holds those of others.
    const isSection = () => frameElement(id)?.dataset.widgetKind === 'section'
    await picturesUntil(() => isSection() || !!frameElement(id)?.querySelector('[data-widget-body]:not([data-at-rest])'))
    const opener = isSection() ? null : frameElement(id)?.querySelector<HTMLElement>('[data-opens-text]')
    if (opener) opener.click()
    else open(id)
    const isThere = () => isEditableTarget(document.activeElement) && !!frameElement(id)?.contains(document.activeElement)
    await picturesUntil(isThere)
    // Whatever else has the keyboard by now has nothing to do with them.
    if (!isThere()) own.keys.length = 0
    else if (blank) own.keys.unshift(blank)
  })
}

async function picturesUntil(isThere: () => boolean) {
  const start = performance.now()
  while (!isThere() && performance.now() - start < FRESH) await new Promise(requestAnimationFrame)
}

async function handOver(id: string, own: EarlyKeys) {
  const field = await fieldOf(id, own)
  if (!field || (!own.keys.length && !isFocusFree() && isEditableTarget(document.activeElement))) return
  await giveKeys(own, () => field.contains(document.activeElement) || focusWithoutScroll(field))
}

/** What is written into, as soon as the widget has it. */
export function fieldIn(id: string): HTMLElement | null {
  const widget = `:is([data-widget-id="${CSS.escape(id)}"], [data-widget-file="${CSS.escape(id)}"])`
  // The bars of an office editor, with fields of their own, stand before the text.
  const host = document.querySelector(`${widget} [data-hosted-document]`)
  if (host) return host.querySelector<HTMLElement>('[contenteditable="true"], textarea')
  return findPrimaryInput(id) ?? document.querySelector<HTMLElement>(`${widget} :is(${FIELD})`)
}

function fieldOf(id: string, own: EarlyKeys): Promise<HTMLElement | null> {
  const start = performance.now()
  return new Promise((done) => {
    const look = () => {
      const isWanted = (own.isOpen || !!own.keys.length) && performance.now() - start < LONGEST
      const field = isWanted ? fieldIn(id) : null
      if (field || !isWanted) done(field)
      else requestAnimationFrame(look)
    }
    look()
  })
}
