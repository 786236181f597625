// What the widgets of a published desk only name: tables, documents, files and pictures of widgets, read again when they changed.
import { cellOnPage } from '../../../../shared/cells/cellText.ts'
import { fileAddressOf } from '../../../../shared/fileAddress.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { PRIVATE_WIDGET_KINDS } from '../../../../shared/sharing/privateKinds.ts'
import type { ProjectedArt, ProjectedTable } from '../../../../shared/sharing/projection.ts'
import { columnsInUse } from '../../../../shared/sheets/address.ts'
import { normalizeSheetBody } from '../../../../shared/sheets/body.ts'
import { evaluateCellDisplay } from '../../../../shared/sheets/evaluate.ts'
import { everyIdIn } from '../../../../shared/widgetContent/names.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { api } from '../../lib/api/index.ts'
import { readFigures } from '../../lib/charts/readFigures.ts'
import { canOthersChange } from '../../lib/services/othersOnDesk.ts'
import { taskListContent } from '../links/deskTasks.ts'
import { flowToDiagram, mindmapToDiagram } from './diagrams.ts'
import { ASSET_FAMILIES, familyOf } from './families.ts'
import type { LiveDeskResolvers } from './projection.ts'

/** `version`: of what was read. A newer one is read again. */
export type LiveDeskCache = Map<string, { version: string; value: unknown }>

const MOST_ASSET_BYTES = 10 * 2 ** 20
const ASSET_TYPE = /^(?:image\/(?:png|jpeg|gif|webp|avif|bmp)|audio\/[\w.+-]+|video\/[\w.+-]+|application\/pdf)$/
const MOST_TABLE_ROWS = 201

let dataRevision = 0
/** Tables or work items changed, which some widgets show. */
export function noteDataChange(): void {
  dataRevision++
}

export function resolversOf(cache: LiveDeskCache): LiveDeskResolvers {
  const read =
    (prefix: string) =>
    (content: string): never =>
      (cache.get(`${prefix}:${content}`)?.value ?? null) as never
  return {
    capture: ({ id }) => read('c')(id),
    tasks: ({ id }) => read('l')(id),
    table: read('t'),
    document: read('d'),
    slides: read('s'),
    diagram: read('g'),
    figures: ({ id }) => read('n')(id),
    art: read('p'),
    asset: read('a'),
    file: read('f'),
  }
}

async function sha256(...parts: (string | Uint8Array)[]): Promise<string> {
  const bytes = await new Blob(parts as BlobPart[]).arrayBuffer()
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(hash.subarray(0, 16), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

export async function loadAssetBytes(content: string): Promise<{ mime: string; bytes: Uint8Array } | null> {
  const address = fileAddressOf(content)
  if (address.startsWith('zv-file://')) {
    const file = await api.files.read(address.slice('zv-file://'.length))
    return file && { mime: plainType(file.mimeType), bytes: file.buffer }
  }
  const [, type, data] = /^data:([^;,]+);base64,(.*)$/s.exec(address) ?? []
  if (!type || !data) return null
  return { mime: plainType(type), bytes: Uint8Array.from(atob(data), (letter) => letter.charCodeAt(0)) }
}
const plainType = (type: string | null) => (type ?? '').split(';')[0]?.trim().toLowerCase().replace('image/jpg', 'image/jpeg') ?? ''

/**
 * On a desk that others have too, any of them can name a document, table or file that is this person's alone. The page follows the desk by
 * itself, and would hand it out.
 */
const keptOff = async (deskId: string, text: string): Promise<readonly string[]> => {
  const ids = canOthersChange(deskId) ? everyIdIn(text) : []
  return ids.length ? api.liveDesk.keptOff(deskId, ids) : []
}

async function readTable(deskId: string, id: string): Promise<ProjectedTable | null> {
  const [table, rows] = await Promise.all([api.tables.get(id), api.tables.listNamedRows(id, MOST_TABLE_ROWS, true)])
  if (!table) return null
  const kept = await keptOff(deskId, JSON.stringify(table.schema.columns))
  const columns = table.schema.columns.filter(({ config }) => !kept.includes(config?.tableId ?? ''))
  return {
    columns: columns.map((column) => ({ id: column.id, name: column.label, kind: column.type })),
    rows: rows.map((row) => ({ id: row.id, cells: columns.map((column) => cellOnPage(column, row.cells[column.id])) })),
    truncated: false,
  }
}

function readSheet(body: unknown): ProjectedTable | null {
  const { sheets, names } = normalizeSheetBody(body)
  const sheet = sheets[0]
  if (!sheet) return null
  const last = sheet.rows.findLastIndex((row) => row.some((cell) => cell !== ''))
  const rows = sheet.rows
    .slice(0, Math.min(last + 1, MOST_TABLE_ROWS))
    .map((_, row) => sheet.columns.map((_name, column) => evaluateCellDisplay(sheet, row, column, sheets, undefined, names)))
  const width = columnsInUse(sheet.columns, rows)
  return {
    columns: sheet.columns.slice(0, width).map((name, at) => ({ id: `c${at}`, name, kind: 'text' })),
    rows: rows.map((cells, row) => ({ id: `r${row}`, cells: cells.slice(0, width) })),
    truncated: false,
  }
}

const MOST_PICTURES = 12
const PICTURE_EDGE = 900
/** Pictures in a text come along as data: a page fetches nothing. */
async function withPictures(
  deskId: string,
  text: string,
  named = /src="zv-file:\/\/([\w-]+)[^"]*"/g,
  write = (address: string) => `src="${address}"`,
) {
  const shown = [...new Set(Array.from(text.matchAll(named), ([, id]) => id as string))]
  const kept = await keptOff(deskId, shown.join(' '))
  const ids = shown.filter((id) => !kept.includes(id)).slice(0, MOST_PICTURES)
  const addresses = new Map<string, string>()
  for (const id of ids) {
    const small = await api.files.thumbnail(id, { size: PICTURE_EDGE, isNeeded: true }).catch(() => null)
    if (small) addresses.set(id, `data:${small.mimeType};base64,${small.base64}`)
  }
  return text.replace(named, (as, id: string) => {
    const address = addresses.get(id)
    return address ? write(address) : as
  })
}
async function writtenHtml(deskId: string, body: unknown): Promise<{ html: string; pageCount: number }> {
  const { richTextHtml } = await import('../links/documentHtml.ts')
  return { html: await withPictures(deskId, richTextHtml(body)), pageCount: 1 }
}

/** Longer ones would take every visitor's line with each change. */
const MOST_ART_LETTERS = 1_500_000
async function readArt(deskId: string, docType: 'design' | 'draw', body: unknown): Promise<ProjectedArt | null> {
  const text = await withPictures(deskId, JSON.stringify(body), /"zv-file:\/\/([\w-]+)[^"]*"/g, (address) => `"${address}"`)
  return text.length <= MOST_ART_LETTERS ? { docType, body: JSON.parse(text) } : null
}

class Reader {
  changed = false
  private readonly deskId: string
  private readonly cache: LiveDeskCache

  constructor(deskId: string, cache: LiveDeskCache) {
    this.deskId = deskId
    this.cache = cache
  }

  private async keep(key: string, version: string, read: () => unknown): Promise<void> {
    if (this.cache.get(key)?.version === version) return
    const value = await read()
    if (value === null || value === undefined) return this.forget(key)
    this.cache.set(key, { version, value })
    this.changed = true
  }

  /** What is deleted here must not stay on the public page. */
  private forget(key: string): void {
    if (this.cache.delete(key)) this.changed = true
  }

  private async readDocument(kind: string, content: string): Promise<void> {
    const id = content.trim()
    const found = await api.documents.get(id)
    if (!found || found.archived) {
      for (const prefix of 'dgpst') this.forget(`${prefix}:${content}`)
      return
    }
    const version = String(found.updatedAt)
    const { body } = found
    if (kind === 'sheet') return this.keep(`t:${content}`, version, () => readSheet(body))
    if (kind === 'design' || kind === 'draw') return this.keep(`p:${content}`, version, () => readArt(this.deskId, kind, body))
    if (kind === 'map') return this.keep(`g:${content}`, version, () => flowToDiagram(body))
    if (kind === 'slides') {
      const { slidesToHtml } = await import('./slides.ts')
      return this.keep(`s:${content}`, version, () => slidesToHtml(body))
    }
    return this.keep(`d:${content}`, version, () => writtenHtml(this.deskId, body))
  }

  private async readAsset(kind: string, content: string): Promise<void> {
    if (this.cache.has(`a:${content}`)) return
    const loaded = await loadAssetBytes(content)
    if (kind === 'file') {
      const address = fileAddressOf(content)
      const file = address.startsWith('zv-file://') ? await api.files.get(address.slice('zv-file://'.length)) : null
      if (file) await this.keep(`f:${content}`, '', () => ({ name: file.originalName || 'File', mime: file.mimeType }))
    }
    if (!loaded || !ASSET_TYPE.test(loaded.mime) || loaded.bytes.length > MOST_ASSET_BYTES) return
    const assetId = `file${await sha256(content)}`
    const sent = await api.liveDesk.uploadAsset(this.deskId, assetId, loaded.mime, loaded.bytes)
    if (sent.ok)
      await this.keep(`a:${content}`, '', () => ({ assetId, mime: loaded.mime, bytes: loaded.bytes.length, width: null, height: null }))
  }

  async read({ id, taskId, kind, content, updatedAt }: Widget): Promise<void> {
    if (kind === 'task-list') {
      const items = ownTaskItems(await taskListContent(content, taskId)) ?? []
      const body = items.map(({ title, done }) => `- [${done ? 'x' : ' '}] ${title.replace(/\s+/g, ' ')}`).join('\n')
      return this.keep(`l:${id}`, body, () => ({ type: 'text', format: 'markdown', body }))
    }
    if (!content || PRIVATE_WIDGET_KINDS.has(kind)) return
    const family = familyOf(kind)
    // Words show themselves, whatever ids stand in them.
    const isKept = family === 'figures' && canOthersChange(taskId) && !(await api.wires.isForAll(id, id))
    if (isKept || (kind !== 'page' && family !== 'text' && (await keptOff(this.deskId, content)).length)) {
      for (const key of [`n:${id}`, ...Array.from('tdsgpaf', (prefix) => `${prefix}:${content}`)]) this.forget(key)
      return
    }
    // They show tables, which change without the widget.
    if (family === 'figures') return this.keep(`n:${id}`, `${updatedAt} ${dataRevision}`, () => readFigures(kind, content, true))
    if (kind === 'table') {
      const table = await readTable(this.deskId, content.trim())
      const version = table ? JSON.stringify(table) : ''
      return this.keep(`t:${content}`, version, () => table)
    }
    if (kind === 'page') return this.keep(`d:${content}`, String(updatedAt), () => writtenHtml(this.deskId, content))
    if (['doc', 'living-doc', 'sheet', 'slides', 'map', 'design', 'draw'].includes(kind)) return this.readDocument(kind, content)
    if (ASSET_FAMILIES.has(family)) return this.readAsset(kind, content)
    if (family === 'diagram')
      return this.keep(`g:${content}`, '', () => (kind === 'mindmap' ? mindmapToDiagram(content) : flowToDiagram(content)))
  }

  async capture(widget: Widget): Promise<void> {
    if ((await keptOff(this.deskId, widget.content)).length) return this.forget(`c:${widget.id}`)
    const version = `${widget.updatedAt} ${widget.width} ${widget.height}`
    await this.keep(`c:${widget.id}`, version, async () => {
      const { captureWidgetHtml } = await import('./capture.tsx')
      const html = await captureWidgetHtml(widget)
      if (!html) return null
      const assetId = `cap${await sha256(widget.id, html)}`
      if (this.cache.get(`c:${widget.id}`)?.value === assetId) return assetId
      const sent = await api.liveDesk.uploadAsset(this.deskId, assetId, 'text/plain', new TextEncoder().encode(html))
      return sent.ok ? assetId : null
    })
  }
}

/** One widget that cannot be read keeps none of the others back. */
async function forEach(widgets: readonly Widget[], work: (widget: Widget) => Promise<void>): Promise<void> {
  for (const widget of widgets) {
    if (widget.archived) continue
    try {
      await work(widget)
    } catch (error) {
      console.error('[live desks] a widget could not be read:', error)
    }
  }
}

/** Whether anything new was read. */
export async function resolveLiveDeskResources(deskId: string, widgets: readonly Widget[], cache: LiveDeskCache): Promise<boolean> {
  const reader = new Reader(deskId, cache)
  await forEach(widgets, (widget) => reader.read(widget))
  return reader.changed
}

/** One after the other, with room for the window's own work between them. */
export async function captureChanged(deskId: string, widgets: readonly Widget[], cache: LiveDeskCache): Promise<boolean> {
  const reader = new Reader(deskId, cache)
  await forEach(
    widgets.filter(({ kind }) => familyOf(kind) === 'capture'),
    async (widget) => {
      await reader.capture(widget)
      await new Promise((done) => setTimeout(done))
    },
  )
  return reader.changed
}
