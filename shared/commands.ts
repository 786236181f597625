// The one catalogue of commands that stand in more than one menu, with their keys as labels and as accelerators.

export interface MenuCommand {
  label: string
  /** Modifiers first, the key last. */
  keys?: readonly string[]
  /** For Windows and Linux, where they differ. */
  otherKeys?: readonly string[]
  icon?: string
}

export const MENU = {
  undo: { label: 'Undo', keys: ['mod', 'z'] },
  redo: { label: 'Redo', keys: ['shift', 'mod', 'z'] },
  cut: { label: 'Cut', keys: ['mod', 'x'], icon: 'content_cut' },
  copy: { label: 'Copy', keys: ['mod', 'c'], icon: 'content_copy' },
  paste: { label: 'Paste', keys: ['mod', 'v'], icon: 'content_paste' },
  pasteAsPlainText: { label: 'Paste as plain text', keys: ['alt', 'shift', 'mod', 'v'], otherKeys: ['shift', 'mod', 'v'] },
  pasteInPlace: { label: 'Paste in place', keys: ['shift', 'mod', 'v'] },
  duplicate: { label: 'Duplicate', keys: ['mod', 'd'], icon: 'control_point_duplicate' },
  delete: { label: 'Delete', keys: ['backspace'], icon: 'delete' },
  selectAll: { label: 'Select all', keys: ['mod', 'a'], icon: 'select_all' },
  find: { label: 'Find…', keys: ['mod', 'f'] },
  findAndReplace: { label: 'Find and replace…', keys: ['shift', 'mod', 'h'] },
  saveAsSnippet: { label: 'Save selection as snippet…', icon: 'bookmark_add' },
  clearFormatting: { label: 'Clear formatting', keys: ['mod', '\\'], icon: 'format_clear' },
  insertSnippet: { label: 'Insert snippet…', icon: 'bookmarks' },
  workWidgetFromDesk: { label: 'Work widget from a desk…' },
  meeting: { label: 'Meeting' },
  bringToFront: { label: 'Bring to front', keys: ['shift', 'mod', ']'], icon: 'flip_to_front' },
  sendToBack: { label: 'Send to back', keys: ['shift', 'mod', '['], icon: 'flip_to_back' },
  group: { label: 'Group', keys: ['mod', 'g'], icon: 'link' },
  ungroup: { label: 'Ungroup', keys: ['shift', 'mod', 'g'], icon: 'link_off' },
  askAssist: { label: 'Ask OmbrixAssist' },
  askAssistAboutThis: { label: 'Ask OmbrixAssist about this', icon: 'auto_awesome' },
  addToFocus: { label: 'Add to Focus…' },
  moreActions: { label: 'More actions' },
  makeCopy: { label: 'Make a copy' },
  rename: { label: 'Rename' },
  versionHistory: { label: 'Version history' },
  download: { label: 'Download' },
  print: { label: 'Print…', keys: ['mod', 'p'] },
  moveToTrash: { label: 'Move to Trash', icon: 'delete' },
  keyboardShortcuts: { label: 'Keyboard shortcuts', keys: ['mod', '/'] },
  copyLink: { label: 'Copy link' },
  share: { label: 'Share…' },
  open: { label: 'Open', icon: 'open_in_new' },
  archive: { label: 'Archive' },
  addToThisDesk: { label: 'Add to this desk', keys: ['mod', 'enter'] },
  makeThisADesk: { label: 'Make this a desk…' },
  duplicateKeepSynced: { label: 'Duplicate, keep synced' },
  shareWithTeam: { label: 'Share with team or group…' },
  pinTab: { label: 'Pin tab' },
  unpinTab: { label: 'Unpin tab' },
  closeTab: { label: 'Close tab' },
  closeOtherTabs: { label: 'Close other tabs' },
  closeAllTabs: { label: 'Close all tabs' },
} as const satisfies Record<string, MenuCommand>

export type CommandId = keyof typeof MENU

const onMac = (platform: string) => platform === 'darwin' || platform === 'mac'

export const MAC_ORDER = ['ctrl', 'alt', 'shift', 'mod'] as const
export const MAC_GLYPH = { ctrl: '⌃', alt: '⌥', shift: '⇧', mod: '⌘' } as const
export const OTHER_ORDER = ['mod', 'ctrl', 'alt', 'shift'] as const
export const OTHER_NAME = { mod: 'Ctrl', ctrl: 'Ctrl', alt: 'Alt', shift: 'Shift' } as const

interface KeyNames {
  mac: string
  other: string
  accelerator: string
}

export const KEY_GLYPH: Readonly<Record<string, KeyNames>> = {
  backspace: { mac: '⌫', other: 'Backspace', accelerator: 'Backspace' },
  delete: { mac: '⌦', other: 'Del', accelerator: 'Delete' },
  enter: { mac: '↩', other: 'Enter', accelerator: 'Enter' },
  escape: { mac: '⎋', other: 'Esc', accelerator: 'Escape' },
  tab: { mac: '⇥', other: 'Tab', accelerator: 'Tab' },
  left: { mac: '←', other: 'Left', accelerator: 'Left' },
  right: { mac: '→', other: 'Right', accelerator: 'Right' },
  up: { mac: '↑', other: 'Up', accelerator: 'Up' },
  down: { mac: '↓', other: 'Down', accelerator: 'Down' },
  space: { mac: 'Space', other: 'Space', accelerator: 'Space' },
  plus: { mac: '+', other: '+', accelerator: 'Plus' },
  minus: { mac: '−', other: '-', accelerator: '-' },
  pageup: { mac: 'Page Up', other: 'Page Up', accelerator: 'PageUp' },
  pagedown: { mac: 'Page Down', other: 'Page Down', accelerator: 'PageDown' },
  home: { mac: 'Home', other: 'Home', accelerator: 'Home' },
  end: { mac: 'End', other: 'End', accelerator: 'End' },
}

function keyName(key: string, naming: keyof KeyNames): string {
  const name = key.toLowerCase()
  if (Object.hasOwn(KEY_GLYPH, name)) return KEY_GLYPH[name]?.[naming] ?? key
  return [...key].length === 1 || /^f\d+$/.test(key) ? key.toUpperCase() : key
}

export function actionKeys(entry: MenuCommand, platform: string): readonly string[] | undefined {
  return onMac(platform) ? entry.keys : (entry.otherKeys ?? entry.keys)
}

/** "⇧⌘Z" or "Ctrl+Shift+Z". */
export function shortcutLabel(keys: readonly string[], platform: string): string {
  const key = keys.at(-1)
  if (key === undefined) return ''
  const held = keys.slice(0, -1)
  if (onMac(platform)) {
    const glyphs = MAC_ORDER.filter((name) => held.includes(name)).map((name) => MAC_GLYPH[name])
    return glyphs.join('') + keyName(key, 'mac')
  }
  const names = OTHER_ORDER.filter((name) => held.includes(name)).map((name) => OTHER_NAME[name])
  return [...new Set<string>(names), keyName(key, 'other')].join('+')
}

/** The shortcut of a catalogue command as its menu row shows it; empty when it has none. */
export function shortcutOf(id: CommandId, platform: string): string {
  const keys = actionKeys(MENU[id], platform)
  return keys ? shortcutLabel(keys, platform) : ''
}

const ACCELERATOR_MODIFIER: Readonly<Record<string, string>> = { mod: 'CommandOrControl', ctrl: 'Control', alt: 'Alt', shift: 'Shift' }

/** "Shift+CommandOrControl+Z": what the system's own menus understand. Modifiers keep the order given. */
export function acceleratorFor(keys: readonly string[]): string {
  const key = keys.at(-1)
  if (key === undefined) return ''
  return [...keys.slice(0, -1).map((name) => ACCELERATOR_MODIFIER[name] ?? name), keyName(key, 'accelerator')].join('+')
}

export function acceleratorOf(id: CommandId, platform: string): string | undefined {
  const keys = actionKeys(MENU[id], platform)
  return keys && acceleratorFor(keys)
}

/** The key list that an accelerator was written from; also understands "Ctrl", "Cmd" and "CmdOrCtrl". */
export function keysOfAccelerator(accelerator: string): string[] {
  const parts = accelerator.split(/\+(?!$)/)
  const key = parts.pop() ?? ''
  const modifiers = parts.map((part) => {
    const name = part.toLowerCase()
    if (/^(cmdorctrl|commandorcontrol|cmd|command)$/.test(name)) return 'mod'
    return name === 'control' ? 'ctrl' : name === 'option' ? 'alt' : name
  })
  return [...modifiers, key.toLowerCase()]
}

export interface EditableFieldContext {
  hasSelection: boolean
  canPaste: boolean
  isEditable: boolean
  assistantOffered: boolean
}

export interface EditableFieldItem {
  id: CommandId
  label: string
  shortcut: string
  enabled: boolean
  /** Why a row is disabled. */
  hint?: string
  separatorBefore: boolean
}

/** The standard menu of a text field. */
export function editableFieldItems(context: EditableFieldContext, platform: string): EditableFieldItem[] {
  const { hasSelection, canPaste, isEditable, assistantOffered } = context
  const items: EditableFieldItem[] = []
  const add = (id: CommandId, enabled = true, hint = '', separatorBefore = false) =>
    items.push({
      id,
      label: MENU[id].label,
      shortcut: shortcutOf(id, platform),
      enabled,
      ...(!enabled && hint && { hint }),
      separatorBefore,
    })

  if (isEditable) add('cut', hasSelection, 'Select some text first')
  add('copy', hasSelection, 'Select some text first')
  if (isEditable) {
    add('paste', canPaste, 'Nothing to paste')
    add('pasteAsPlainText', canPaste, 'Nothing to paste')
  }
  add('selectAll', true, '', true)
  if (assistantOffered && hasSelection) {
    add('askAssistAboutThis', true, '', true)
    add('saveAsSnippet')
  }
  return items
}
