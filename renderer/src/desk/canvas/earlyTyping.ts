// Between the key that adds a widget and the moment its field is there, some words may have been typed already. They belong into it.

import type { Widget } from '../../../../shared/records/widget.ts'
import { findPrimaryInput, focusWithoutScroll } from '../../lib/primaryInput.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const LONGEST = 3000
/** Nothing is typed into these, so the next key is a command again. */
const WITHOUT_FIELD: ReadonlySet<string> = new Set(['timer', 'color', 'section', 'shape'])

let typed: string | null = null

/** True when the key was taken for the field to come. */
export function keepEarlyKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (typed === null || ctrlKey || metaKey || altKey) return false
  if (key === 'Backspace') typed = typed.slice(0, -1)
  else if (key === 'Enter') typed += '\n'
  else if ([...key].length === 1) typed += key
  else {
    // Whoever leaves or goes elsewhere does not want to write any more.
    if (key !== 'Shift') typed = null
    return false
  }
  return true
}

export async function typeIntoNew(kind: string, add: () => Promise<Widget | null>): Promise<void> {
  typed = WITHOUT_FIELD.has(kind) ? null : ''
  try {
    const widget = await add()
    const field = typed !== null && widget && (await fieldOf(widget.id))
    if (!field || !typed) return
    if (!field.contains(document.activeElement)) focusWithoutScroll(field)
    document.execCommand('insertText', false, typed)
  } finally {
    typed = null
  }
}

/** Texts take the keyboard by themselves; other bodies mark their field. */
function fieldNow(id: string): HTMLElement | null {
  const focused = document.activeElement
  const isOwn = focused instanceof HTMLElement && isEditableTarget(focused) && focused.closest(`[data-widget-id="${CSS.escape(id)}"]`)
  return isOwn ? focused : findPrimaryInput(id)
}

function fieldOf(id: string): Promise<HTMLElement | null> {
  const start = performance.now()
  return new Promise((done) => {
    const look = () => {
      const field = fieldNow(id)
      if (field || typed === null || performance.now() - start > LONGEST) done(field)
      else requestAnimationFrame(look)
    }
    look()
  })
}
