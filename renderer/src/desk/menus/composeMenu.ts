// Puts the rows of a widget's menu in order. What does not fit into the first list goes into "More actions"; what removes comes last.
import { MENU } from '../../../../shared/commands.ts'
import { type ContextMenuItem, joinMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { bodyOfKind } from '../../lib/widgetBodies.ts'
import { type DeskAction, MENU_GROUPS, type MenuContext, type MenuGroup } from './actions.ts'
import { type ArrangeGate, isArrangingBlocked } from './arrangeGate.ts'
import { coreActions } from './coreActions.ts'
import { providerRows } from './providers.ts'

/** Rows of the first list, "More actions" included. */
const TOP_LIMIT = 8
const NEVER = -1
const DEFAULT_FOLD = 3
const FIRST_EXTRA_FOLD = 1
const OPEN_PLACE = -900
const FOLDS: Readonly<Record<string, number>> = {
  'core/attention': NEVER,
  'core/rename': 0,
  'core/copy': 0,
  'core/duplicate': 0,
  'core/ask-assist': 0,
  'core/ai-assist': 2,
  'core/paste': 4,
  'core/share': 5,
  'core/save-snippet': 6,
  'core/insert-snippet': 7,
  'core/duplicate-synced': 8,
}
const GATES: Readonly<Record<string, ArrangeGate>> = {
  'core/align': 'move',
  'core/distribute': 'move',
  'core/eject': 'move',
  'core/pin': 'move',
  'core/archive': 'hide',
  'core/remove-from-desk': 'hide',
  'core/delete': 'hide',
  'core/move-to-trash': 'hide',
  'core/remove-many': 'hide',
  'section/archive': 'hide',
  'section/layout': 'move',
}
const gateOf = (id: string) => GATES[id] ?? GATES[id.split('/').slice(0, 2).join('/')]

interface Entry {
  group: MenuGroup
  priority: number
  fold: number
  row: MenuAction
}

export function toMenuRow(action: DeskAction): MenuAction | null {
  const { id, label, icon, shortcut, checked, testid, disabledReason, children, onSelect } = action
  const rows: ContextMenuItem[] = []
  for (const child of children ?? []) {
    const row = toMenuRow(child)
    if (!row) continue
    if (child.separatorBefore && rows.length) rows.push({ separator: true })
    rows.push(row)
  }
  if (children && !rows.length && !onSelect) return null
  return {
    label,
    icon,
    ...(shortcut && { shortcut }),
    ...((action.danger ?? action.group === 'destructive') && { danger: true }),
    ...(checked !== undefined && { checked }),
    testid: testid ?? `ctx-${id.replaceAll('/', '-')}`,
    ...(disabledReason && { disabled: true, hint: disabledReason }),
    ...(rows.length && { children: rows }),
    ...(onSelect && {
      onClick: () => {
        const gate = gateOf(id)
        return gate && isArrangingBlocked(gate) ? undefined : onSelect()
      },
    }),
  }
}

export function composeDeskMenu(context: MenuContext): ContextMenuItem[] {
  const entries: Entry[] = []
  let extras = 0
  const foldOfExtra = () => (extras++ ? DEFAULT_FOLD : FIRST_EXTRA_FOLD)

  const add = (action: DeskAction, extra = false) => {
    const row = toMenuRow(action)
    if (!row) return
    const { id, group = 'object', opens } = action
    const isFolded = group !== 'more' && group !== 'destructive'
    const fold = opens ? NEVER : (action.fold ?? (extra && isFolded ? foldOfExtra() : FOLDS[id]) ?? DEFAULT_FOLD)
    entries.push({ group, priority: opens ? OPEN_PLACE : (action.priority ?? 0), fold, row })
  }
  const addRow = (row: ContextMenuItem, group: MenuGroup, priority: number, fold: () => number) => {
    if (!row.separator && row.label)
      entries.push({ group: row.danger ? 'destructive' : group, priority, fold: row.danger ? 0 : fold(), row })
  }

  const { object } = context
  const { actions, suppress } = providerRows(context)
  const core = coreActions(context, suppress)
  for (const action of core.filter(({ id }) => id === 'core/attention')) add(action)

  const own = object.type === 'widget' ? (bodyOfKind(object.widget.kind)?.menuRows?.(object.widget) ?? []) : []
  for (const [index, row] of [...context.headerExtras, ...own].entries()) {
    if (!row.separator && row.label === MENU.moreActions.label && row.children) {
      for (const child of row.children) addRow(child, 'more', 50 + index, () => DEFAULT_FOLD)
    } else addRow(row, 'object', -100 + index, foldOfExtra)
  }
  const provided = actions.toSorted((a, b) => (a.priority ?? 0) - (b.priority ?? 0))
  for (const action of [...context.contributions, ...provided]) add(action, true)
  for (const action of core) if (action.id !== 'core/attention') add(action)

  const order = (a: Entry, b: Entry) => MENU_GROUPS.indexOf(a.group) - MENU_GROUPS.indexOf(b.group) || a.priority - b.priority
  const sorted = entries.toSorted(order)
  const top = sorted.filter(({ group }) => group !== 'more' && group !== 'destructive')
  const more = sorted.filter(({ group }) => group === 'more')
  const last = sorted.filter(({ group }) => group === 'destructive')

  const folded: Entry[] = []
  while (top.length + (more.length || folded.length ? 1 : 0) > TOP_LIMIT) {
    // Of two that would go equally well, the later one goes.
    const highest = Math.max(...top.map(({ fold }) => fold))
    if (highest === NEVER) break
    folded.push(
      ...top.splice(
        top.findLastIndex(({ fold }) => fold === highest),
        1,
      ),
    )
  }
  const rowsOf = (list: readonly Entry[]) => list.map(({ row }) => row)
  const overflow = joinMenuGroups([rowsOf(folded.sort(order)), rowsOf(more)])
  const further: ContextMenuItem[] =
    overflow.length > 1 ? [{ label: MENU.moreActions.label, icon: 'more_horiz', testid: 'ctx-more-actions', children: overflow }] : overflow
  const groups = MENU_GROUPS.map((group) => rowsOf(top.filter((entry) => entry.group === group)))
  return joinMenuGroups([...groups, further, rowsOf(last)])
}
