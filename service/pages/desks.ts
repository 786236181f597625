// A desk out of whatever it was shared as: a snapshot, a bundle of rows, or the projection of a live one.
import { recordText } from '../../shared/cells/recordText.ts'
import { namingCells } from '../../shared/cells/references.ts'
import { type FigureTable, figuresOf, readShownFigures, type ShownFigures } from '../../shared/charts/shownFigures.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { safeColor } from '../../shared/printing/safeStyle.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { TableColumn, TableRow } from '../../shared/records/table.ts'
import { officialEmbedFor } from '../../shared/webAddress/embeds.ts'
import { equivalentEmbedFor } from '../../shared/webAddress/equivalents.ts'
import { documentHtml } from './documents.ts'
import { figuresHtml } from './figures.ts'
import { cleanMarkup, gridHtml, markdownHtml, plainHtml } from './markup.ts'
import { MOST_DESKS, MOST_WIDGETS, PICTURE } from './snapshotPicture.ts'
import { type Around, contentHtml, fileHtml, keptIn, type ShownSite, type ShownTable, type ShownWidget, siteHtml } from './widgets.ts'

type Fields = Record<string, unknown>
export interface ShownDesk {
  title: string
  description: string
  widgets: ShownWidget[]
  view?: DeskView
  /** Of the desk's board. */
  columns?: ShownColumn[] | undefined
}
export interface ShownColumn {
  title: string
  widgets: ShownWidget[]
}
export interface ShownShare {
  title: string
  desks: ShownDesk[]
  /** What is no desk, as markup. */
  body: string
  /** Whether visitors may choose another view. */
  canSwitch?: boolean
}
export const DESK_VIEWS = ['canvas', 'workcentre', 'columns'] as const
export type DeskView = (typeof DESK_VIEWS)[number]
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const number = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const objects = (value: unknown, most = MOST_WIDGETS): Fields[] => (Array.isArray(value) ? value.filter(isObject).slice(0, most) : [])

function widgetOf(fields: Fields, body: string): ShownWidget {
  const kept = keptIn(text(fields.kind), text(fields.title), text(fields.content))
  return {
    kind: text(fields.kind),
    title: text(fields.title),
    x: number(fields.x),
    y: number(fields.y),
    width: Math.max(40, number(fields.width)),
    height: Math.max(40, number(fields.height)),
    color: safeColor(text(fields.color)) || null,
    body,
    ...(kept ? { kept } : {}),
  }
}

/** What is left of a page. Without an end, one that somebody made for it would keep the service busy, or a visitor's line, for minutes. */
interface PageRoom {
  letters: number
  /** That charts and figures add up. */
  rows: number
}
const newRoom = (): PageRoom => ({ letters: 6_000_000, rows: 400_000 })
const TOO_LONG = '<p class="quiet">This page is too long to show this too.</p>'

function drawn(fields: Fields, around: Around, room: PageRoom): ShownWidget {
  const [kind, title, content] = [text(fields.kind), text(fields.title), text(fields.content)]
  const body = room.letters > 0 ? contentHtml({ kind, title, content }, around) : TOO_LONG
  room.letters -= body.length
  return widgetOf(fields, room.letters > 0 ? body : TOO_LONG)
}

// ── links: snapshots ─────────────────────────────────────────────────────────

const columnsIn = (given: unknown) =>
  objects(given).map((column) => {
    const config = isObject(column.config) ? column.config : column
    return {
      ...column,
      id: text(column.id),
      type: text(column.type),
      label: text(column.label),
      config: {
        ...config,
        options: objects(config.options).map((option) => ({ ...option, id: text(option.id), label: text(option.label) })),
      },
    }
  })
function tableIn(snapshot: unknown): ShownTable | null {
  if (!isObject(snapshot)) return null
  const columns = columnsIn(snapshot.columns)
  return { columns, rows: objects(snapshot.rows).map(({ cells }) => ({ cells: isObject(cells) ? cells : {} })) }
}
type AddressOf = (id: string) => string
/** What a widget names came along with it. Pictures are fetched by themselves, so that a slow line has the words first. */
function besideSnapshot({ id, tableSnapshot, documentSnapshot, picture, figures, title }: Fields, pictureAddress: AddressOf): Around {
  return {
    table: () => tableIn(tableSnapshot),
    document: () => (isObject(documentSnapshot) ? { docType: text(documentSnapshot.docType), body: documentSnapshot.body } : null),
    file: () => (PICTURE.test(text(picture)) ? { address: pictureAddress(text(id)), name: text(title), mimeType: 'image/jpeg' } : null),
    figures: () => readShownFigures(figures),
  }
}
const snapshotDesk = (desk: Fields, room: PageRoom, pictureAddress: AddressOf): ShownDesk => ({
  title: text(desk.title),
  description: text(desk.description),
  widgets: objects(desk.widgets).map((widget) => drawn(widget, besideSnapshot(widget, pictureAddress), room)),
})
function folderHtml(items: unknown, depth = 0): string {
  if (depth > 20) return ''
  const lines = objects(items).map((item) => {
    const name = escapeHtml(text(item.name) || text(item.title) || 'Untitled')
    if (item.type === 'folder') return `<details open><summary>${name}</summary>${folderHtml(item.items, depth + 1)}</details>`
    const inside = documentHtml(text(item.docType), item.body) || cleanMarkup(text(item.html))
    return inside ? `<details><summary>${name}</summary>${inside}</details>` : `<p>${name}</p>`
  })
  return lines.join('')
}
/** `fileAddress`: where the bytes of a shared file lie. `pictureAddress`: where those of a widget's picture do. */
export function readSnapshot(snapshot: unknown, fileAddress: string, pictureAddress: AddressOf): ShownShare {
  const { task, folder, tasks, widget, document, file, items, ...rest } = isObject(snapshot) ? snapshot : {}
  const room = newRoom()
  if (isObject(task)) return { title: text(task.title), desks: [snapshotDesk(task, room, pictureAddress)], body: '' }
  if (isObject(widget))
    return {
      title: text(widget.title),
      desks: [{ title: '', description: '', widgets: [drawn(widget, besideSnapshot(widget, pictureAddress), room)] }],
      body: '',
    }
  if (Array.isArray(tasks))
    return {
      title: isObject(folder) ? text(folder.title) : '',
      desks: objects(tasks, MOST_DESKS).map((desk) => snapshotDesk(desk, room, pictureAddress)),
      body: '',
    }
  const one = [document, file, folder].find(isObject) ?? rest
  const title = text(one.title) || text(one.name)
  if (isObject(file)) return { title, desks: [], body: fileHtml({ address: fileAddress, name: title, mimeType: text(file.mimeType) }) }
  const body = folderHtml(items ?? one.items) || documentHtml(text(one.docType), one.body) || cleanMarkup(text(one.html))
  return { title, desks: [], body }
}

// ── usable desks: rows ───────────────────────────────────────────────────────

/** Each is read once, however many widgets show it. */
function tablesOf(
  tables: readonly Fields[],
  rows: readonly Fields[],
  fileName: (id: string) => string,
): (id: string) => FigureTable | null {
  const byId = new Map(tables.map((table) => [text(table.id), table]))
  const byTable = new Map<string, Fields[]>()
  for (const row of rows) {
    const known = byTable.get(text(row.table_id))
    if (known) known.push(row)
    else byTable.set(text(row.table_id), [row])
  }
  const read = new Map<string, FigureTable | null>()
  const tableOf = (id: string): FigureTable | null => {
    const known = read.get(id)
    if (known !== undefined) return known
    const found = byId.get(id)
    const schema = parseJson(text(found?.schema_json))
    const own = (byTable.get(id) ?? []).toSorted((one, other) => number(one.sort_order) - number(other.sort_order))
    const table = found
      ? {
          columns: columnsIn(isObject(schema) && schema.columns) as unknown as TableColumn[],
          rows: own.map((row) => {
            const cells = parseJson(text(row.cells_json))
            return { id: text(row.id), cells: isObject(cells) ? cells : {} }
          }),
        }
      : null
    read.set(id, table)
    return table
  }
  const records = new Map<string, ReadonlyMap<string, TableRow>>()
  const recordOf = (tableId: string, id: string) => {
    const known = records.get(tableId) ?? new Map(tableOf(tableId)?.rows.map((row) => [row.id, row as TableRow]))
    records.set(tableId, known)
    return known.get(id)
  }
  const nameOf = ({ type, config }: TableColumn, id: string) => {
    if (type === 'attachment') return fileName(id) || undefined
    const table = type === 'relation' && config.tableId ? tableOf(config.tableId) : null
    const row = table && recordOf(config.tableId ?? '', id)
    return row ? recordText({ schema: { columns: [...table.columns] } }, row, config.displayColumnId) : undefined
  }
  const named = new Map<string, FigureTable | null>()
  return (id) => {
    const table = named.has(id) ? null : tableOf(id)
    if (table) {
      const naming = namingCells(table.columns, nameOf)
      named.set(id, { ...table, rows: table.rows.map((row) => ({ ...row, cells: naming(row.cells) })) })
    }
    return named.get(id) ?? null
  }
}
/** A damaged widget spoils no page. */
function safely(read: () => ShownFigures | null): ShownFigures | null {
  try {
    return read()
  } catch {
    return null
  }
}

/** No machine of the visitor's own network may be reached through a frame: those have numbers, or names that only they know. */
function isPublicSite(address: string): boolean {
  const { protocol, hostname } = URL.parse(address) ?? {}
  const [, ending] = /\.([a-z][a-z0-9-]*)\.?$/i.exec(hostname ?? '') ?? []
  return protocol === 'https:' && !!ending && !/^(?:localhost|local|internal|intranet|lan|home|corp|arpa)$/i.test(ending)
}

/** `fileAddress`: where a browser finds a file of the bundle. */
export function readBundle(bundle: unknown, fileAddress: (id: string) => string, wanted: string | null = null): ShownShare {
  const { tables, files, desk, presentation } = isObject(bundle) ? bundle : {}
  const { view, lockView, sites, layoutUserId } = isObject(presentation) ? presentation : {}
  const canSwitch = DESK_VIEWS.some((one) => one === view) && lockView !== true
  const shownView = DESK_VIEWS.find((one) => one === (canSwitch && wanted ? wanted : view)) ?? 'canvas'
  const rows = (name: string) => (isObject(tables) && Array.isArray(tables[name]) ? tables[name].filter(isObject) : [])
  const byId = (name: string) => new Map(rows(name).map((row) => [text(row.id), row]))
  const [documents, stored] = [byId('documents'), byId('zv_files')]
  const carried = new Set(objects(files).map(({ id }) => text(id)))
  const room = newRoom()
  const read = new Map<string, { docType: string; body: unknown }>()
  const nameOfFile = (id: string) => text(stored.get(id)?.display_name) || text(stored.get(id)?.original_name)
  const tableOf = tablesOf(rows('zv_tables'), rows('zv_rows'), nameOfFile)
  const around: Around = {
    table(id) {
      const table = tableOf(id)
      return table && { columns: [...table.columns], rows: table.rows.slice(0, MOST_WIDGETS) }
    },
    figures(kind, content) {
      const measured = (id: string) => {
        const table = tableOf(id)
        room.rows -= table?.rows.length ?? 0
        return room.rows > 0 ? table : null
      }
      return safely(() => figuresOf(kind, content, measured))
    },
    document(id) {
      const found = documents.get(id)
      if (!found) return null
      const document = read.get(id) ?? { docType: text(found.doc_type), body: found.body }
      read.set(id, document)
      return document
    },
    file(id) {
      const found = stored.get(id)
      return found && carried.has(id) ? { address: fileAddress(id), name: nameOfFile(id), mimeType: text(found.mime_type) } : null
    },
  }
  const tasksOf = (deskId: unknown) =>
    rows('nodes')
      .filter(({ parent_id, kind, title }) => parent_id === deskId && (kind === 'work_item' || kind === 'task-item') && title)
      .map((node) => ({ title: text(node.title), done: node.status === 'done', dueAt: number(node.due_date) || null }))
  const siteOf = (widgetId: string): ShownSite | null => {
    const card = isObject(sites) ? sites[widgetId] : null
    if (!isObject(card)) return null
    const url = text(card.url)
    if (card.show === 'picture' && isObject(card.picture)) return { url, picture: fileAddress(text(card.picture.id)) }
    if (card.show === 'live' && isPublicSite(url)) return { url, frame: url }
    const embed = card.show === 'embed' ? (officialEmbedFor(url) ?? equivalentEmbedFor(url)) : null
    return embed ? { url, frame: embed.embedUrl } : { url }
  }
  const layoutOf = (deskId: unknown, isBoard = false) => {
    // Each kind of device has one, and the board of the desk stands beside them.
    const tiled = rows('desk_layouts').flatMap((row) => {
      const layout = row.desk_id === deskId && (row.device_class === 'board') === isBoard ? parseJson(text(row.layout_json)) : null
      return isObject(layout) && isObject(layout.workcentre) ? { isChosen: row.user_id === layoutUserId, cells: layout.workcentre } : []
    })
    return (tiled.find(({ isChosen }) => isChosen) ?? tiled[0])?.cells ?? null
  }
  const widgets = rows('widgets')
  const desks = rows('nodes')
    .slice(0, MOST_DESKS)
    .map((node): ShownDesk => {
      const own = widgets.filter((widget) => widget.task_id === node.id && !widget.archived).slice(0, MOST_WIDGETS)
      const beside = (widget: Fields): Around => ({ ...around, tasks: () => tasksOf(node.id), site: () => siteOf(text(widget.id)) })
      const shown = own.map((widget) => drawn(widget, beside(widget), room))
      const isTiled = shownView === 'workcentre' && placeInTiles(shown, own, layoutOf(node.id))
      return {
        title: text(node.title),
        description: text(node.description),
        widgets: shown,
        view: shownView === 'workcentre' && !isTiled ? 'columns' : shownView,
        columns: boardColumns(shown, own, layoutOf(node.id, true)),
      }
    })
  const title = isObject(desk) ? text(desk.title) : ''
  return { title, desks: desks.filter((one, at) => at === 0 || one.widgets.length), body: '', canSwitch }
}

const STATUSES = { todo: 'To sort', doing: 'In progress', done: 'Done', reference: 'Reference' }
/** The desk's own board, where it is one of columns that somebody has made or of what is done. */
function boardColumns(shown: readonly ShownWidget[], rows: readonly Fields[], board: Fields | null): ShownColumn[] | undefined {
  const { groupBy, assign, order } = board ?? {}
  const isFree = groupBy === 'freeform'
  if (!board || (!isFree && groupBy !== 'status')) return undefined
  const columns = isFree
    ? objects(board.columns).map(({ id, title }) => ({ id: text(id), title: text(title) }))
    : Object.entries(STATUSES).map(([id, title]) => ({ id, title }))
  const ids = new Set(columns.map(({ id }) => id))
  const keyOf = (row: Fields) => text(isFree ? isObject(assign) && assign[text(row.id)] : row.status)
  const columnOf = (row: Fields) => (ids.has(keyOf(row)) ? keyOf(row) : columns[0]?.id)
  const placeOf = (row: Fields) => (isObject(order) ? number(order[text(row.id)]) : 0)
  const cards = shown
    .flatMap((widget, at) => (widget.kind !== 'section' && rows[at] ? { widget, row: rows[at] } : []))
    .sort((one, other) => placeOf(one.row) - placeOf(other.row) || number(one.row.created_at) - number(other.row.created_at))
  return columns.map(({ id, title }) => ({
    title,
    widgets: cards.filter(({ row }) => columnOf(row) === id).map(({ widget }) => widget),
  }))
}

const TILES_WIDTH = 1240
const TILE_GAP = 12
const TILE_PITCH = 36
/** Gives each widget the place of its tile. False where the desk was never tiled. */
function placeInTiles(shown: ShownWidget[], rows: readonly Fields[], layout: Fields | null): boolean {
  const cols = Math.min(48, Math.max(1, number(layout?.cols)))
  const items = isObject(layout?.items) ? layout.items : {}
  const pitch = (TILES_WIDTH + TILE_GAP) / cols
  let bottom = 0
  let count = 0
  const left: ShownWidget[] = []
  for (const [at, widget] of shown.entries()) {
    const tile = items[text(rows[at]?.id)]
    if (!isObject(tile)) {
      left.push(widget)
      continue
    }
    count++
    widget.x = number(tile.x) * pitch
    widget.y = number(tile.y) * TILE_PITCH
    widget.width = Math.max(1, number(tile.w)) * pitch - TILE_GAP
    widget.height = Math.max(1, number(tile.h)) * TILE_PITCH - TILE_GAP
    bottom = Math.max(bottom, widget.y + widget.height + TILE_GAP)
  }
  for (const widget of count ? left : []) {
    widget.x = 0
    widget.y = bottom
    bottom += widget.height + TILE_GAP
  }
  return count > 0
}

// ── live desks: projections ──────────────────────────────────────────────────

function diagramSvg(nodes: Fields[], edges: Fields[]): string {
  const at = new Map(nodes.map((node) => [text(node.id), { x: number(node.x), y: number(node.y), label: text(node.label) }]))
  const places = [...at.values()]
  if (!places.length) return ''
  const [left, top] = [Math.min(...places.map(({ x }) => x)), Math.min(...places.map(({ y }) => y))]
  const [width, height] = [Math.max(...places.map(({ x }) => x)) - left + 200, Math.max(...places.map(({ y }) => y)) - top + 80]
  const lines = edges.flatMap((edge) => {
    const [from, to] = [at.get(text(edge.from)), at.get(text(edge.to))]
    return from && to ? `<line x1="${from.x - left + 90}" y1="${from.y - top + 30}" x2="${to.x - left + 90}" y2="${to.y - top + 30}"/>` : []
  })
  const boxes = places.map(
    ({ x, y, label }) =>
      `<rect x="${x - left + 10}" y="${y - top + 10}" width="160" height="40" rx="8"/><text x="${x - left + 90}" y="${y - top + 35}">${escapeHtml(label.length > 22 ? `${label.slice(0, 21)}…` : label)}</text>`,
  )
  // Stretched to the width of the widget, a few shapes would be so large that the lowest are out of sight.
  return `<svg class="diagram" viewBox="0 0 ${width} ${height}" style="max-width:${width}px">${lines.join('')}${boxes.join('')}</svg>`
}
function chartHtml(given: Fields[], chart: string, names: unknown): string {
  const series = given.map(({ label, name, value, values }) => ({
    name: text(name) || text(label),
    values: Array.isArray(values) ? values.map(number) : [number(value)],
  }))
  const longest = Math.max(0, ...series.map(({ values }) => values.length))
  const categories = Array.from({ length: longest }, (_, at) => text(Array.isArray(names) && names[at]) || String(at + 1))
  const shown = readShownFigures({ chart: { type: chart, data: { categories, series } } })
  return longest && shown ? figuresHtml(shown) : ''
}
const clock = (ms: number) => `${Math.floor(ms / 60_000)}:${String(Math.floor(ms / 1000) % 60).padStart(2, '0')}`

function renderHtml(render: Fields, title: string, asset: (id: string) => string, capture: (id: string) => string): string {
  const file = (mimeType: string, name = title) =>
    text(render.assetId) ? fileHtml({ address: asset(text(render.assetId)), name: name || 'File', mimeType }) : escapeHtml(name)
  const cells = (row: unknown) => (isObject(row) && Array.isArray(row.cells) ? row.cells : []).map((cell) => String(cell ?? ''))
  const drawings: Record<string, () => string> = {
    text: () => (render.format === 'markdown' ? markdownHtml : plainHtml)(text(render.body)),
    doc: () => cleanMarkup(text(render.html)),
    slides: () =>
      objects(render.slides)
        .map(({ html }) => `<div class="slide">${cleanMarkup(text(html))}</div>`)
        .join(''),
    table: () =>
      gridHtml(
        objects(render.columns).map(({ name }) => text(name)),
        objects(render.rows).map(cells),
      ),
    image: () => file('image/*', text(render.alt)),
    media: () => file(render.media === 'audio' ? 'audio/*' : 'video/*'),
    pdf: () => file('application/pdf'),
    file: () => file(text(render.mime), text(render.name)),
    link: () => siteHtml(render.url),
    timer: () => `<p class="large">${clock(number(render.valueMs))}</p>`,
    color: () => `<div class="full" style="background:${safeColor(text(render.value)) || 'none'};height:100%"></div>`,
    field: () => `<p class="quiet">${escapeHtml(text(render.label))}</p><p>${escapeHtml(text(render.value))}</p>`,
    'task-link': () => `<p>${escapeHtml(text(render.title))}</p>`,
    diagram: () => diagramSvg(objects(render.nodes), objects(render.edges)),
    chart: () => chartHtml(objects(render.series), text(render.chart), render.categories),
    figures: () => {
      const shown = readShownFigures(render)
      return shown ? figuresHtml(shown) : ''
    },
    art: () => (render.docType === 'design' || render.docType === 'draw' ? documentHtml(render.docType, render.body) : ''),
    // It runs nothing and reaches nothing: its own policy says so, and the frame has no rights.
    capture: () =>
      `<iframe class="capture" sandbox="" loading="lazy" title="${escapeHtml(title)}" src="${escapeHtml(capture(text(render.assetId)))}"></iframe>`,
  }
  const type = text(render.type)
  return Object.hasOwn(drawings, type) ? (drawings[type]?.() ?? '') : plainHtml(text(render.text))
}
export function readProjection(projection: unknown, asset: (id: string) => string, capture: (id: string) => string): ShownShare {
  const { title, widgets } = isObject(projection) ? projection : {}
  const shown = objects(widgets).map((widget) => {
    const rect = isObject(widget.rect) ? widget.rect : {}
    const own = isObject(widget.render) ? widget.render : {}
    const render = own.type === 'placeholder' && widget.captureAssetId ? { type: 'capture', assetId: widget.captureAssetId } : own
    // A private widget says in its text that it stayed at home.
    const content = own.type === 'placeholder' ? own.reason : ''
    return widgetOf({ ...widget, ...rect, content }, renderHtml(render, text(widget.title), asset, capture))
  })
  return { title: text(title), desks: [{ title: '', description: '', widgets: shown }], body: '' }
}
