// Which keys of the window belong to a drawing: those pressed inside its studio, and on a page of its own those pressed nowhere.
import { type RefObject, useEffect } from 'react'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'
import type { DrawStudioController } from '../core/studio.ts'
import type { DrawKeyEvent } from '../keys/keyCombo.ts'
import { AROUND, cycleFocus, focusCanvas } from './cycleFocus.ts'

const FIELDS = 'input, textarea, select, [contenteditable=""], [contenteditable=true]'
/** What a focused control does with these keys itself. */
const CONTROL_KEYS = new Set(['Enter', ' ', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End', 'Tab'])
const CONTROLS = 'button, a, [role=tab], [role=menuitem], [role=slider], [role=radio]'

/** F2 names the layer or the artboard that the keyboard is at. Escape ends that, or closes the panel, unless it is pinned. */
const isOfPanel = (key: string, target: Element): boolean =>
  key === 'F2' || (key === 'Escape' && (!!target.closest(FIELDS) || !target.closest('[data-pinned]')))

function drawKeyEvent(event: KeyboardEvent, root: Element): DrawKeyEvent {
  const target = event.target instanceof Element ? event.target : null
  // What was chosen from a list is a step of the drawing.
  const inField = !!target?.closest(FIELDS) && (hasWords(target) || !undoKeyIntent(event))
  const { altKey, code, ctrlKey, key, metaKey, shiftKey } = event
  return {
    ...{ key, code, altKey, ctrlKey, metaKey, shiftKey, inField },
    inStudioField: inField && root.contains(target) && !target?.closest('[data-draw-text]'),
    preventDefault: () => event.preventDefault(),
  }
}

export function useStudioKeys(root: RefObject<HTMLElement | null>, studio: DrawStudioController, onDesk: boolean): void {
  useEffect(() => {
    const own = root.current
    if (!own) return
    /** A live widget in the drawing keeps what is pressed in it. */
    const isElsewhere = ({ target }: KeyboardEvent) => target instanceof Element && !!target.closest('[data-own-pointer]')
    const route = (event: KeyboardEvent): boolean => {
      if (event.isComposing || event.defaultPrevented || isElsewhere(event)) return false
      const target = event.target instanceof Element ? event.target : null
      if (CONTROL_KEYS.has(event.key) && target?.closest(CONTROLS)) return false
      if (target?.closest('[data-panel-id]') && isOfPanel(event.key, target)) return false
      if (event.key === 'Escape' && target?.closest(CONTROLS) && target.closest(AROUND)) {
        event.preventDefault()
        focusCanvas(own)
        return true
      }
      // Here Escape brings back what stood in the field.
      if (event.key === 'Escape' && target?.matches('[data-bar-kind=number], [data-bar-kind=select]')) return false
      const told = drawKeyEvent(event, own)
      if (told.inField && event.key === 'Escape') focusCanvas(own)
      return studio.keyDown(told)
    }
    const onInside = (event: KeyboardEvent) => {
      if (event.key === 'F6' && !event.defaultPrevented) {
        event.preventDefault()
        event.stopPropagation()
        cycleFocus(own)
        return
      }
      const isOurs = route(event)
      const isPlain = !event.ctrlKey && !event.metaKey && !event.altKey
      // On a desk the keys of the desk would act as well.
      if (isOurs || (isPlain && event.target instanceof Element && event.target.closest('[data-draw-canvas]'))) event.stopPropagation()
    }
    const onNowhere = (event: KeyboardEvent) => {
      if (onDesk || (event.target !== document.body && event.target !== document)) return
      // What is copied or pasted goes by where the keyboard is.
      if ((event.ctrlKey || event.metaKey) && !document.querySelector('[aria-modal="true"]')) focusCanvas(own)
      route(event)
    }
    const onUp = (event: KeyboardEvent) => studio.keyUp(event)
    const onBlur = () => studio.letGo()
    own.addEventListener('keydown', onInside)
    addEventListener('keydown', onNowhere)
    addEventListener('keyup', onUp, true)
    addEventListener('blur', onBlur)
    return () => {
      own.removeEventListener('keydown', onInside)
      removeEventListener('keydown', onNowhere)
      removeEventListener('keyup', onUp, true)
      removeEventListener('blur', onBlur)
    }
  }, [root, studio, onDesk])
}
