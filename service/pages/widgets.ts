// One widget of a shared desk, as a visitor sees it.

import { cellOnPage } from '../../shared/cells/cellText.ts'
import { FIGURE_KINDS, type ShownFigures } from '../../shared/charts/shownFigures.ts'
import { isPlaceholderText } from '../../shared/contentText/plainText.ts'
import { widgetToText } from '../../shared/contentText/widgetText.ts'
import { fileAddressOf } from '../../shared/fileAddress.ts'
import { readMindMapContent } from '../../shared/mindmap/content.ts'
import { outlineHtml } from '../../shared/mindmap/outline.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { namesInContent } from '../../shared/widgetContent/names.ts'
import { ownTaskItems } from '../../shared/widgetContent/taskList.ts'
import { documentHtml } from './documents.ts'
import { figuresHtml } from './figures.ts'
import { cleanMarkup, gridHtml, markdownHtml, plainHtml, richTextHtml, safeLink, taskHtml } from './markup.ts'

export interface ShownWidget {
  kind: string
  title: string
  x: number
  y: number
  width: number
  height: number
  color: string | null
  /** Markup, clean. Empty where there is nothing to show. */
  body: string
  /** A line in place of the widget: it stayed with its owner. */
  kept?: string
}
export interface ShownTable {
  columns: { id: string; type?: string; label: string }[]
  rows: { cells: Record<string, unknown> }[]
}
/** What lies beside a desk's widgets. */
export interface Around {
  table?(id: string): ShownTable | null
  document?(id: string): { docType: string; body: unknown } | null
  /** Where a browser finds a stored file. */
  file?(id: string): { address: string; name: string; mimeType: string } | null
  /** What a chart or a figure shows of its table. */
  figures?(kind: string, content: string): ShownFigures | null
  /** The tasks of the widget's desk. */
  tasks?(): ShownTask[]
  /** How the giver wants a website to show. */
  site?(): ShownSite | null
}
export interface ShownTask {
  title: string
  done: boolean
  dueAt: number | null
}
export interface ShownSite {
  url: string
  /** A picture of the page as somebody sees it who is not signed in. */
  picture?: string
  /** A page that may stand in a frame. */
  frame?: string
}
const MOST_ROWS = 200
const dayOf = (at: number) =>
  new Date(at).toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short', timeZone: 'UTC' })
const PRIVATE = /^(.*?)\s*—\s*not available publicly$/i

export const tableHtml = ({ columns, rows }: ShownTable): string => {
  const cells = rows.slice(0, MOST_ROWS).map((row) => columns.map((column) => cellOnPage(column, row.cells[column.id])))
  return gridHtml(
    columns.map(({ label }) => label),
    cells,
  )
}
export function fileHtml({ address, name, mimeType }: { address: string; name: string; mimeType: string }): string {
  const source = escapeHtml(address)
  if (/^image\/(?!svg)/.test(mimeType)) return `<img class="full" src="${source}" alt="${escapeHtml(name)}" loading="lazy">`
  if (mimeType.startsWith('audio/')) return `<audio controls preload="none" src="${source}"></audio>`
  if (mimeType.startsWith('video/')) return `<video class="full" controls preload="none" src="${source}"></video>`
  return `<p><a href="${source}" download>${escapeHtml(name)}</a></p>`
}
export const siteHtml = (address: unknown): string => {
  const href = safeLink(address)
  if (!href || !URL.canParse(href)) return ''
  return `<p><a href="${escapeHtml(href)}" rel="noopener nofollow" target="_blank">${escapeHtml(new URL(href).host)}</a></p>`
}

/** As little as a site needs to work; it cannot reach the page around it. */
const FRAME =
  'sandbox="allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox" referrerpolicy="strict-origin" loading="lazy"'
function shownSiteHtml({ url, picture, frame }: ShownSite): string {
  const href = safeLink(url)
  if (!href) return ''
  if (frame && safeLink(frame)) return `<iframe class="capture" ${FRAME} src="${escapeHtml(frame)}" title="${escapeHtml(url)}"></iframe>`
  if (!picture) return siteHtml(url)
  return `<a class="shot" href="${escapeHtml(href)}" rel="noopener nofollow" target="_blank"><img src="${escapeHtml(picture)}" alt="Open the real site" loading="lazy"></a>`
}

const SITES = new Set(['webview', 'gdoc', 'gsheet', 'gslide'])
const DOCUMENTS = new Set(['doc', 'sheet', 'slides', 'map', 'design', 'draw', 'living-doc'])
/** They show the whole workspace, of which nothing came along. */
const OVERVIEWS = new Set(['calendar', 'attention'])
const FILES = new Set(['image', 'video', 'pdf', 'audio', 'file'])
const PICTURES = new Set(['gallery', 'image-gen'])

const drawnDocuments = new WeakMap<object, string>()
/** Several widgets may show the same one. */
function drawnOnce(document: { docType: string; body: unknown }): string {
  const html = drawnDocuments.get(document) ?? documentHtml(document.docType, document.body)
  drawnDocuments.set(document, html)
  return html
}

export function contentHtml({ kind, title, content }: { kind: string; title: string; content: string }, around: Around): string {
  const json = parseJson(content)
  if (OVERVIEWS.has(kind)) return ''
  if (kind === 'sticky' || kind === 'note' || kind === 'markdown') return markdownHtml(content)
  if (kind === 'page')
    return isObject(json) ? richTextHtml(json) : /<[a-z][^>]*>/i.test(content) ? cleanMarkup(content) : plainHtml(content)
  if (kind === 'card' && isObject(json))
    return `${json.title ? `<p><strong>${escapeHtml(String(json.title))}</strong></p>` : ''}${markdownHtml(String(json.body ?? ''))}`
  const site = SITES.has(kind) ? around.site?.() : null
  if (site) return shownSiteHtml(site)
  if (SITES.has(kind)) return siteHtml(content)
  if (kind === 'mindmap') return cleanMarkup(outlineHtml(readMindMapContent(content).root))
  if (kind === 'table') {
    const table = around.table?.(content.trim())
    if (table) return tableHtml(table)
  }
  if (DOCUMENTS.has(kind)) {
    const document = around.document?.(content.trim())
    const shown = document && drawnOnce(document)
    if (shown) return shown.replace(/zv-file:\/\/([\w-]+)/g, (_, id: string) => escapeHtml(around.file?.(id)?.address ?? ''))
  }
  if (FILES.has(kind)) {
    const address = fileAddressOf(content)
    const file = address.startsWith('zv-file://') && around.file?.(address.slice('zv-file://'.length))
    if (file) return fileHtml(file)
    if (/^data:image\/(?!svg)[\w+-]+;base64,/.test(address))
      return `<img class="full" src="${escapeHtml(address)}" alt="${escapeHtml(title)}">`
    return siteHtml(address)
  }
  const tasks = kind === 'task-list' ? (ownTaskItems(content) ?? around.tasks?.()) : null
  if (tasks) return `<ul>${tasks.map(({ title: task, done, dueAt }) => taskHtml(task, done, dueAt ? dayOf(dueAt) : '')).join('')}</ul>`
  if (FIGURE_KINDS.has(kind)) {
    const figures = around.figures?.(kind, content)
    return figures ? figuresHtml(figures) : ''
  }
  const table = (id: string) => {
    const found = around.table?.(id)
    return found ? { title, columns: found.columns, rows: found.rows.map(({ cells }) => cells) } : null
  }
  const files = namesInContent(kind, content).files.flatMap((id) => around.file?.(id) ?? [])
  const { text } = widgetToText({ id: '', taskId: '', kind, title, content }, { table })
  // A gallery would only say how many there are.
  const isSaid = isPlaceholderText(text) || (files.length > 0 && PICTURES.has(kind))
  return files.map(fileHtml).join('') + (isSaid ? '' : markdownHtml(text))
}

/** A private widget left a note in its place. */
export const keptIn = (kind: string, title: string, content: string): string | null =>
  kind === 'sticky' && !title ? (PRIVATE.exec(content.trim())?.[1] ?? null) : null
