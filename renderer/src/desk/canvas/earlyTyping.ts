// Between the key that adds a widget and the moment its field is there, some words may have been typed already. They belong into it.

import type { Widget } from '../../../../shared/records/widget.ts'
import { findPrimaryInput, focusWithoutScroll } from '../../lib/primaryInput.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'

const LONGEST = 1500
/** A body that has drawn itself and offers no field by then has none. */
const WITHOUT_FIELD = 250

let typed: string | null = null

/** True when the key was taken for the field to come. */
export function keepEarlyKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  if (typed === null || ctrlKey || metaKey || altKey) return false
  if (key === 'Backspace') typed = typed.slice(0, -1)
  else if (key === 'Enter') typed += '\n'
  else if ([...key].length === 1) typed += key
  return key !== 'Escape'
}

export async function typeIntoNew(add: () => Promise<Widget | null>): Promise<void> {
  typed = ''
  try {
    const widget = await add()
    const field = widget && (await fieldOf(widget.id))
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
  let drawnAt = 0
  return new Promise((done) => {
    const look = () => {
      const field = fieldNow(id)
      const now = performance.now()
      if (!drawnAt && document.querySelector(`[data-widget-id="${CSS.escape(id)}"] [data-widget-body]`)) drawnAt = now
      if (field || now - start > LONGEST || (drawnAt && now - drawnAt > WITHOUT_FIELD)) done(field)
      else requestAnimationFrame(look)
    }
    look()
  })
}
