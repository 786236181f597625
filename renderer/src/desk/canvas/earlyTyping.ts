// Between adding a widget and the moment its field is there, some words may have been typed already. They belong into it.

import type { Widget } from '../../../../shared/records/widget.ts'
import { findPrimaryInput, focusWithoutScroll } from '../../lib/primaryInput.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const LONGEST = 10_000
/** After any other kind the next key is a command again. */
const WRITTEN_IN: ReadonlySet<string> = new Set(['sticky', 'note', 'page', 'markdown', 'card', 'task-list', 'table', 'webview'])
const FIELD = '[contenteditable="true"], textarea, input:not([type]), input[type="text"], input[type="url"]'

interface Early {
  text: string
  /** Until the user goes elsewhere. What was typed by then still arrives. */
  isOpen: boolean
}
let early: Early | null = null
const leave = () => {
  if (early) early.isOpen = false
}

/** True when the key was taken for the field to come. */
export function keepEarlyKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (!early?.isOpen || ctrlKey || metaKey || altKey) return false
  if (key === 'Backspace') early.text = early.text.slice(0, -1)
  else if (key === 'Enter') early.text += '\n'
  else if ([...key].length === 1) early.text += key
  else {
    if (key !== 'Shift') leave()
    return false
  }
  return true
}

/** Resolves as soon as the widget is there; its field gets the keyboard when it comes. */
export async function typeIntoNew(kind: string, add: () => Promise<Widget | null>): Promise<Widget | null> {
  leave()
  const own: Early = { text: '', isOpen: WRITTEN_IN.has(kind) && !!bodyOfKind(kind) }
  early = own
  addEventListener('pointerdown', leave, { capture: true, once: true })
  try {
    const widget = await add()
    if (widget) void handOver(widget.id, own).finally(() => forget(own))
    else forget(own)
    return widget
  } catch (error) {
    forget(own)
    throw error
  }
}

function forget(own: Early) {
  own.isOpen = false
  if (early === own) early = null
}

async function handOver(id: string, own: Early) {
  const field = await fieldOf(id, own)
  if (!field) return
  const before = document.activeElement
  if (!own.text && isEditableTarget(before)) return
  if (!field.contains(before)) focusWithoutScroll(field)
  let { text } = own
  if (text && !isEditableTarget(field)) {
    // A grid opens the field of its first cell at the first letter.
    const [key = ''] = text
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    await new Promise(requestAnimationFrame)
    text = own.text.slice(key.length)
  }
  const written = document.activeElement
  // Without a field in focus the words would go where the caret was last.
  if (text && isEditableTarget(written)) document.execCommand('insertText', false, text)
  if (own.isOpen || !(written instanceof HTMLElement)) return
  if (before instanceof HTMLElement && before !== document.body && !field.contains(before)) focusWithoutScroll(before)
  else written.blur()
}

/** What is written into, as soon as the widget has it. */
export function fieldIn(id: string): HTMLElement | null {
  return findPrimaryInput(id) ?? document.querySelector<HTMLElement>(`[data-widget-id="${CSS.escape(id)}"] :is(${FIELD})`)
}

function fieldOf(id: string, own: Early): Promise<HTMLElement | null> {
  const start = performance.now()
  return new Promise((done) => {
    const look = () => {
      const isWanted = (own.isOpen || !!own.text) && performance.now() - start < LONGEST
      const field = isWanted ? fieldIn(id) : null
      if (field || !isWanted) done(field)
      else requestAnimationFrame(look)
    }
    look()
  })
}
