// Which work widgets the sidebar lists, in which of its two lists, and what can be done with each.
import { isObject } from '../../../../shared/records/common.ts'
import { newTaskListContent } from '../../../../shared/widgetContent/taskList.ts'
import { WIDGET_FILE_TYPES } from '../../../../shared/widgetFileTypes.ts'
import { addToShownDesk, typeIntoMade } from '../../desk/index.ts'
import { api } from '../../lib/api/index.ts'
import { composeMenuGroups } from '../../lib/menu/items.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WIDGET_KIND_LIST, type WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { addToDeskItem } from './appMenu.ts'

export type ListName = 'main' | 'other'
export type WidgetMenuLayout = Record<ListName, string[]>

/** Everything a desk can hold, but what only makes sense on the desk itself or has a tile among the applications. */
const elsewhere = new Set(['section', 'task-link', 'doc', 'sheet', 'slides', 'map', 'design', 'draw'])
export const menuEntries = WIDGET_KIND_LIST.filter((entry) => !entry.hideFromPicker && !elsewhere.has(entry.kind))
const usual = ['task-list', 'sticky', 'page', 'table', 'timer', 'chart']
const layoutKey = 'zv.sidebar.widgets'

export function resolveWidgetMenuLists(saved: WidgetMenuLayout | null, entries: readonly WidgetKindEntry[]) {
  const left = new Map(entries.map((entry) => [entry.kind, entry]))
  const take = (kinds: readonly string[]) =>
    kinds.flatMap((kind) => {
      const entry = left.get(kind)
      left.delete(kind)
      return entry ?? []
    })
  const main = take(saved ? saved.main : usual)
  const other = saved ? take(saved.other) : []
  return { main, other: [...other, ...left.values()] }
}

function readLayout(): WidgetMenuLayout | null {
  const stored = readStored(layoutKey)
  const kinds = (value: unknown) => (Array.isArray(value) ? value.filter((kind) => typeof kind === 'string') : [])
  return isObject(stored) ? { main: kinds(stored.main), other: kinds(stored.other) } : null
}

interface WidgetMenu {
  layout: WidgetMenuLayout | null
  /** Before another kind, or at the end of the list. */
  move(kind: string, to: ListName, before?: string): void
}

export const useWidgetMenu = createWindowStore<WidgetMenu>((set, get) => ({
  layout: readLayout(),
  move(kind, to, before) {
    if (kind === before || !menuEntries.some((entry) => entry.kind === kind)) return
    const lists = resolveWidgetMenuLists(get().layout, menuEntries)
    const without = (list: readonly WidgetKindEntry[]) => list.map((entry) => entry.kind).filter((other) => other !== kind)
    const layout = { main: without(lists.main), other: without(lists.other) }
    const at = before === undefined ? -1 : layout[to].indexOf(before)
    layout[to].splice(at < 0 ? layout[to].length : at, 0, kind)
    set({ layout })
    writeStored(layoutKey, layout)
  },
}))

const canBeFile = (kind: string) => WIDGET_FILE_TYPES.has(kind)

export function widgetKindMenuHint({ kind, hint }: Pick<WidgetKindEntry, 'kind' | 'hint'>): string {
  if (kind === 'task-list') {
    return (
      'Drag onto a desk, or right-click and Add to this desk: that desk’s tasks. ' +
      'Click: a task list of its own, saved in Files, with the same items on any desk you place it on.'
    )
  }
  const words = hint.trim().replace(/[.!?]$/, '')
  return canBeFile(kind) ? `${words}. Click for a new one in Files, or drag it onto a desk.` : `${words}. Only works on a desk.`
}

/** What a press on a kind does, as its hint says. */
export async function chooseWidgetKind(entry: WidgetKindEntry): Promise<void> {
  if (canBeFile(entry.kind)) return createWidgetFile(entry)
  if (openDeskId()) await addToShownDesk(entry)
  else showNotice({ text: `Open a desk first: “${entry.label}” only works on one.`, icon: 'info' }, 6000)
}

async function createWidgetFile({ kind, label, defaultContent }: WidgetKindEntry) {
  try {
    const content = kind === 'task-list' ? newTaskListContent([]) : defaultContent
    await typeIntoMade(kind, async () => {
      const file = await api.widgetFiles.create({ kind, content })
      useViewStore.getState().goDocument(file.id)
      return file
    })
  } catch (error) {
    console.error('[sidebar] a widget file could not be made', error)
    showNotice({ text: `The new “${label}” could not be saved. Please try again.`, icon: 'error' })
  }
}

export function widgetKindMenuItems(entry: WidgetKindEntry, list: ListName, move: WidgetMenu['move']) {
  const { kind, label } = entry
  return composeMenuGroups({
    object: [
      addToDeskItem(() => addToShownDesk(entry)),
      ...(canBeFile(kind)
        ? [{ label: `New ${label.toLowerCase()} work widget`, icon: 'note_add', onClick: () => createWidgetFile(entry) }]
        : []),
      list === 'main'
        ? { label: 'Move to Other work widgets', icon: 'south', onClick: () => move(kind, 'other') }
        : { label: 'Move to Work widgets', icon: 'north', onClick: () => move(kind, 'main') },
    ],
  })
}
