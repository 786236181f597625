// Desks that were shared as one live document become ordinary desks here, the first time they are opened.
import { newId } from '../../../../shared/newId.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { FIELD_TYPES, type FieldType } from '../../../../shared/records/table.ts'
import { WIRE_TYPES, type WireType } from '../../../../shared/records/widget.ts'
import { PRIVATE_WIDGET_KINDS, placeholderReasonFor } from '../../../../shared/sharing/privateKinds.ts'
import { api } from '../../lib/api/index.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { fetchLiveDocument } from '../../liveDocuments/index.ts'
import { shareDeskLive } from '../people/shareDesk.ts'

type Fields = Readonly<Record<string, unknown>>
export interface LiveCanvasBody {
  widgets: readonly Fields[]
  links: readonly Fields[]
}

const KEY = 'zv.livecanvas.migrated'
const MOST_WIDGETS = 2000
const text = (value: unknown, fallback = '') => (typeof value === 'string' ? value : fallback)
const number = (value: unknown, fallback: number) => (typeof value === 'number' && Number.isFinite(value) ? value : fallback)
const records = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isObject) : [])

export function readCanvasBody(body: unknown): LiveCanvasBody | null {
  if (!isObject(body) || !Array.isArray(body.widgets)) return null
  return { widgets: records(body.widgets).slice(0, MOST_WIDGETS), links: records(body.links) }
}

/** The id of the new table; empty when it could not be made. */
async function makeTable(deskId: string, snapshot: Fields): Promise<string> {
  try {
    const columns = records(snapshot.columns).map(({ id, type, label }) => ({
      id: text(id) || newId(),
      type: FIELD_TYPES.includes(type as FieldType) ? (type as FieldType) : ('text-short' as const),
      label: text(label),
      config: {},
    }))
    const table = await api.tables.create({ taskId: deskId, title: text(snapshot.title), schema: { columns } })
    for (const { cells } of records(snapshot.rows)) await api.tables.createRow({ tableId: table.id, cells: isObject(cells) ? cells : {} })
    return table.id
  } catch (error) {
    console.error('[sharing] a table of a shared desk could not be made:', error)
    return ''
  }
}

/** What would act with a stranger's instructions, or holds the other's people and messages, becomes a note that says so. */
const withoutPrivate = (entry: Fields): Fields => {
  const kind = text(entry.kind)
  return PRIVATE_WIDGET_KINDS.has(kind) ? { ...entry, kind: 'sticky', title: '', content: placeholderReasonFor(kind) } : entry
}

export async function fillDeskFromLiveCanvas(deskId: string, body: LiveCanvasBody, isOwn: boolean): Promise<void> {
  const { links } = body
  const widgets = isOwn ? body.widgets : body.widgets.map(withoutPrivate)
  for (const { id } of await api.widgets.listByTask(deskId)) await api.widgets.delete(id)
  const ids = new Map<string, string>()
  for (const entry of widgets) {
    const isTable = entry.kind === 'table' && isObject(entry.tableSnapshot)
    const content = isTable ? await makeTable(deskId, entry.tableSnapshot as Fields) : text(entry.content)
    const { id } = await api.widgets.create({
      taskId: deskId,
      kind: text(entry.kind, 'note'),
      title: text(entry.title),
      content,
      x: number(entry.x, 80),
      y: number(entry.y, 80),
      width: number(entry.width, 280),
      height: number(entry.height, 200),
      color: text(entry.color) || null,
    })
    ids.set(text(entry.id), id)
  }
  for (const entry of widgets) {
    const id = ids.get(text(entry.id))
    const layout = entry.kind === 'section' && entry.layout ? text(entry.layout) || JSON.stringify(entry.layout) : ''
    const parentSectionId = ids.get(text(entry.parentSectionId))
    if (id && (layout || parentSectionId))
      await api.widgets.update(id, { ...(layout && { layout }), ...(parentSectionId && { parentSectionId }) })
  }
  for (const { sourceWidgetId, targetWidgetId, type, verb, enabled } of links) {
    const [source, target] = [ids.get(text(sourceWidgetId)), ids.get(text(targetWidgetId))]
    if (!source || !target) continue
    const kind = WIRE_TYPES.includes(type as WireType) ? (type as WireType) : undefined
    const wire = await api.widgetLinks.create(source, target, deskId, kind)
    if (wire && (text(verb) || enabled === false)) await api.widgetLinks.update(wire.id, { verb: text(verb), enabled: enabled !== false })
  }
  if (useWidgetStore.getState().deskId === deskId)
    await Promise.all([useWidgetStore.getState().loadForTask(deskId), useWidgetLinkStore.getState().loadForTask(deskId)])
}

/** Two quick presses would make two desks. */
const opening = new Map<string, Promise<string | null>>()

/** The id of the desk; null when the service did not give it. */
export function openSharedLiveDesk(liveId: string, token: string, myAccountId: string): Promise<string | null> {
  const running = opening.get(liveId) ?? openDesk(liveId, token, myAccountId).finally(() => opening.delete(liveId))
  opening.set(liveId, running)
  return running
}

/** The desks that earlier shared ones became here. */
export function desksOfCanvases(): Readonly<Record<string, unknown>> {
  const stored = readStored(KEY)
  return isObject(stored) ? stored : {}
}

async function openDesk(liveId: string, token: string, myAccountId: string): Promise<string | null> {
  const known = desksOfCanvases()[liveId]
  if (typeof known === 'string' && (await api.nodes.get(known))) return known
  const live = await fetchLiveDocument(token, liveId)
  if (!live) return null
  const { id } = await useNodeStore.getState().create({ kind: 'task', parentId: null, title: live.title || 'Shared desk' })
  const body = readCanvasBody(parseJson(live.body))
  if (body) await fillDeskFromLiveCanvas(id, body, live.ownerAccountId === myAccountId)
  const others = live.members.filter(({ accountId }) => accountId && accountId !== myAccountId)
  if (live.ownerAccountId === myAccountId && others.length)
    await shareDeskLive(
      id,
      others.map(({ accountId }) => ({ accountId, permission: 'edit' })),
      'edit',
    )
  writeStored(KEY, { ...desksOfCanvases(), [liveId]: id })
  return id
}
