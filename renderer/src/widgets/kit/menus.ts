// Menus of widget parts: a column, a button, a branch, a page. Each body says what stands there and what its rows do.
import { type CommandId, MENU, shortcutOf } from '../../../../shared/commands.ts'
import { FIELD_TYPE_CHOICES } from '../../../../shared/fieldTypes.ts'
import type { FieldType } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { type ContextMenuItem, joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'

const command = (id: CommandId, onClick: () => unknown, more: Partial<MenuAction> = {}): MenuAction => {
  const { label, icon } = MENU[id] as { label: string; icon?: string }
  return { label, icon, shortcut: shortcutOf(id, api.platform) || undefined, onClick, ...more }
}
/** Disabled, with the reason in place of the shortcut. */
const unless = (reason: string | false): Partial<MenuAction> => (reason ? { disabled: true, hint: reason } : {})

export interface TableColumnHandlers {
  insert(side: 'left' | 'right', type: FieldType): unknown
  move(side: 'left' | 'right'): unknown
  edit(): unknown
  groupByThis(): unknown
  remove(): unknown
}

export function buildTableColumnMenu(
  column: { index: number; columnCount: number; groupable: boolean; groupedByThis: boolean },
  handlers: TableColumnHandlers,
): ContextMenuItem[] {
  const { index, columnCount, groupable, groupedByThis } = column
  const types = (side: 'left' | 'right'): MenuAction[] =>
    FIELD_TYPE_CHOICES.map(({ type, label, icon }) => ({ label, icon, onClick: () => handlers.insert(side, type) }))
  return joinMenuGroups([
    [
      { label: 'Insert column left', icon: 'add_column_left', children: types('left') },
      { label: 'Insert column right', icon: 'add_column_right', children: types('right') },
      {
        label: 'Move column left',
        icon: 'arrow_back',
        onClick: () => handlers.move('left'),
        ...unless(index === 0 && 'Already the first column'),
      },
      {
        label: 'Move column right',
        icon: 'arrow_forward',
        onClick: () => handlers.move('right'),
        ...unless(index >= columnCount - 1 && 'Already the last column'),
      },
      { label: 'Edit column…', icon: 'edit', onClick: handlers.edit },
      ...(groupable
        ? [{ label: 'Group rows by this column', icon: 'account_tree', checked: groupedByThis, onClick: handlers.groupByThis }]
        : []),
    ],
    [
      {
        label: 'Delete column',
        icon: 'delete',
        danger: true,
        onClick: handlers.remove,
        ...unless(columnCount <= 1 && 'A table needs at least one column'),
      },
    ],
  ])
}

export type TapBoardButtonHandlers = Record<
  'configure' | 'addButton' | 'addFolder' | 'cut' | 'copy' | 'paste' | 'duplicate' | 'remove',
  () => unknown
>

export function buildTapBoardButtonMenu(
  { hasButton, hasClipboard }: { hasButton: boolean; hasClipboard: boolean },
  handlers: TapBoardButtonHandlers,
): ContextMenuItem[] {
  const paste = command('paste', handlers.paste, unless(!hasClipboard && 'Cut or copy a button first'))
  if (!hasButton) {
    return joinMenuGroups([
      [
        { label: 'Add button…', icon: 'add', onClick: handlers.addButton },
        { label: 'New folder here', icon: 'create_new_folder', onClick: handlers.addFolder },
      ],
      [paste],
    ])
  }
  return joinMenuGroups([
    [{ label: 'Configure…', icon: 'tune', onClick: handlers.configure }],
    [command('cut', handlers.cut), command('copy', handlers.copy), paste, command('duplicate', handlers.duplicate)],
    [command('delete', handlers.remove, { danger: true })],
  ])
}

export type TapBoardDeckHandlers = Record<
  'toggleEditing' | 'copyJson' | 'exportFile' | 'importFile' | 'askPermission' | 'reset',
  () => unknown
>

export const buildTapBoardDeckMenu = ({ editing }: { editing: boolean }, handlers: TapBoardDeckHandlers): ContextMenuItem[] =>
  joinMenuGroups([
    [
      { label: 'Edit buttons', icon: 'edit', checked: editing, onClick: handlers.toggleEditing },
      { label: 'Copy deck JSON', icon: 'data_object', onClick: handlers.copyJson },
      { label: 'Export deck to file…', icon: 'download', onClick: handlers.exportFile },
      { label: 'Import deck from file…', icon: 'upload', onClick: handlers.importFile },
      { label: 'Accessibility permission…', icon: 'accessibility_new', onClick: handlers.askPermission },
    ],
    [{ label: 'Reset deck…', icon: 'restart_alt', danger: true, onClick: handlers.reset }],
  ])

export interface MindMapNodeState {
  /** Suggested, and not yet accepted. */
  pending: boolean
  isRoot: boolean
  isViewRoot: boolean
  busy: boolean
}
export type MindMapNodeHandlers = Record<'accept' | 'reject' | 'addChild' | 'addSibling' | 'zoomIn' | 'expand' | 'remove', () => unknown>

export function buildMindMapNodeMenu(node: MindMapNodeState, handlers: MindMapNodeHandlers): ContextMenuItem[] {
  if (node.pending) {
    return [
      { label: 'Accept', icon: 'check', onClick: handlers.accept },
      { label: 'Reject', icon: 'close', onClick: handlers.reject },
    ]
  }
  const rows: MenuAction[] = [{ label: 'Add child', icon: 'subdirectory_arrow_right', onClick: handlers.addChild }]
  if (!node.isRoot) rows.push({ label: 'Add sibling', icon: 'add', onClick: handlers.addSibling })
  if (!node.isViewRoot) rows.push({ label: 'Zoom into this branch', icon: 'center_focus_strong', onClick: handlers.zoomIn })
  rows.push({
    label: 'Expand with AI',
    icon: 'auto_awesome',
    onClick: handlers.expand,
    ...unless(node.busy && 'Already working on this map'),
  })
  return joinMenuGroups([rows, node.isRoot ? [] : [command('delete', handlers.remove, { danger: true })]])
}

export interface WebViewHandlers extends Record<'openFull' | 'reload' | 'changeUrl' | 'pinToApps', () => unknown> {
  toggleNotifications?: () => unknown
}

export function buildWebViewMenu(
  { hasUrl, boundToApp, notificationsAllowed }: { hasUrl: boolean; boundToApp: boolean; notificationsAllowed?: boolean | null },
  handlers: WebViewHandlers,
): ContextMenuItem[] {
  const { toggleNotifications } = handlers
  const isOwnSite = hasUrl && !boundToApp
  return [
    ...(hasUrl ? [{ label: 'Open full screen', icon: 'fullscreen', onClick: handlers.openFull }] : []),
    { label: 'Reload', icon: 'refresh', onClick: handlers.reload, ...unless(!hasUrl && 'There is no address yet') },
    { label: 'Change URL…', icon: 'link', onClick: handlers.changeUrl },
    ...(isOwnSite ? [{ label: 'Pin to Apps', icon: 'push_pin', onClick: handlers.pinToApps }] : []),
    ...(isOwnSite && toggleNotifications && typeof notificationsAllowed === 'boolean'
      ? [{ label: 'Notifications from this site', icon: 'notifications', checked: notificationsAllowed, onClick: toggleNotifications }]
      : []),
  ]
}

export interface CustomWidgetState {
  built: boolean
  /** It may reach the internet. */
  net: boolean
  /** It may change things. */
  acts: boolean
  showSource: boolean
  hasHistory: boolean
}
export type CustomWidgetHandlers = Record<
  'describe' | 'change' | 'toggleNet' | 'toggleActs' | 'toggleSource' | 'revert' | 'save' | 'openMine' | 'startOver',
  () => unknown
>

export function buildCustomWidgetMenu(state: CustomWidgetState, handlers: CustomWidgetHandlers): ContextMenuItem[] {
  const mine: MenuAction = { label: 'My work widgets…', icon: 'widgets', onClick: handlers.openMine }
  if (!state.built) return [mine]
  const children = joinMenuGroups([
    [
      { label: 'Internet access', icon: 'public', checked: state.net, onClick: handlers.toggleNet },
      { label: 'Let this work widget make changes', icon: 'edit', checked: state.acts, onClick: handlers.toggleActs },
      { label: 'Show source', icon: 'code', checked: state.showSource, onClick: handlers.toggleSource },
    ],
    state.hasHistory ? [{ label: 'Revert to previous version', icon: 'history', onClick: handlers.revert }] : [],
    [{ label: 'Save to my work widgets…', icon: 'bookmark_add', onClick: handlers.save }, mine],
  ])
  return joinMenuGroups([
    [
      { label: 'Change what it does…', icon: 'auto_awesome', onClick: handlers.describe },
      { label: 'Change this work widget…', icon: 'edit', onClick: handlers.change },
      { label: MENU.moreActions.label, icon: 'more_horiz', children },
    ],
    [{ label: 'Start over…', icon: 'restart_alt', danger: true, onClick: handlers.startOver }],
  ])
}
