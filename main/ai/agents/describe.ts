// Widgets as an agent reads them, and how it should write for those it writes into.
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { WAITS_TO_BE_OPENED } from '../../../shared/webAddress/waitingPage.ts'
import { getNode } from '../../db/nodes.ts'
import { listLinksByTask } from '../../db/widgetLinks.ts'
import { listWidgetsByTask } from '../../db/widgets.ts'
import { isReadForAll, mainWidgetResolvers, readFor } from '../../knowledge/content/index.ts'
import { liveWidget } from '../../knowledge/content/widgetInputs.ts'
import { extractFileText, isFailureText } from '../../knowledge/files/index.ts'
import { readWebPage } from '../chat/services.ts'
import { asOneLine } from '../prompt/index.ts'
import { documentEnding, readLinkedFile } from './linkedFile.ts'

export interface AgentWidgetDescription {
  kind: string
  title: string
  content: string
}

/** One widget inside a desk or a portal. */
const PER_WIDGET = 600
const MAX_DEPTH = 3
const MAX_CHARS = 9000
const MOST_PAGE = 12_000

export const named = (title: string): string => (title.trim() ? ` "${asOneLine(title)}"` : '')
const summaryOf = (widget: Widget): string => widgetToText(widget, mainWidgetResolvers()).text

const pageText = async (address: string, liveText?: string): Promise<string> =>
  liveText?.trim() ? liveText : address ? readWebPage(address, MOST_PAGE) : ''

async function fileText({ content, title }: Widget, liveText?: string): Promise<string> {
  const place = content.trim()
  if (!place) return '(empty file)'
  if (!/^https?:\/\//i.test(place)) {
    const id = place.replace(/^zv-file:\/\//i, '')
    const text = await extractFileText(id)
    const name = `"${title.trim() || id}"`
    return text?.trim() && !isFailureText(text) ? `File ${name}:\n\n${text}` : `(couldn't read the text of file ${name})`
  }
  const ending = documentEnding(place)
  return ending ? readLinkedFile(place, ending) : `File/link at ${place}\n\n${await pageText(place, liveText)}`
}

const ONLY_YOURS = '(this is only yours: on a desk that you share it is not read)'

/** `liveText`: what the window reads on the page of a browser. */
export async function describeWidgetForAgent(widget: Widget, liveText?: string): Promise<AgentWidgetDescription> {
  const { kind, title } = widget
  const content = async () => {
    if (!isReadForAll(widget)) return ONLY_YOURS
    if (kind === 'webview') {
      const address = widget.content.trim()
      if (widget.mode === WAITS_TO_BE_OPENED) return `Browser tab at ${address}, which the user has not opened yet`
      return `Browser tab at ${address || '(no URL)'}\n\n${await pageText(address, liveText)}`
    }
    if (kind === 'portal') return aggregatePortalContent(widget)
    if (kind === 'file' || kind === 'pdf') return fileText(widget, liveText)
    return summaryOf(widget)
  }
  return { kind, title: title.trim(), content: await content() }
}

export function deskBlock(deskId: string, isRead: (widget: Widget) => boolean = () => true): string {
  const title = getNode(deskId)?.title.trim() || 'Untitled desk'
  const widgets = listWidgetsByTask(deskId)
    .filter(({ archived, pinned, parentSectionId, kind }) => !archived && !pinned && !parentSectionId && kind !== 'minimap')
    .filter(isRead)
  if (!widgets.length) return `Desk "${title}": (empty)`
  const line = (widget: Widget) => `- [${widget.kind}${named(widget.title)}] ${cutText(asOneLine(summaryOf(widget)), PER_WIDGET)}`
  return [`Desk "${title}":`, ...widgets.map(line)].join('\n')
}

/** The desk that a portal shows, and what is wired into it, other portals included. One set of what was seen serves the whole walk. */
export function aggregatePortalContent(portal: Widget, visited: Set<string> = new Set(), depth = 0): string {
  if (depth > MAX_DEPTH) return '(nested portals too deep to follow further)'
  if (visited.has(`w:${portal.id}`)) return '(already included above)'
  visited.add(`w:${portal.id}`)
  const parts: string[] = []
  const isRead = readFor(portal.taskId)
  const stored = parseJson(portal.content)
  const deskId = isObject(stored) && typeof stored.targetTaskId === 'string' ? stored.targetTaskId : ''
  if (deskId && deskId !== portal.taskId && !visited.has(`t:${deskId}`)) {
    visited.add(`t:${deskId}`)
    parts.push(deskBlock(deskId, isRead))
  }
  for (const { sourceWidgetId, targetWidgetId } of listLinksByTask(portal.taskId)) {
    if (targetWidgetId !== portal.id) continue
    for (const source of liveWidget(sourceWidgetId).filter(isRead)) {
      parts.push(
        source.kind === 'portal'
          ? aggregatePortalContent(source, visited, depth + 1)
          : `Inherited [${source.kind}${named(source.title)}]:\n${cutText(summaryOf(source), PER_WIDGET)}`,
      )
    }
  }
  if (!parts.length) return 'This portal has no target desk and nothing wired into it yet.'
  const all = parts.join('\n\n---\n\n')
  return all.length > MAX_CHARS ? `${cutText(all, MAX_CHARS)}\n\n(…aggregation truncated to fit.)` : all
}

const FORMATS: Readonly<Record<string, string>> = {
  markdown: 'Markdown',
  page: 'a document written in Markdown (headings, bullet lists, paragraphs)',
  card: 'a short title on the first line, then the body',
  table: 'a list of items, one per line (the app turns them into typed table rows)',
  mindmap: 'an outline: the first line is the root, then one item per line',
}
const FIELD_FORMATS: Readonly<Record<string, string>> = {
  number: 'a single number',
  date: 'a date',
  checkbox: 'yes or no',
  'single-select': 'one of the field’s options',
  'multi-select': 'one of the field’s options',
}

export function outputFormatHint({ kind, content }: Pick<Widget, 'kind' | 'content'>): string {
  if (kind !== 'field') return FORMATS[kind] ?? 'plain text'
  const field = parseJson(content)
  const type = isObject(field) && isObject(field.def) ? String(field.def.type) : ''
  return FIELD_FORMATS[type] ?? 'a short single value'
}
