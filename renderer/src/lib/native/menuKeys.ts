// Shortcuts written in the menu bar act without the menu being open.
import { keysOfAccelerator } from '../../../../shared/commands.ts'
import type { MenuEntry, MenuItem } from '../../../../shared/menus.ts'
import { isAtPlace } from '../shortcuts/keyPlace.ts'
import { chooseFromBar, useAsked } from './asked.ts'

const apple = /^Mac/.test(navigator.platform)
const numberPad: Readonly<Record<string, string>> = { numadd: 'NumpadAdd', numsub: 'NumpadSubtract' }

/** Understands "CommandOrControl+Plus" as well as "Ctrl+Shift+K". */
export function matches(shortcut: string, event: KeyboardEvent): boolean {
  const keys = keysOfAccelerator(shortcut)
  const key = keys.pop() ?? ''
  const has = (name: string) => keys.includes(name)
  const [command, control] = apple ? [event.metaKey, event.ctrlKey] : [event.ctrlKey, false]
  if (command !== (has('mod') || (!apple && has('ctrl'))) || control !== (apple && has('ctrl')) || event.altKey !== has('alt')) return false
  if (numberPad[key]) return event.code === numberPad[key]
  // Whether a plus takes Shift depends on the keyboard.
  if (key === 'plus') return event.key === '+'
  return event.shiftKey === has('shift') && (event.key.toLowerCase() === key || isAtPlace(event, `key${key}`))
}

const itemsOf = (entries: readonly MenuEntry[]): MenuItem[] =>
  entries.flatMap((entry) => (entry === 'separator' ? [] : 'entries' in entry ? itemsOf(entry.entries) : [entry]))

export function listenForMenuKeys() {
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented || (!event.ctrlKey && !event.metaKey && !event.altKey && !/^F\d+$/.test(event.key))) return
    const items = itemsOf(useAsked.getState().menuBar)
    const item = items.find((one) => one.enabled && !one.shownOnly && one.shortcut && matches(one.shortcut, event))
    if (!item) return
    event.preventDefault()
    void chooseFromBar(item.id)
  })
}
