// Between adding a widget and the moment its field is there, some words may have been typed already. They belong into it.

import type { Widget } from '../../../../shared/records/widget.ts'
import { findPrimaryInput, focusWithoutScroll } from '../../lib/primaryInput.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const LONGEST = 5000
/** After any other kind the next key is a command again. */
const WRITTEN_IN: ReadonlySet<string> = new Set(['sticky', 'note', 'page', 'markdown', 'card', 'task-list', 'table', 'webview'])
const FIELD = '[contenteditable="true"], textarea, input:not([type]), input[type="text"], input[type="url"]'

let typed: string | null = null
const forget = () => {
  typed = null
}

/** True when the key was taken for the field to come. */
export function keepEarlyKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (typed === null || ctrlKey || metaKey || altKey) return false
  if (key === 'Backspace') typed = typed.slice(0, -1)
  else if (key === 'Enter') typed += '\n'
  else if ([...key].length === 1) typed += key
  else {
    // Whoever leaves or goes elsewhere does not want to write any more.
    if (key !== 'Shift') forget()
    return false
  }
  return true
}

/** Resolves as soon as the widget is there; its field gets the keyboard when it comes. */
export async function typeIntoNew(kind: string, add: () => Promise<Widget | null>): Promise<Widget | null> {
  typed = WRITTEN_IN.has(kind) && bodyOfKind(kind) ? '' : null
  addEventListener('pointerdown', forget, { capture: true, once: true })
  try {
    const widget = await add()
    if (widget && typed !== null) void handOver(widget.id).finally(forget)
    else forget()
    return widget
  } catch (error) {
    forget()
    throw error
  }
}

async function handOver(id: string) {
  const field = await fieldOf(id)
  if (!field || typed === null) return
  if (!field.contains(document.activeElement)) focusWithoutScroll(field)
  let text = typed
  if (text && !isEditableTarget(field)) {
    // A grid opens the field of its first cell at the first letter.
    const [key = ''] = text
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    await new Promise(requestAnimationFrame)
    text = typed.slice(key.length)
  }
  // Without a field in focus the words would go where the caret was last.
  if (text && isEditableTarget(document.activeElement)) document.execCommand('insertText', false, text)
}

/** "elsewhere": the user has put the keyboard into another field. */
function fieldNow(id: string): HTMLElement | 'elsewhere' | null {
  const focused = document.activeElement
  const frame = document.querySelector(`[data-widget-id="${CSS.escape(id)}"]`)
  if (focused instanceof HTMLElement && isEditableTarget(focused)) return frame?.contains(focused) ? focused : 'elsewhere'
  return findPrimaryInput(id) ?? frame?.querySelector<HTMLElement>(FIELD) ?? null
}

function fieldOf(id: string): Promise<HTMLElement | null> {
  const start = performance.now()
  return new Promise((done) => {
    const look = () => {
      const field = fieldNow(id)
      if (field || typed === null || performance.now() - start > LONGEST) done(field === 'elsewhere' ? null : field)
      else requestAnimationFrame(look)
    }
    look()
  })
}
