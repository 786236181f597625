// Gives the focus back to where it was before something opened: without scrolling, with the words selected there, and also when that field
// was drawn anew or belonged to something that has gone meanwhile.
import { focusWithoutScroll } from '../primaryInput.ts'
import { tabStops } from './tabStops.ts'

/** What opens over the work, borrows the keyboard for a while and gives it back. */
const BORROWERS = '[role="dialog"], [role="menubar"], [data-context-menu]'

interface Place {
  element: Element | null
  range: Range | null
  /** What is marked in a text field, which no range tells. */
  marked: readonly [start: number, end: number] | null
  /** What the element stands in, from the inside out. */
  around: readonly Element[]
  /** For an element of something that had opened over the work itself: where that was called from. */
  before: Place | null
}
let latest: Place | null = null

function placeOfFocus(): Place {
  const element = document.activeElement
  const selection = getSelection()
  const around: Element[] = []
  for (let outer = element?.parentElement; outer && outer !== document.body; outer = outer.parentElement) around.push(outer)
  const borrower = element?.closest(BORROWERS)
  const isSameBorrower = borrower?.contains(latest?.element ?? null)
  return {
    element,
    range: selection?.rangeCount ? selection.getRangeAt(0) : null,
    marked: markedIn(element),
    around,
    before: borrower ? ((isSameBorrower ? latest?.before : latest) ?? null) : null,
  }
}

function markedIn(field: Element | null): Place['marked'] {
  const isText = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement
  // Null for fields that hold no text, such as a date.
  return isText && field.selectionStart !== null ? [field.selectionStart, field.selectionEnd ?? field.selectionStart] : null
}

const nameOf = (field: Element) => ['id', 'aria-label', 'name', 'placeholder'].map((name) => field.getAttribute(name)).join('\n')

/** The field or button that has taken the place of one that was drawn anew: the only one of its name in what is left around it. */
function findAnew({ element, around, marked }: Place): HTMLElement | null {
  const home = around.find((outer) => outer.isConnected)
  if (!element || !home || (!marked && !element.ariaLabel)) return null
  const alike = [...home.querySelectorAll<HTMLElement>(element.localName)].filter((field) => nameOf(field) === nameOf(element))
  return (alike.length === 1 && alike[0]) || null
}

/** A dialog that came meanwhile, such as one whose code was still loading: the keys are for it. Beside others one goes on working. */
const coverOf = (field: Element) => {
  const open = [...document.querySelectorAll<HTMLElement>('[aria-modal="true"]:not([data-beside-work])')]
  return field.closest(`${BORROWERS}, [aria-modal="true"]`) ? undefined : open.findLast((each) => each.checkVisibility?.() ?? true)
}

function enter(dialog: HTMLElement): void {
  if (!dialog.isConnected || dialog.contains(document.activeElement)) return
  ;(tabStops(dialog, 'input, textarea, select')[0] ?? tabStops(dialog)[0] ?? dialog).focus()
}

function goBack(place: Place): void {
  const { element, range, marked, before, around } = place
  if (element === document.body) return
  const isThere = element instanceof HTMLElement && element.isConnected
  const field = isThere ? element : findAnew(place)
  if (!field) {
    // What it stood in may still be open: its keys are for that, and not for what lies behind it.
    const open = around.find((outer) => outer.isConnected && outer.matches(BORROWERS))
    if (open) (tabStops(open as HTMLElement)[0] ?? (open as HTMLElement)).focus()
    else if (before) goBack(before)
    return
  }
  if (field === document.activeElement) return
  const cover = coverOf(field)
  // One that has just opened takes the focus itself.
  if (cover) return void setTimeout(() => enter(cover))
  focusWithoutScroll(field)
  if (!isThere && marked && (field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement)) field.setSelectionRange(...marked)
  if (!field.isContentEditable || !range?.startContainer.isConnected) return
  getSelection()?.removeAllRanges()
  getSelection()?.addRange(range)
}

/**
 * Call it before the opened thing takes the focus: while it is first rendered. `from` is what goes away: when the focus is neither there
 * nor lost, something else has been given it on purpose.
 */
export function rememberFocus(): (from?: Element | null) => void {
  const place = placeOfFocus()
  latest = place
  addEventListener('keydown', hear, true)
  return (from) => {
    const at = document.activeElement
    if (!from || !at || at === document.body || from.contains(at)) goBack(place)
    spendEnter()
  }
}

let pressed: KeyboardEvent | null = null
const hear = (event: KeyboardEvent) => {
  pressed = event
}

/** What Enter has closed is gone before the browser acts on the key: the words marked in the text behind would be written over. */
function spendEnter() {
  const isUnderWay = pressed !== null && pressed.eventPhase !== Event.NONE
  if (isUnderWay && pressed?.key === 'Enter') pressed.preventDefault()
}

/** For a field that closes when it is left: what opens over it gives the keyboard back, and then the field has to be there. */
export const isBorrowed = ({ relatedTarget }: { relatedTarget: EventTarget | null }): boolean =>
  relatedTarget instanceof Element && relatedTarget.closest(BORROWERS) !== null

/** What has nothing to do with the words: the search, a thought, the settings, the list of keys. */
const ASIDE =
  '[data-testid="command-palette"], [data-testid="capture-console"], [data-testid="settings"], [aria-label="Keyboard shortcuts"]'
/** The same for fields of an editor: its own dialogs and menus act on what is selected, and only who looked aside comes back to the words. */
export const isSearched = ({ relatedTarget }: { relatedTarget: EventTarget | null }): boolean =>
  relatedTarget instanceof Element && relatedTarget.closest(ASIDE) !== null

/** Whoever goes on elsewhere from the search leaves the field that stayed open for it. Returns what ends it. */
export function hearLeaving(field: Element | null, leave: () => void): () => void {
  const hear = ({ target }: FocusEvent) => {
    if (target !== field && !isSearched({ relatedTarget: target })) leave()
  }
  document.addEventListener('focusin', hear)
  return () => document.removeEventListener('focusin', hear)
}
