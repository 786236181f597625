// The keys that every editor's menu bar answers. A desk can show several editors: only the one that holds the focus answers,
// else the one used last.
import { type CommandId, MENU, shortcutOf } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { undoKeyIntent } from '../../lib/undo/undoKeys.ts'
import { newestWork } from '../../lib/undo/workOnDesk.ts'
import { hasWords } from '../../lib/widgetFrame/bodyHelpers.ts'
import { matchesKeys } from './commands.ts'
import type { OfficeMenu, OfficeMenuEntry, OfficeMenuItem } from './types.ts'

interface Bar {
  element: HTMLElement
  menus: () => readonly OfficeMenu[]
  close: () => void
}

const bars = new Set<Bar>()
let lastUsed: Bar | undefined

const hostOf = (bar: Bar): Element => bar.element.closest('[data-office-shell]') ?? bar.element.parentElement ?? bar.element
const isShown = (bar: Bar) => bar.element.getClientRects().length > 0
const holds = (bar: Bar, element: Element | null) => !!element && hostOf(bar).contains(element)

function answering(): Bar | undefined {
  const shown = [...bars].filter(isShown)
  return shown.find((bar) => holds(bar, document.activeElement)) ?? (lastUsed && shown.includes(lastUsed) ? lastUsed : shown.at(-1))
}

function findItem(entries: readonly OfficeMenuEntry[], isWanted: (item: OfficeMenuItem) => boolean): OfficeMenuItem | undefined {
  for (const entry of entries) {
    if (entry.kind === 'item' && isWanted(entry)) return entry
    const inner = entry.kind === 'submenu' ? findItem(entry.items, isWanted) : undefined
    if (inner) return inner
  }
}
function findInBar(bar: Bar, isWanted: (item: OfficeMenuItem) => boolean): OfficeMenuItem | undefined {
  for (const menu of bar.menus()) {
    const item = findItem(menu.build(), isWanted)
    if (item) return item
  }
}

/** An editor takes part by listing an item with the catalogue's words and key. Some say as well what Undo takes back. */
function runVerb(verb: CommandId, event: KeyboardEvent): boolean {
  const bar = answering()
  const key = shortcutOf(verb, api.platform)
  const item = bar && findInBar(bar, ({ label, shortcut }) => label.startsWith(MENU[verb].label) && shortcut === key)
  if (!item) return false
  event.preventDefault()
  bar.close()
  if (!item.disabled) void item.run()
  return true
}

/**
 * What was chosen beside the work is a step of it: around the editor the key would mean something else, or nothing. `isSet`: in a field
 * whose figure the work has already.
 */
export function undoBesideWork(event: KeyboardEvent, isSet = false): boolean {
  const { target, defaultPrevented } = event
  const intent = undoKeyIntent(event)
  if (!intent || defaultPrevented || (!isSet && hasWords(target)) || document.querySelector('[aria-modal="true"]')) return false
  const widget = target instanceof Element && target.closest('[data-widget-body]')
  // A widget that is shown in the work has steps of its own.
  if (widget && !widget.querySelector('[data-office-shell]')) return false
  return runVerb(intent, event)
}

/** Whoever has just left an editor for the empty desk takes back what was done in it, and not the whole widget. */
function undoOnDesk(event: KeyboardEvent): boolean {
  const intent = undoKeyIntent(event)
  if (!intent || event.target !== document.body || document.querySelector('[aria-modal="true"], [role="menu"]')) return false
  const widgetOf = ({ element }: Bar) => element.closest<HTMLElement>('[data-widget-id]')?.dataset.widgetId
  const shown = [...bars].filter(isShown)
  const items = newestWork(intent).map((widgetId) => {
    const bar = shown.find((one) => widgetOf(one) === widgetId)
    // Some say as well what it takes back.
    return bar && findInBar(bar, ({ label }) => label.startsWith(MENU[intent].label))
  })
  const item = items.find((one) => one && !one.disabled)
  if (!item) return false
  event.preventDefault()
  void item.run()
  // A text takes the keyboard with the next picture. The next keys are the desk's all the same.
  requestAnimationFrame(() => document.activeElement instanceof HTMLElement && document.activeElement.blur())
  return true
}

const isHeld = (event: KeyboardEvent) => (event.metaKey || event.ctrlKey) && !event.altKey

function onEarlyKey(event: KeyboardEvent) {
  if ((isHeld(event) && event.key === '/' && runVerb('keyboardShortcuts', event)) || undoOnDesk(event)) event.stopImmediatePropagation()
}

function onKey(event: KeyboardEvent) {
  if (!isHeld(event) || event.defaultPrevented) return
  const field = event.target instanceof Element && event.target.matches('input, textarea, select') ? event.target : null
  // The cells of a sheet are a field as well. Print means the same in every field of an editor.
  if (field && !(matchesKeys(MENU.print.keys, event) && [...bars].some((bar) => isShown(bar) && holds(bar, field)))) return
  const key = event.key.toLowerCase()
  if (key === 'f' && !event.shiftKey) runVerb('find', event)
  else if (key === 'h' && event.shiftKey) runVerb('findAndReplace', event)
  else if (key === 'p' && !event.shiftKey) runVerb('print', event)
}

function onUse(event: Event) {
  const target = event.target instanceof Element ? event.target : null
  for (const bar of bars) if (holds(bar, target)) lastUsed = bar
}

/** Takes part until the returned function is called. */
export function answerMenuKeys(bar: Bar): () => void {
  if (!bars.size) {
    addEventListener('keydown', onEarlyKey, true)
    addEventListener('keydown', onKey)
    addEventListener('pointerdown', onUse, true)
    addEventListener('focusin', onUse, true)
  }
  bars.add(bar)
  return () => {
    bars.delete(bar)
    if (lastUsed === bar) lastUsed = undefined
    if (bars.size) return
    removeEventListener('keydown', onEarlyKey, true)
    removeEventListener('keydown', onKey)
    removeEventListener('pointerdown', onUse, true)
    removeEventListener('focusin', onUse, true)
  }
}
