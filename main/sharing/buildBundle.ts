// Packs a desk or a room with all that belongs to it, so that a browser can show it and another workspace can take it in.
import { parseJson } from '../../shared/records/common.ts'
import type { Cells } from '../../shared/records/table.ts'
import {
  BUNDLE_TABLES,
  type BundleRow,
  type BundleTables,
  DESK_BUNDLE_FORMAT,
  DESK_BUNDLE_VERSION,
  type DeskBundle,
} from '../../shared/sharing/bundle.ts'
import { LINK_SHARE_BUNDLE_BUDGET } from '../../shared/sharing/linkSize.ts'
import { PRIVATE_WIDGET_KINDS, type PrivateKeptWidget } from '../../shared/sharing/privateKinds.ts'
import { bodyKeptElsewhere, everyIdIn, filesShownIn, namesInContent } from '../../shared/widgetContent/names.ts'
import { VISITOR_LAYOUT_USER } from '../db/deskLayouts.ts'
import { linksOfCells, linksOfDiagram, linksOfField, packLinked } from '../db/envelopeTables.ts'
import { getSelfAccountId } from '../db/session.ts'
import { sql } from '../db/statements.ts'
import { readCells, readSchema } from '../db/tables.ts'
import { isNamedForAll } from '../knowledge/content/index.ts'
import type { PresentationInput } from '../web/sitePreview/presentation.ts'
import { addPresentation } from './addPresentation.ts'
import { carryFiles, type Limits } from './carryFiles.ts'
import { filesInRows } from './filesInRows.ts'
import { publicNode, publicRow, publicWidgetRow, publicWire, repeatsPeople } from './publicRows.ts'
import { withoutCommands } from './strangersRows.ts'

export const DEFAULT_MAX_BUNDLE_BYTES = 80 * 2 ** 20

export interface BuildOptions extends Partial<Limits> {
  /** Anybody may see it: private widgets stay here. */
  audience?: 'public'
  /** Gets the widgets that stayed here. */
  privateKept?: PrivateKeptWidget[]
  presentation?: PresentationInput
}

const AMONG = 'IN (SELECT value FROM json_each(?))'
const LIVE = 'trashed_at IS NULL'
/** `condition` is always one of the texts below, with one place for the list of ids. */
const rowsWith = (table: string, condition: string, ids: Iterable<unknown>) =>
  sql<[string], BundleRow>(`SELECT * FROM ${table} WHERE ${condition}`).all(JSON.stringify([...ids]))
const idsOf = (rows: readonly BundleRow[]) => new Set(rows.map(({ id }) => id))

/** The desk first, even out of the trash, then what lies below it; nothing hangs on a node that is left out. */
function nodesOf(deskId: string): BundleRow[] {
  return sql<[string], BundleRow>(
    `WITH RECURSIVE subtree(id, depth) AS (SELECT ?, 0
       UNION SELECT nodes.id, depth + 1 FROM nodes JOIN subtree ON nodes.parent_id = subtree.id WHERE nodes.trashed_at IS NULL AND depth < 200)
     SELECT nodes.* FROM nodes JOIN (SELECT id, min(depth) AS depth FROM subtree GROUP BY id) AS found ON found.id = nodes.id
     ORDER BY found.depth, nodes.sort_order, nodes.created_at`,
  ).all(deskId)
}

/** What others brought to a shared desk stands in nobody else's Files. */
const filesOf = (ids: ReadonlySet<unknown>): BundleRow[] => [
  ...rowsWith('zv_files', `id ${AMONG} AND ${LIVE} AND kind = 'file'`, ids),
  ...sql<[string], BundleRow>(
    `SELECT id, 'file' AS kind, name AS original_name, name AS display_name, mime_type, size_bytes, ext, min(noted_at) AS created_at,
       noted_at AS updated_at FROM shared_files
     WHERE id ${AMONG} AND state IN ('there', 'newer', 'stays') AND id NOT IN (SELECT id FROM zv_files) GROUP BY id`,
  ).all(JSON.stringify([...ids])),
]

/** The tables and documents that the widgets are windows to, each with its desk. */
const bodiesOf = (widgets: readonly BundleRow[]) =>
  widgets.flatMap(({ kind, content, task_id }) => {
    const body = bodyKeptElsewhere(String(kind), String(content))
    return body ? [{ ...body, deskId: task_id }] : []
  })

/** One that began in Files or on another desk belongs, wherever the bundle goes, to the desk on which it stands. */
function tablesOf(desks: ReadonlySet<unknown>, widgets: readonly BundleRow[], bodies: ReturnType<typeof bodiesOf>): BundleRow[] {
  // One that was taken off the desk is nobody else's business.
  const named = new Set(
    widgets.flatMap(({ kind, content }) => [...namesInContent(String(kind), String(content)).tables, ...everyIdIn(String(content))]),
  )
  const made = rowsWith('zv_tables', `task_id ${AMONG} AND ${LIVE}`, desks).filter(({ id }) => named.has(String(id)))
  const known = idsOf(made)
  const places = new Map(bodies.flatMap(({ type, id, deskId }) => (type === 'table' && !known.has(id) ? [[id, deskId]] : [])))
  const placed = rowsWith('zv_tables', `id ${AMONG} AND ${LIVE}`, places.keys())
  return [...made, ...placed.map((row) => ({ ...row, task_id: places.get(String(row.id)) }))]
}

/** Whether what is named on a desk goes along with it. */
type MayGo = (deskId: unknown, id: string) => boolean

interface Parts {
  tables: readonly BundleRow[]
  rows: readonly BundleRow[]
  widgets: readonly BundleRow[]
  documents: readonly BundleRow[]
  /** The desk of a document. */
  deskOf(documentId: unknown): unknown
}
/** Records of tables that stay here are known to those that go along by their names. */
function namedRowsOf(deskId: string, { tables, rows, widgets, documents, deskOf }: Parts, mayGo: MayGo) {
  const cells = new Map<unknown, Cells[]>(tables.map(({ id }) => [id, []]))
  for (const { table_id, cells_json } of rows) cells.get(table_id)?.push(readCells(String(cells_json)))
  const from = (place: unknown, links: Parameters<typeof packLinked>[0]) => links.filter(({ tableId }) => mayGo(place, tableId))
  const links = [
    ...tables.flatMap(({ id, task_id, schema_json }) =>
      from(task_id, linksOfCells(readSchema(String(schema_json)).columns, cells.get(id) ?? [])),
    ),
    ...widgets.flatMap(({ kind, content, task_id }) => from(task_id, linksOfField(String(kind), String(content)))),
    ...documents.flatMap(({ id, doc_type, body }) => (doc_type === 'map' ? from(deskOf(id), linksOfDiagram(parseJson(body))) : [])),
  ]
  const known = idsOf(tables)
  const linked = packLinked(links.filter(({ tableId }) => !known.has(tableId)))
  const times = { created_at: Date.now(), updated_at: Date.now() }
  return {
    tables: linked.map(
      ({ id, title, columns }): BundleRow => ({ id, task_id: deskId, title, schema_json: JSON.stringify({ columns }), ...times }),
    ),
    rows: linked.flatMap((table) =>
      table.rows.map(
        (row, at): BundleRow => ({ id: table.rowIds?.[at], table_id: table.id, cells_json: JSON.stringify(row), sort_order: at, ...times }),
      ),
    ),
  }
}

function readTables(deskId: string, privateKept: PrivateKeptWidget[] | null): BundleTables {
  const isPublic = privateKept !== null
  const found = nodesOf(deskId)
  const kept = isPublic ? found.filter((row) => !repeatsPeople(row)) : found
  const desks = idsOf(kept)
  const nodes = kept.map((row, at) => ({
    ...(isPublic ? publicNode(row) : row),
    parent_id: at === 0 ? null : desks.has(row.parent_id) ? row.parent_id : deskId,
  }))
  const own = rowsWith('widgets', `task_id ${AMONG} AND ${LIVE} ORDER BY z_index, created_at`, desks)
  const hidden = new Set(isPublic ? own.filter(({ kind }) => PRIVATE_WIDGET_KINDS.has(String(kind))).map(({ id }) => id) : [])
  const widgets = privateKept ? own.map((row) => publicWidgetRow(row, privateKept)) : own
  const there = idsOf(widgets)
  const wires = rowsWith('widget_links', `task_id ${AMONG}`, desks).filter(
    ({ source_widget_id, target_widget_id }) => there.has(source_widget_id) && there.has(target_widget_id),
  )
  // On a desk that others have too, any of them can name what is this person's alone, and a published one follows by itself.
  const mayGo: MayGo = (place, id) => !isPublic || isNamedForAll(String(place), id)
  const bodies = bodiesOf(widgets).filter(({ id, deskId: place }) => mayGo(place, id))
  const places = new Map<unknown, unknown>(bodies.map(({ id, deskId: place }) => [id, place]))
  const ownTables = tablesOf(desks, widgets, bodies)
  const ownRows = rowsWith('zv_rows', `table_id ${AMONG} AND ${LIVE} ORDER BY sort_order, created_at`, idsOf(ownTables))
  const layouts = rowsWith('desk_layouts', `desk_id ${AMONG}`, desks)
  const documents = rowsWith(
    'documents',
    `id ${AMONG} AND ${LIVE}`,
    bodies.map(({ id }) => id),
  )
  const deskOf = (id: unknown) => places.get(id)
  const named = namedRowsOf(deskId, { tables: ownTables, rows: ownRows, widgets, documents, deskOf }, mayGo)
  const [tables, rows] = [
    [...ownTables, ...named.tables],
    [...ownRows, ...named.rows],
  ]
  const tableDesks = new Map(tables.map(({ id, task_id }) => [id, task_id]))
  const namedFiles: [place: unknown, files: readonly string[]][] = [
    ...widgets.map(({ kind, content, task_id }): [unknown, string[]] => [task_id, namesInContent(String(kind), String(content)).files]),
    ...documents.map(({ id, body }): [unknown, string[]] => [deskOf(id), filesShownIn(String(body))]),
    ...filesInRows(tables, rows).map((ids, at): [unknown, string[]] => [tableDesks.get(rows[at]?.table_id), ids]),
  ]
  const files = new Set(namedFiles.flatMap(([place, ids]) => ids.filter((id) => mayGo(place, id))))
  const plain = (rows: BundleRow[]) => (isPublic ? rows.map(publicRow) : rows)
  const owners = [VISITOR_LAYOUT_USER, getSelfAccountId()]
  return {
    nodes,
    widgets,
    widget_links: isPublic ? wires.map((row) => publicWire(row, (id) => hidden.has(id))) : wires,
    zv_tables: plain(isPublic ? tables.map(withoutCommands) : tables),
    zv_rows: plain(rows),
    desk_layouts: isPublic ? layouts.filter(({ user_id }) => owners.includes(String(user_id))) : layouts,
    documents: plain(documents),
    zv_files: plain(filesOf(files)),
  }
}

/** Fails with a sentence for the user. */
export async function buildDeskBundle(deskId: string, options: BuildOptions = {}): Promise<DeskBundle> {
  const { maxBytes = DEFAULT_MAX_BUNDLE_BYTES, maxBodyBytes = LINK_SHARE_BUNDLE_BUDGET, audience, presentation } = options
  const kept = audience === 'public' ? (options.privateKept ?? []) : null
  const tables = readTables(deskId, kept)
  const root = tables.nodes[0]
  if (!root) throw new Error(`no desk with id ${deskId}`)
  const counts = Object.fromEntries(BUNDLE_TABLES.map((name) => [name, tables[name].length])) as DeskBundle['counts']
  const bundle: DeskBundle = {
    format: DESK_BUNDLE_FORMAT,
    formatVersion: DESK_BUNDLE_VERSION,
    exportedAt: new Date().toISOString(),
    desk: { id: deskId, title: String(root.title ?? '') },
    counts: { ...counts, fileBytes: 0 },
    tables,
    files: [],
    filesOmitted: [],
  }
  await carryFiles(bundle, { maxBytes, maxBodyBytes })
  if (presentation) {
    const hidden = new Set(kept?.map(({ widgetId }) => widgetId))
    const shown = new Set(tables.widgets.map(({ id }) => String(id)).filter((id) => !hidden.has(id)))
    addPresentation(bundle, presentation, shown, maxBodyBytes)
  }
  return bundle
}
