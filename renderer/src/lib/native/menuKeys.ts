// Shortcuts written in the menu bar act without the menu being open.
import { chooseFromBar, type MenuEntry, type MenuItem, useAsked } from './asked.ts'

const apple = /^Mac/.test(navigator.platform)
const commandKeys = new Set(['ctrl', 'control', 'cmd', 'command', 'cmdorctrl', 'commandorcontrol'])

/** Understands "Ctrl+Shift+K" and "CmdOrCtrl+,". */
export function matches(shortcut: string, event: KeyboardEvent): boolean {
  const parts = shortcut.toLowerCase().split(/\+(?!$)/)
  const key = parts.pop() ?? ''
  const has = (...names: string[]) => parts.some((part) => names.includes(part))
  const command = parts.some((part) => commandKeys.has(part))
  return (
    (apple ? event.metaKey : event.ctrlKey) === command &&
    event.shiftKey === has('shift') &&
    event.altKey === has('alt', 'option') &&
    (event.key.toLowerCase() === key || event.code.toLowerCase() === `key${key}`)
  )
}

const itemsOf = (entries: readonly MenuEntry[]): MenuItem[] =>
  entries.flatMap((entry) => (entry === 'separator' ? [] : 'entries' in entry ? itemsOf(entry.entries) : [entry]))

export function listenForMenuKeys() {
  addEventListener('keydown', (event) => {
    if (event.defaultPrevented || (!event.ctrlKey && !event.metaKey && !event.altKey && !/^F\d+$/.test(event.key))) return
    const item = itemsOf(useAsked.getState().menuBar).find((one) => one.enabled && one.shortcut && matches(one.shortcut, event))
    if (!item) return
    event.preventDefault()
    void chooseFromBar(item.id)
  })
}
