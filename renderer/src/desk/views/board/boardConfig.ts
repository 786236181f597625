// How the board of each desk is set up. It is kept with the desk's layouts, and every change is one step to undo.
import { newId } from '../../../../../shared/newId.ts'
import { isObject } from '../../../../../shared/records/common.ts'
import { api } from '../../../lib/api/index.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { deskViewer } from '../../../lib/stores/deskViewer.ts'
import { recordUndo } from '../../../lib/undo/undo.ts'

export const GROUPINGS = [
  { value: 'freeform', label: 'Freeform', icon: 'view_column' },
  { value: 'status', label: 'Status', icon: 'checklist' },
  { value: 'kind', label: 'Type', icon: 'category' },
  { value: 'color', label: 'Colour', icon: 'palette' },
  { value: 'connections', label: 'Connections', icon: 'hub' },
  { value: 'section', label: 'Sections', icon: 'dashboard' },
  { value: 'recency', label: 'Recency', icon: 'schedule' },
  { value: 'topic', label: 'Topic', icon: 'auto_awesome' },
] as const
export type Grouping = (typeof GROUPINGS)[number]['value']

export interface BoardConfig {
  groupBy: Grouping
  /** The user's own columns, for the freeform grouping. */
  columns: readonly { id: string; title: string }[]
  assign: Readonly<Record<string, string>>
  order: Readonly<Record<string, number>>
  widths: Readonly<Record<string, number>>
}

/** The key under which the core keeps it beside the layouts of devices. */
const PLACE = 'board'

const mapOf = <T>(value: unknown, fits: (one: unknown) => one is T): Record<string, T> =>
  isObject(value) ? Object.fromEntries(Object.entries(value).filter((entry): entry is [string, T] => fits(entry[1]))) : {}
const isText = (value: unknown): value is string => typeof value === 'string'
const isFigure = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

export function readBoardConfig(value: unknown): BoardConfig {
  const { groupBy, columns, assign, order, widths } = isObject(value) ? value : {}
  const own = (Array.isArray(columns) ? columns : []).flatMap((column) =>
    isObject(column) && isText(column.id) ? [{ id: column.id, title: isText(column.title) ? column.title : '' }] : [],
  )
  return {
    groupBy: GROUPINGS.find((grouping) => grouping.value === groupBy)?.value ?? 'status',
    // Without a column no card would show.
    columns: own.length ? own : [{ id: newId(), title: 'Everything' }],
    assign: mapOf(assign, isText),
    order: mapOf(order, isFigure),
    widths: mapOf(widths, isFigure),
  }
}

interface Board {
  deskId: string | null
  viewer: string
  config: BoardConfig | null
  /** It could not be read. A board drawn without it would be saved over the user's columns with the first change. */
  failed: boolean
}
export const useBoardStore = createWindowStore<Board>(() => ({ deskId: null, viewer: '', config: null, failed: false }))

export async function loadBoard(deskId: string, viewer = deskViewer()): Promise<void> {
  const before = useBoardStore.getState()
  if (before.deskId === deskId && before.viewer === viewer && !before.failed) return
  useBoardStore.setState({ deskId, viewer, config: null, failed: false })
  try {
    const layout = await api.deskLayout.load(viewer, deskId, PLACE)
    if (useBoardStore.getState().deskId === deskId) useBoardStore.setState({ config: readBoardConfig(layout?.workcentre) })
  } catch (error) {
    console.error('[board] its columns were not read', error)
    if (useBoardStore.getState().deskId === deskId) useBoardStore.setState({ failed: true })
  }
}

const write = async (deskId: string, config: BoardConfig) => {
  if (useBoardStore.getState().deskId === deskId) useBoardStore.setState({ config })
  await api.deskLayout.saveWorkcentre(deskViewer(), deskId, PLACE, config)
}

/** Shows it without saving, while something is dragged. */
export const previewBoard = (config: BoardConfig) => useBoardStore.setState({ config })

export async function changeBoard(label: string, patch: Partial<BoardConfig>, before = useBoardStore.getState().config): Promise<void> {
  const { deskId, config } = useBoardStore.getState()
  if (!deskId || !config || !before) return
  const after = { ...config, ...patch }
  await write(deskId, after)
  recordUndo({ label, undo: () => write(deskId, before), redo: () => write(deskId, after) })
}
