// The menu of the empty desk.
import { MENU, shortcutLabel, shortcutOf } from '../../../../shared/commands.ts'
import { type ContextMenuItem, joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { quickAddKeyOf } from '../../lib/shortcuts/quickAddKeys.ts'
import { isKindReady } from '../../lib/widgetBodies.ts'
import {
  findWidgetKind,
  groupWidgetKindsByCategory,
  isAdvancedWidgetKind,
  type WidgetCategory,
  type WidgetKindEntry,
} from '../../lib/widgetKinds.ts'

const CATEGORY_ICONS: Readonly<Record<WidgetCategory, string>> = {
  Notes: 'sticky_note_2',
  Web: 'public',
  Files: 'folder',
  Tools: 'build',
  Comms: 'forum',
  Layout: 'dashboard',
}

/** What a desk mostly needs, in the order in which people reach for it. */
const USUAL = ['sticky', 'note', 'page', 'task-list', 'table', 'webview', 'file', 'doc', 'timer', 'section']

type Add = (entry: WidgetKindEntry) => unknown
const rowOf =
  (add: Add) =>
  (entry: WidgetKindEntry): MenuAction => ({
    label: entry.label,
    icon: entry.icon,
    entity: { kind: 'widget', id: entry.kind },
    shortcut: quickAddKeyOf(entry.kind) || undefined,
    testid: `canvas-ctx-add-${entry.kind}`,
    onClick: () => add(entry),
  })

/** For the desk's "+": the usual kinds at once, all others below. */
export function buildQuickAddMenu(add: Add): ContextMenuItem[] {
  const usual = USUAL.flatMap((kind) => (isKindReady(kind) && findWidgetKind(kind)) || [])
  const { children = [] } = buildAddObjectMenu(add)
  return joinMenuGroups([usual.map(rowOf(add)), [{ label: 'All work widgets', icon: 'widgets', testid: 'desk-add-all', children }]])
}

export function buildAddObjectMenu(add: Add): MenuAction {
  const row = rowOf(add)
  const groups = [...groupWidgetKindsByCategory()].map(
    ([category, entries]) => [category, entries.filter(({ kind }) => isKindReady(kind))] as const,
  )
  const children: MenuAction[] = []
  for (const [category, entries] of groups) {
    const usual = entries.filter(({ kind }) => !isAdvancedWidgetKind(kind))
    if (usual.length) children.push({ label: category, icon: CATEGORY_ICONS[category], children: usual.map(row) })
  }
  const advanced = groups.flatMap(([, entries]) => entries.filter(({ kind }) => isAdvancedWidgetKind(kind)))
  if (advanced.length) children.push({ label: 'Advanced', icon: 'tune', children: advanced.map(row) })
  return { label: 'Add object', icon: 'add', testid: 'canvas-ctx-add-object', children }
}

export interface CanvasMenuHandlers {
  addObject: MenuAction
  onPaste: () => unknown
  onInsertSnippet?: () => unknown
  /** Absent when nothing can be selected. */
  onSelectAll?: () => unknown
  onFitAll: () => unknown
  onResetView: () => unknown
  onGroupByType: () => unknown
  onStackByType: () => unknown
  customLayout: boolean
  onToggleCustomLayout: () => unknown
  onBringCopy: () => unknown
}

export function buildCanvasMenu(handlers: CanvasMenuHandlers, platform: string): ContextMenuItem[] {
  const { addObject, onInsertSnippet, onSelectAll, customLayout } = handlers
  // On a Mac the system hides the application with this chord.
  const home = platform === 'darwin' ? undefined : shortcutLabel(['mod', 'h'], platform)
  return joinMenuGroups([
    [
      {
        label: 'Paste',
        icon: 'content_paste',
        shortcut: shortcutOf('paste', platform),
        testid: 'canvas-ctx-paste',
        onClick: handlers.onPaste,
      },
      ...(onInsertSnippet
        ? [{ label: MENU.insertSnippet.label, icon: 'bookmarks', testid: 'canvas-ctx-insert-snippet', onClick: onInsertSnippet }]
        : []),
    ],
    [addObject, { label: 'Bring a synced copy…', icon: 'add_link', testid: 'canvas-ctx-bring-copy', onClick: handlers.onBringCopy }],
    [
      {
        label: MENU.selectAll.label,
        icon: 'select_all',
        shortcut: shortcutOf('selectAll', platform),
        testid: 'canvas-ctx-select-all',
        onClick: onSelectAll,
        ...(!onSelectAll && { disabled: true, hint: 'Nothing on this desk to select' }),
      },
    ],
    [
      { label: 'Home — fit all to view', icon: 'home', shortcut: home, testid: 'canvas-ctx-home', onClick: handlers.onFitAll },
      {
        label: 'Reset view',
        icon: 'center_focus_strong',
        shortcut: shortcutLabel(['mod', '0'], platform),
        testid: 'canvas-ctx-reset-view',
        onClick: handlers.onResetView,
      },
      {
        label: 'Auto-arrange',
        icon: 'view_module',
        testid: 'canvas-ctx-arrange',
        children: [
          { label: 'Group by type', icon: 'workspaces', testid: 'canvas-ctx-group', onClick: handlers.onGroupByType },
          { label: 'Stack by type', icon: 'layers', testid: 'canvas-ctx-stack', onClick: handlers.onStackByType },
        ],
      },
      {
        label: 'Customise this device’s layout',
        checked: customLayout,
        testid: 'canvas-ctx-custom-layout',
        onClick: handlers.onToggleCustomLayout,
      },
    ],
  ])
}
