// How a result of the search is shown, and where it leads.
import type { Node } from '../../../../shared/records/node.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { api } from '../api/index.ts'
import type { Tone } from '../kit/tones.ts'
import { useNodeStore } from '../stores/nodes.ts'
import { useWorkItemStore } from '../stores/workItems.ts'
import { hasScreen } from '../view/screen.ts'
import { useViewStore } from '../view/viewStore.ts'
import type { ViewKind } from '../view/views.ts'
import { openFocusItem } from './focusItem.ts'
import { showOnDesk } from './showOnDesk.ts'

const LOOKS: Readonly<Record<Exclude<SearchHit['type'], 'folder' | 'task'>, readonly [icon: string, label: string]>> = {
  widget: ['widgets', 'On a desk'],
  'table-row': ['table_chart', 'Table'],
  document: ['description', 'Document'],
  file: ['draft', 'File'],
  knowledge: ['neurology', 'OmbrixBrain'],
  event: ['calendar_month', 'Calendar'],
  meeting: ['video_call', 'Meeting'],
  sign: ['draw', 'Signature'],
  mail: ['mail', 'Email'],
  'work-item': ['notifications', 'Focus'],
}
const DOCUMENTS: Readonly<Record<string, readonly [icon: string, label: string]>> = {
  sheet: ['table_chart', 'Spreadsheet'],
  slides: ['slideshow', 'Slides'],
  map: ['account_tree', 'Diagram'],
  design: ['palette', 'Design'],
  draw: ['brush', 'Artwork'],
}

export const PLACE_ICONS = { Room: 'meeting_room', Plan: 'account_tree', Desk: 'desk', Task: 'task_alt' } as const
/** What people call it: stored are folders and tasks. */
export const placeName = (node: Pick<Node, 'kind' | 'isPlan'>, parent: Pick<Node, 'kind'> | undefined): keyof typeof PLACE_ICONS =>
  node.kind === 'folder' ? (node.isPlan ? 'Plan' : 'Room') : parent?.kind === 'task' ? 'Task' : 'Desk'

type Look = Pick<SearchHit, 'type' | 'docType' | 'isFolder'> & { id?: string }
function lookOf({ type, docType, isFolder, id }: Look): readonly [icon: string, label: string] {
  if (type === 'folder' || type === 'task') {
    const { nodes } = useNodeStore.getState()
    const node = nodes.find((one) => one.id === id)
    // One of another workspace is not among them.
    const name = placeName(node ?? { kind: type, isPlan: false }, node && nodes.find((one) => one.id === node.parentId))
    return [PLACE_ICONS[name], name]
  }
  if (isFolder) return ['folder', 'Folder']
  return (type === 'document' && DOCUMENTS[docType ?? '']) || LOOKS[type] || ['search', 'Result']
}

export const searchHitIcon = (hit: Look): string => lookOf(hit)[0]
export const searchHitKindLabel = (hit: Look): string => lookOf(hit)[1]

const TONES: Readonly<Record<SearchHit['type'], Tone>> = {
  folder: 'teal',
  task: 'sky',
  widget: 'stone',
  'table-row': 'cyan',
  document: 'purple',
  file: 'sky',
  knowledge: 'indigo',
  event: 'violet',
  meeting: 'violet',
  sign: 'teal',
  mail: 'rose',
  'work-item': 'amber',
}
export const searchHitTone = ({ type }: Pick<SearchHit, 'type'>): Tone => TONES[type]

const SCREENS: Partial<Record<SearchHit['type'], ViewKind>> = { knowledge: 'knowledge', meeting: 'meetings', sign: 'sign', mail: 'mail' }

/** Not while the screen that shows such things is missing. */
export function canOpenHit({ type }: Pick<SearchHit, 'type'>): boolean {
  const screen = SCREENS[type]
  return !screen || hasScreen(screen)
}

export function openDeskById(id: string): void {
  useNodeStore.getState().setActive(id)
  useViewStore.getState().goTask(id)
}

/** A task that was given a desk is worked on there. */
export async function openTaskItem(id: string): Promise<void> {
  const isNode = useNodeStore.getState().nodes.some((node) => node.id === id)
  const counts: Record<string, number> = isNode ? await api.widgets.countsByTask([id]).catch(() => ({})) : {}
  if (counts[id]) openDeskById(id)
  else openFocusItem(id)
}

/** A task of a desk that is archived, or for somebody else, has only its desk. */
export function openDeskOrTask(id: string): void {
  const { nodes } = useNodeStore.getState()
  const parentId = nodes.find((node) => node.id === id)?.parentId
  const isOfDesk = nodes.some((node) => node.id === parentId && node.kind === 'task')
  if (isOfDesk && useWorkItemStore.getState().items.some((item) => item.id === id)) void openTaskItem(id)
  else openDeskById(id)
}

export function openSearchHit({ type, id, taskId, startMs }: Pick<SearchHit, 'type' | 'id' | 'taskId' | 'startMs'>): void {
  const view = useViewStore.getState()
  const openers: Record<SearchHit['type'], () => void> = {
    folder: () => view.goProject(id),
    task: () => openDeskOrTask(id),
    widget: () => taskId && showOnDesk(taskId, id),
    'table-row': () => taskId && showOnDesk(taskId, ({ kind, content }) => kind === 'table' && content.includes(id)),
    document: () => view.goDocument(id),
    file: () => view.goFiles({ entryId: id }),
    knowledge: () => view.goKnowledge(id),
    event: () => view.go({ kind: 'calendar', ...(startMs && { day: startMs }) }),
    meeting: () => {
      view.goOffice('meet')
      dispatchEvent(new CustomEvent('zv:open-meeting', { detail: { id } }))
    },
    sign: () => view.goSign(id),
    mail: () => view.goMail(String(Number(id))),
    'work-item': () => openFocusItem(id),
  }
  openers[type]?.()
}
