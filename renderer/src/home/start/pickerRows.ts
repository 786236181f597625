// What an "@" in the start box offers: the user's places by name, the pages, and what the search finds.
import type { Node } from '../../../../shared/records/node.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { rankWidgetsByTitle } from '../../../../shared/webAddress/addressIntents.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { isFocusCaptureQuery, parseFocusCapture } from '../../workItems/index.ts'

const ALL_PAGES = [
  { id: 'tasks', title: 'Tasks' },
  { id: 'calendar', title: 'Calendar' },
  { id: 'files', title: 'Files' },
  { id: 'vault', title: 'OmbrixVault' },
] as const
/** Without the ones that this build does not have. */
export const startPages = () => ALL_PAGES.filter(({ id }) => id !== 'vault' || hasScreen(id))

const LOOKS = {
  task: ['Desk', 'desk'],
  folder: ['Room', 'folder'],
  widget: ['Work widget', 'widgets'],
  'table-row': ['Table', 'table_chart'],
  document: ['Document', 'description'],
  file: ['File', 'draft'],
  knowledge: ['OmbrixBrain', 'neurology'],
  page: ['Page', 'arrow_forward'],
} as const
export type PickerType = keyof typeof LOOKS

export interface PickerRow {
  key: string
  type: PickerType
  id: string
  title: string
  hint: string
  icon: string
  taskId?: string | null
}
export const CAPTURE_KEY = 'capture:attention'
const captureRow: PickerRow = {
  key: CAPTURE_KEY,
  type: 'page',
  id: 'attention-capture',
  title: 'focus',
  hint: 'Capture — Tab to arm',
  icon: 'notifications',
}
const MOST = 8
const MOST_HITS = 10

const rowOf = (type: PickerType, id: string, title: string, taskId?: string | null): PickerRow => {
  const [hint, icon] = LOOKS[type]
  return { key: `${type}:${id}`, type, id, title, hint, icon, ...(taskId && { taskId }) }
}

/** What stands behind the last "@", when that begins a word. Null as well once a capture has its text. */
export function mentionQuery(text: string): string | null {
  const at = text.lastIndexOf('@')
  if (at < 0 || (at > 0 && !/\s/.test(text[at - 1] ?? ''))) return null
  return parseFocusCapture(text).captureText ? null : text.slice(at + 1)
}

export function localRows(query: string, nodes: readonly Pick<Node, 'id' | 'kind' | 'title' | 'archived'>[]): PickerRow[] {
  const wanted = query.trim().toLowerCase()
  const capture = isFocusCaptureQuery(query) ? [captureRow] : []
  const rows: PickerRow[] = []
  for (const { id, kind, title, archived } of nodes) {
    if (archived || (kind !== 'task' && kind !== 'folder')) continue
    if (!wanted && rows.length === MOST) break
    // Not the other way round: a title that merely occurs in a longer sentence is not meant by it.
    if (title.toLowerCase().includes(wanted)) rows.push(rowOf(kind, id, title || 'Untitled'))
  }
  rows.push(
    ...startPages()
      .filter(({ title }) => title.toLowerCase().includes(wanted))
      .map(({ id, title }) => rowOf('page', id, title)),
  )
  return [...capture, ...(wanted ? rankWidgetsByTitle(query, rows, MOST) : rows)].slice(0, MOST)
}

const isAdmitted = (type: string): type is PickerType => type !== 'page' && Object.hasOwn(LOOKS, type)

export const hitRows = (hits: readonly SearchHit[], query: string): PickerRow[] =>
  hits
    .flatMap(({ type, id, title, taskId }) => (isAdmitted(type) ? [rowOf(type, id, title || 'Untitled', taskId)] : []))
    .filter(({ title }) => title.toLowerCase().includes(query.trim().toLowerCase()))
    .slice(0, MOST_HITS)

export function mergeRows(local: readonly PickerRow[], found: readonly PickerRow[]): PickerRow[] {
  const known = new Set(local.map(({ key }) => key))
  return [...local, ...found.filter(({ key }) => !known.has(key) && known.add(key))].slice(0, MOST)
}
