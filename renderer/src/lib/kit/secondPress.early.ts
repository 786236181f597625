// Many press everything twice. The second press of a double click would undo what the first did, make the same thing again, or land in
// whatever has just come to its place: the next row, a field, a button that nobody meant.
import { askedForNextAt } from '../earlyKeys.ts'
import { isEditableTarget } from '../widgetFrame/bodyHelpers.ts'

/** Whoever works down a list at one place is slower. */
const DOUBLE_MS = 350
const NEAR = 6
/** The next one of its kind comes to its place, with the same buttons. */
const ROW = 'li, tr, article, [role="row"], [role="listitem"], [role="menuitem"], [role$="dialog"]'
const CONTROL = 'button, a, summary, input[type="checkbox"], [role="button"], [role="option"], [role^="menuitem"]'
const PRESS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const
const ALL = [...PRESS, 'dblclick'] as const

interface Press {
  time: number
  x: number
  y: number
  control: Element | null
  row: Element | null
  /** Where the next rows stand, if it is in one. */
  around: Element | null | undefined
  name: string
  /** How many around it have that name. */
  equals: number
  /** Before it was pressed. */
  expanded: string | null | undefined
  ticked: string | null | undefined
  focus: Element | null
}

function controlAt({ target }: Event): Element | null {
  if (!(target instanceof Element)) return null
  const ticked = target.closest('label')?.control
  return target.closest(CONTROL) ?? (ticked?.matches(CONTROL) ? ticked : null)
}

const expandedOf = (control: Element | null) => control?.getAttribute('aria-expanded')
/** Many switches only change their sign: from a microphone to one that is off, from a pin to a filled one. */
const tickedOf = (control: Element | null) =>
  control?.getAttribute('aria-pressed') ??
  control?.getAttribute('aria-checked') ??
  control?.querySelector(':scope > [aria-hidden="true"]:first-child')?.outerHTML
const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent
const countNamed = (name: string, around: Element | null | undefined) =>
  [...(around?.querySelectorAll(CONTROL) ?? [])].filter((control) => nameOf(control) === name).length

function pressOn(control: Element | null, { timeStamp: time, clientX: x, clientY: y }: MouseEvent): Press {
  const name = control ? nameOf(control) : ''
  const around = control?.parentElement?.parentElement?.parentElement
  return {
    ...{ time, x, y, control, name, around },
    row: control?.closest(ROW) ?? null,
    equals: countNamed(name, around),
    expanded: expandedOf(control),
    ticked: tickedOf(control),
    focus: document.activeElement,
  }
}

/** What of a second press would do harm. A button that stays as it is acts as often as it is pressed: twice "5" is 55. */
function harmfulParts(control: Element | null, before: Press): readonly string[] {
  // One more box is what a tool is pressed for.
  const hasMade = askedForNextAt() >= before.time && !control?.closest('[role="toolbar"]')
  if (hasMade || (control && before.row && !before.row.isConnected)) return ALL
  // Its row is gone, even where the next one is drawn in the same place, or it is a switch that says what it does now.
  const isUsed = countNamed(before.name, before.around) < before.equals
  if (control !== before.control) {
    // One that is drawn anew with each press is still the same to whoever presses it.
    const isSame = control && before.control && !before.control.isConnected && nameOf(control) === before.name && !isUsed
    return isSame ? [] : ALL
  }
  if (!control) return []
  // What a double click does to the control itself is no second press.
  if (expandedOf(control) !== before.expanded) return PRESS
  // What was chosen by the first press may be dragged with the second.
  if (control.matches('input, summary') || tickedOf(control) !== before.ticked || isUsed) return ['click']
  // A field that the first press has led to keeps the keyboard.
  const { activeElement } = document
  const hasLedToField = activeElement !== before.focus && isEditableTarget(activeElement) && !activeElement?.contains(control)
  return hasLedToField ? ['mousedown'] : []
}

export function skipSecondPress(): () => void {
  let first: Press | null = null
  let skipped: readonly string[] = []

  const isSecond = (event: MouseEvent, { time, x, y }: Press) =>
    event.button === 0 && event.timeStamp - time < DOUBLE_MS && Math.hypot(event.clientX - x, event.clientY - y) < NEAR
  const onPress = (event: MouseEvent) => {
    const control = controlAt(event)
    if (event.type === 'pointerdown') {
      skipped = first && isSecond(event, first) ? harmfulParts(control, first) : []
      // Some controls act, and go, as soon as they are pressed: there is no click then. The picture of a widget that is still to come alive
      // does nothing, so that the next press is the first.
      if (!skipped.length) first = (event.target as Element).closest?.('[data-at-rest]') ? null : pressOn(control, event)
    }
    // The keys press too, and widgets that were only a picture are given their press later: those have no count.
    const isPart = event.type.startsWith('pointer') || event.detail > 1
    if (event.type === 'click' && event.detail && !skipped.length && first) first.time = event.timeStamp
    if (!skipped.includes(event.type) || !isPart) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  for (const type of ALL) addEventListener(type, onPress, true)
  return () => {
    for (const type of ALL) removeEventListener(type, onPress, true)
  }
}
