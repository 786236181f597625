// What the menus of the core are put together from.
import { acceleratorOf, type CommandId, editableFieldItems } from '../../shared/commands.ts'
import type { MenuEntry, MenuItem, Submenu } from '../../shared/menus.ts'
import type { MenuClick } from '../platform/contract.ts'

export type Group = readonly MenuEntry[]

/** One separator between groups; empty groups vanish. */
export const joinGroups = (groups: readonly Group[]): MenuEntry[] =>
  groups.filter((group) => group.length).flatMap((group, index) => (index ? ['separator' as const, ...group] : group))

export const item = (id: string, label: string, more: Partial<MenuItem> = {}): MenuItem => ({ id, label, enabled: true, ...more })
export const submenu = (label: string, groups: readonly Group[]): Submenu => ({ label, entries: joinGroups(groups) })

const icons: Readonly<Record<string, string>> = {
  cut: 'content_cut',
  copy: 'content_copy',
  paste: 'content_paste',
  'paste-plain': 'content_paste_go',
  'select-all': 'select_all',
  'ask-assist': 'auto_awesome',
  'save-snippet': 'bookmark_add',
  'add-to-dictionary': 'book',
  'open-link': 'open_in_new',
  'open-link-widget': 'add_to_queue',
  'open-link-external': 'public',
  'save-image': 'download',
  'copy-link': 'link',
  'copy-image': 'image',
  'copy-image-address': 'link',
  'copy-video-address': 'link',
  back: 'arrow_back',
  forward: 'arrow_forward',
  reload: 'refresh',
  'more-desk': 'more_horiz',
}

/** For menus at the pointer; those of the menu bar have none. */
export const withIcons = (entries: readonly MenuEntry[]): MenuEntry[] =>
  entries.map((entry) => {
    if (entry === 'separator') return entry
    if ('entries' in entry) return { ...entry, icon: entry.label.startsWith('Add ') ? 'desktop_windows' : 'auto_awesome' }
    return icons[entry.id] ? { ...entry, icon: icons[entry.id] } : entry
  })

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address)
export const hasText = (text: string) => text.trim() !== ''

/** The ids of text commands in the menus of the core. */
export const TEXT_FIELD_ACTION = {
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  pasteAsPlainText: 'paste-plain',
  selectAll: 'select-all',
  askAssistAboutThis: 'ask-assist',
  saveAsSnippet: 'save-snippet',
} as const satisfies Partial<Record<CommandId, string>>

const flags: Partial<Record<CommandId, keyof MenuClick['can']>> = {
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  pasteAsPlainText: 'paste',
  selectAll: 'selectAll',
}

export interface TextOptions {
  platform: string
  assist: boolean
  snippet: boolean
  selectAll: boolean
}

export function spellingGroup({ misspelled, suggestions }: MenuClick): Group {
  const words = suggestions.slice(0, 5).map((word) => item(`spelling:${word}`, word))
  return misspelled ? [...words, item('add-to-dictionary', 'Add to dictionary')] : words
}

export function textFieldGroups(click: MenuClick, options: TextOptions): Group[] {
  const { platform, assist, snippet, selectAll } = options
  const context = {
    // A picture has no words.
    hasSelection: hasText(click.selection) || (!click.selection && click.can.copy),
    canPaste: click.can.paste,
    isEditable: click.editable,
    assistantOffered: assist || snippet,
  }
  const left: Partial<Record<CommandId, boolean>> = { selectAll, askAssistAboutThis: assist, saveAsSnippet: snippet }
  const groups: MenuItem[][] = [[]]
  for (const row of editableFieldItems(context, platform)) {
    if (left[row.id] === false) continue
    if (row.separatorBefore && groups.at(-1)?.length) groups.push([])
    const flag = flags[row.id]
    const enabled = row.enabled && (!flag || click.can[flag])
    const why = row.hint ?? (row.id === 'selectAll' ? 'Nothing to select' : 'Not available here')
    groups.at(-1)?.push(
      item(TEXT_FIELD_ACTION[row.id as keyof typeof TEXT_FIELD_ACTION], row.label, {
        enabled,
        ...(row.shortcut && { shortcut: acceleratorOf(row.id, platform) }),
        ...(!enabled && { hint: why }),
      }),
    )
  }
  return groups.filter((group) => group.length)
}
