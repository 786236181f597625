// The public picture of a desk: for each widget what a stranger may see, and nothing that could act.
import type { ShownFigures } from '../../../../shared/charts/shownFigures.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { PRIVATE_WIDGET_KINDS, placeholderReasonFor } from '../../../../shared/sharing/privateKinds.ts'
import {
  type LiveDeskProjection,
  PROJECTION_SCHEMA,
  PROJECTION_VERSION,
  type ProjectedArt,
  type ProjectedDiagram,
  type ProjectedTable,
  type ProjectedWidget,
  type Rect,
  type WidgetRender,
} from '../../../../shared/sharing/projection.ts'
import { publicLinkUrl } from '../../../../shared/sharing/publicLinkUrl.ts'
import { publicTitle } from '../../../../shared/sharing/publicWidget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { familyOf } from './families.ts'

const MOST_LETTERS = 20_000
const MOST_ROWS = 200

export interface LiveDeskResolvers {
  capture(widget: Widget): string | null
  tasks(widget: Widget): WidgetRender | null
  table(content: string): ProjectedTable | null
  document(content: string): { html: string; pageCount: number } | null
  slides(content: string): { slides: { id: string; html: string }[] } | null
  diagram(content: string): ProjectedDiagram | null
  figures(widget: Widget): ShownFigures | null
  art(content: string): ProjectedArt | null
  asset(content: string): { assetId: string; mime: string; bytes: number } | null
  file(content: string): { name: string; mime: string | null } | null
}
const nothing = () => null
const NO_RESOLVERS: LiveDeskResolvers = {
  capture: nothing,
  tasks: nothing,
  table: nothing,
  document: nothing,
  slides: nothing,
  diagram: nothing,
  figures: nothing,
  art: nothing,
  asset: nothing,
  file: nothing,
}

type Fields = Record<string, unknown>
const textIn = (value: unknown) => (typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '')
const wholeMs = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0)

/** The fields of a form block, each on its line. */
function formLines({ fields }: Fields): string {
  const shown = Array.isArray(fields) ? fields.filter(isObject).filter(({ type }) => type !== 'divider') : []
  const answer = (value: unknown) => (value === true ? 'yes' : textIn(value))
  return shown.map(({ type, label, value }) => (type === 'heading' ? textIn(label) : `${textIn(label)}: ${answer(value)}`)).join('\n')
}

/** Their words carry signs of Markdown. */
const MARKDOWN = new Set(['markdown', 'card', 'note', 'sticky'])
function textRender({ kind, content }: Widget, json: Fields): WidgetRender | null {
  const hasParts = kind === 'card' || kind === 'custom-block'
  const parts = [textIn(json.title), textIn(json.body), formLines(json)].filter((part) => part.trim())
  const body = (hasParts ? parts.join('\n\n') : content).slice(0, MOST_LETTERS)
  return body.trim() || !hasParts ? { type: 'text', body, format: MARKDOWN.has(kind) ? 'markdown' : 'plain' } : null
}

function linkRender(content: string, json: Fields): WidgetRender | null {
  const address = textIn(json.url) || content.trim()
  const link = publicLinkUrl(address) ?? publicLinkUrl(toHttpUrl(address)?.href ?? '')
  return link && { type: 'link', url: link.url, displayUrl: link.display, previewAssetId: null, framable: false }
}

function timerRender(json: Fields): WidgetRender {
  const isStopwatch = json.mode === 'stopwatch'
  const seconds = (value: unknown) => (typeof value === 'number' ? value : 0)
  const started = typeof json.startedAt === 'number' ? (Date.now() - json.startedAt) / 1000 : 0
  const elapsed = seconds(json.elapsedSec) + Math.max(0, started)
  const left = typeof json.targetSec === 'number' ? json.targetSec - elapsed : elapsed
  const valueMs = wholeMs(json.remainingMs ?? json.elapsedMs ?? (isStopwatch ? elapsed : left) * 1000)
  return {
    type: 'timer',
    valueMs,
    running: json.running === true || json.state === 'running',
    mode: isStopwatch ? 'stopwatch' : 'countdown',
  }
}

const isColour = (value: unknown): value is string => typeof value === 'string' && CSS.supports('color', value.trim())

function renderOf(widget: Widget, resolvers: LiveDeskResolvers): WidgetRender | null {
  const { kind, content, title, color } = widget
  const parsed = parseJson(content)
  const json = isObject(parsed) ? parsed : {}
  const assetId = () => resolvers.asset(content)?.assetId ?? null
  switch (familyOf(kind)) {
    case 'text':
      return kind === 'task-list' ? resolvers.tasks(widget) : textRender(widget, json)
    case 'doc': {
      const document = resolvers.document(content)
      return document && { type: 'doc', ...document }
    }
    case 'table': {
      const table = resolvers.table(content)
      if (!table) return null
      return { type: 'table', ...table, rows: table.rows.slice(0, MOST_ROWS), truncated: table.truncated || table.rows.length > MOST_ROWS }
    }
    case 'slides': {
      const deck = resolvers.slides(content)
      return deck && { type: 'slides', ...deck }
    }
    case 'image':
      // A picture from elsewhere is named, not fetched: its address may be one of the own network.
      return assetId()
        ? { type: 'image', assetId: assetId(), alt: title }
        : (linkRender(content, json) ?? { type: 'image', assetId: null, alt: title })
    case 'media':
      return { type: 'media', assetId: assetId(), media: kind === 'voice-recorder' || kind === 'audio' ? 'audio' : 'video', duration: null }
    case 'pdf':
      return { type: 'pdf', assetId: assetId(), pageCount: null }
    case 'link':
      return linkRender(content, json)
    case 'section':
      return { type: 'section', layout: widget.layout }
    case 'timer':
      return timerRender(json)
    case 'diagram': {
      const diagram = resolvers.diagram(content)
      return diagram && { type: 'diagram', ...diagram }
    }
    case 'figures': {
      const shown = resolvers.figures(widget)
      if (!shown) return null
      return 'chart' in shown ? { type: 'chart', chart: shown.chart.type, ...shown.chart.data } : { type: 'figures', ...shown }
    }
    case 'art': {
      const art = resolvers.art(content)
      return art && { type: 'art', ...art }
    }
    case 'color':
      return { type: 'color', value: [json.fill, color, content].find(isColour) ?? '#000000' }
    case 'field': {
      const definition = isObject(json.def) ? json.def : json
      const field = textIn(definition.type ?? json.fieldType) || 'text'
      return { type: 'field', label: textIn(definition.label) || title, value: textIn(json.value), field }
    }
    case 'task-link':
      return { type: 'task-link', title: textIn(json.title) || title, status: textIn(json.status) || null, publicToken: null }
    case 'file': {
      const file = resolvers.file(content)
      return { type: 'file', name: file?.name || title || 'File', mime: file?.mime ?? null, assetId: assetId() }
    }
    default:
      return null
  }
}

export function projectWidgetForLiveDesk(widget: Widget, resolvers: LiveDeskResolvers = NO_RESOLVERS): ProjectedWidget {
  const { id, kind, title, content, x, y, width, height, zIndex, color, parentSectionId } = widget
  const place = { id, rect: { x, y, width, height }, zIndex: zIndex ?? 0, parentSectionId: parentSectionId ?? null }
  if (PRIVATE_WIDGET_KINDS.has(kind)) {
    return { ...place, kind: 'sticky', title: '', color: null, render: { type: 'placeholder', reason: placeholderReasonFor(kind) } }
  }
  const own = renderOf(widget, resolvers)
  const captured = resolvers.capture(widget)
  const render: WidgetRender =
    own ?? (captured ? { type: 'capture', assetId: captured, kind } : { type: 'placeholder', reason: placeholderReasonFor(kind) })
  return {
    ...place,
    kind,
    title: publicTitle(kind, title, content),
    color: color ?? null,
    ...(captured && render.type !== 'capture' && { captureAssetId: captured }),
    render,
  }
}

function boundsOf(rects: readonly Rect[]): Rect {
  if (!rects.length) return { x: 0, y: 0, width: 0, height: 0 }
  const x = Math.min(...rects.map((rect) => rect.x))
  const y = Math.min(...rects.map((rect) => rect.y))
  const width = Math.max(...rects.map((rect) => rect.x + rect.width)) - x
  return { x, y, width, height: Math.max(...rects.map((rect) => rect.y + rect.height)) - y }
}

export interface ProjectionSource {
  deskId: string
  title: string
  revision?: number
  widgets: readonly Widget[]
  links: LiveDeskProjection['links']
  resolvers?: LiveDeskResolvers
  now?: number
}
export function buildLiveDeskProjection({
  deskId,
  title,
  revision = 0,
  widgets,
  links,
  resolvers,
  now = Date.now(),
}: ProjectionSource): LiveDeskProjection {
  const shown = widgets
    .filter(({ archived, status, kind }) => !archived && status !== 'hidden' && kind !== 'minimap')
    .map((widget) => projectWidgetForLiveDesk(widget, resolvers))
  const ids = new Set(shown.map(({ id }) => id))
  return {
    schema: PROJECTION_SCHEMA,
    version: PROJECTION_VERSION,
    deskId,
    title,
    publishedAt: now,
    revision,
    bounds: boundsOf(shown.map(({ rect }) => rect)),
    widgets: shown,
    links: links.filter(({ fromWidgetId, toWidgetId }) => ids.has(fromWidgetId) && ids.has(toWidgetId)),
    assets: [],
  }
}
