// Between adding a widget and the moment its field is there, some words may have been typed already. They belong into it.

import { type EarlyKeys, forgetKeys, giveKeys, keepKeys } from '../../lib/earlyKeys.ts'
import { findPrimaryInput, focusWithoutScroll, isFocusFree } from '../../lib/primaryInput.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { isWrittenIn, takeAhead } from './earlyKeys.ts'

const LONGEST = 10_000
const FIELD = '[contenteditable="true"], textarea, input:not([type]), input[type="text"], input[type="url"]'

/** Resolves as soon as the widget is there; its field gets the keyboard when it comes. */
export async function typeIntoNew<Made extends { id: string }>(kind: string, add: () => Promise<Made | null>): Promise<Made | null> {
  // The palette has just given the caret back to where it was. What is typed from now on is not meant for that.
  if ((isFocusFree() || !isWrittenIn(kind)) && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const kept = takeAhead()
  const own = keepKeys(isWrittenIn(kind) && (!!kept || kind === 'section' || !!bodyOfKind(kind)), kept?.keys)
  own.isAnywhere = !!kept
  try {
    const widget = await add()
    if (widget) void handOver(widget.id, own).finally(() => forgetKeys(own))
    else forgetKeys(own)
    return widget
  } catch (error) {
    forgetKeys(own)
    throw error
  }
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
