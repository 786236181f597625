// The core's menu entries as rows of the window's menu.
import { keysOfAccelerator, shortcutLabel } from '../../../../shared/commands.ts'
import type { MenuEntry } from '../../../../shared/menus.ts'
import { api } from '../api/index.ts'
import type { ContextMenuItem } from '../menu/items.ts'

export const toMenuItems = (entries: readonly MenuEntry[], choose: (id: string) => void): ContextMenuItem[] =>
  entries.flatMap((entry): ContextMenuItem[] => {
    if (entry === 'separator') return [{ separator: true }]
    if ('entries' in entry) return [{ label: entry.label, icon: entry.icon, children: toMenuItems(entry.entries, choose) }]
    if (entry.hidden) return []
    const { id, label, icon, enabled, shortcut, hint } = entry
    return [
      {
        label,
        icon,
        shortcut: shortcut && shortcutLabel(keysOfAccelerator(shortcut), api.platform),
        hint,
        disabled: !enabled,
        testid: `menu-${id}`,
        onClick: () => choose(id),
      },
    ]
  })
