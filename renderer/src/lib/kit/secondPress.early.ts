// Many press everything twice. The second press of a double click would undo what the first did, make the same thing again, or land in
// whatever has just come to its place: the next row, a field, a button that nobody meant.
import { askedForNextAt } from '../earlyKeys.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'

/** Whoever works down a list at one place is slower. */
const DOUBLE_MS = 350
const NEAR = 6
const ROW = 'li, tr, article, [role="row"], [role="listitem"], [role="menuitem"]'
const CONTROL = 'button, a, summary, input[type="checkbox"], [role="button"], [role="option"], [role^="menuitem"]'
const PRESSES = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'dblclick'] as const

interface Press {
  time: number
  x: number
  y: number
  control: Element | null
  row: Element | null
  name: string
  /** Before it was pressed. */
  state: string
  focus: Element | null
}

function controlAt({ target }: Event): Element | null {
  if (!(target instanceof Element)) return null
  const ticked = target.closest('label')?.control
  return target.closest(CONTROL) ?? (ticked?.matches(CONTROL) ? ticked : null)
}

const stateOf = (control: Element) => ['aria-expanded', 'aria-pressed', 'aria-checked'].map((name) => control.getAttribute(name)).join()
const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent

const pressOn = (control: Element | null, { timeStamp: time, clientX: x, clientY: y }: MouseEvent): Press => ({
  ...{ time, x, y, control },
  row: control?.closest(ROW) ?? null,
  name: control ? nameOf(control) : '',
  state: control ? stateOf(control) : '',
  focus: document.activeElement,
})

export function skipSecondPress(): () => void {
  let first: Press | null = null
  let isSkipped = false

  const isSecond = (event: MouseEvent, { time, x, y }: Press) =>
    event.button === 0 && event.timeStamp - time < DOUBLE_MS && Math.hypot(event.clientX - x, event.clientY - y) < NEAR
  const isMeant = (control: Element | null, before: Press) => {
    if ((control && before.row && !before.row.isConnected) || askedForNextAt() >= before.time) return false
    if (!control || !before.control) return control === before.control
    if (control === before.control) {
      const { activeElement } = document
      const hasLedToField = activeElement !== before.focus && isEditableTarget(activeElement)
      return !control.matches('input, summary') && stateOf(control) === before.state && !hasLedToField
    }
    // One that is drawn anew with each press is still the same to whoever presses it.
    return !before.control.isConnected && nameOf(control) === before.name
  }
  const onPress = (event: MouseEvent) => {
    const control = controlAt(event)
    if (event.type === 'pointerdown') {
      isSkipped = !!first && isSecond(event, first) && !isMeant(control, first)
      // Some controls act, and go, as soon as they are pressed: there is no click then.
      if (!isSkipped) first = pressOn(control, event)
    }
    // The keys press too, and widgets that were only a picture are given their press later: those have no count.
    const isPart = event.type.startsWith('pointer') || event.detail > 1
    // What a double click does to the control itself is no second press.
    const isOwn = event.type === 'dblclick' && !!control && control === first?.control
    if (event.type === 'click' && event.detail && !isSkipped && first) first.time = event.timeStamp
    if (!isSkipped || !isPart || isOwn) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  for (const type of PRESSES) addEventListener(type, onPress, true)
  return () => {
    for (const type of PRESSES) removeEventListener(type, onPress, true)
  }
}
