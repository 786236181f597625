// What a widget hands on through a wire, and what the text of a wire becomes in the widget at its end.
import { readCell } from '../../../shared/cellValues.ts'
import { mindmapOutline } from '../../../shared/contentText/lists.ts'
import { cutText } from '../../../shared/cutText.ts'
import { pageToText, textToPage } from '../../../shared/markdown/pageText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { FieldType } from '../../../shared/records/table.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { type Region, regionOf } from '../../../shared/sheets/region.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { readInboundHook } from '../../../shared/widgetContent/inboundHook.ts'
import { newMindmapContent, type Outline } from '../../../shared/widgetContent/mindmap.ts'
import { ownTaskItems } from '../../../shared/widgetContent/taskList.ts'
import { parseWireConfig } from '../lib/agentContent.ts'
import { api } from '../lib/api/index.ts'
import { treeOfBody } from '../lib/richText/body.ts'

const TEXT_KINDS = new Set(['sticky', 'note', 'markdown'])
/** In these, people write amounts and days in their own way. Tables and programs write them all alike. */
const WRITTEN_KINDS = new Set([...TEXT_KINDS, 'card', 'page', 'doc'])
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

const tableText = async (id: string) => ((await api.tables.inWords(id, true)) ?? []).map((row) => row.join('\t')).join('\n')

export async function wireText(widget: Widget): Promise<string> {
  const { kind, content } = widget
  if (TEXT_KINDS.has(kind)) return content
  const stored = parseJson(content)
  if (kind === 'agent') {
    const { lastText, lastOutput } = parseWireConfig(content)
    return typeof lastText === 'string' ? lastText : lastOutput
  }
  if (kind === 'inbound-hook') return readInboundHook(content).lastPayload
  if (kind === 'card' && isObject(stored)) return [textOf(stored.title), textOf(stored.body)].filter(Boolean).join('\n')
  if (kind === 'page') return isObject(stored) ? pageToText(stored) : content
  if (kind === 'doc') {
    const document = content.trim() ? await api.documents.get(content.trim()) : null
    return pageToText(treeOfBody(document?.body))
  }
  if (kind === 'table') return tableText(content)
  if (kind === 'mindmap' && isObject(stored)) return mindmapOutline(stored.root)
  if (kind === 'task-list') {
    const items = ownTaskItems(content)
    if (items) return items.map(({ title }) => title).join('\n')
  }
  return api.wires.readSource(widget.id)
}

const MOST_TITLE = 100

function toCard(text: string, before: unknown): string {
  const lines = text.split('\n')
  const first = lines.findIndex((line) => line.trim())
  const named = (lines[first] ?? '').trim().replace(/^(?:#+\s*|[-*]\s+)/, '')
  const title = named.slice(0, MOST_TITLE)
  // A whole paragraph is no title: it stands in the card as well.
  const body = lines
    .slice(named.length > MOST_TITLE ? first : first + 1)
    .join('\n')
    .trim()
  const accent = (isObject(before) && textOf(before.accent)) || '#6366f1'
  return JSON.stringify({ ...(isObject(before) && before), title: title || 'Note', body: title || body ? body : text, accent })
}

/** The first line is the middle of the map; what stands further in belongs to the line above. */
function toMindmap(text: string): string {
  const lines = text.split('\n').filter((line) => line.trim())
  const label = (line: string) => line.trim().replace(/^[-*]\s+/, '')
  const roots: Outline[] = []
  const above: { depth: number; children: Outline[] }[] = []
  for (const line of lines.slice(1)) {
    const depth = line.length - line.trimStart().length
    while (above.length && (above.at(-1)?.depth ?? 0) >= depth) above.pop()
    const children: Outline[] = []
    ;(above.at(-1)?.children ?? roots).push({ label: label(line), children })
    above.push({ depth, children })
  }
  return newMindmapContent(label(lines[0] ?? ''), roots)
}

export const regionOfSource = ({ kind }: Widget): Region | undefined => (WRITTEN_KINDS.has(kind) ? regionOf() : undefined)

/** Null for a widget that takes no text from a wire. `region`: of whoever wrote it. */
export function wireTextToContent({ kind, content }: Pick<Widget, 'kind' | 'content'>, text: string, region?: Region): string | null {
  const stored = parseJson(content)
  if (TEXT_KINDS.has(kind)) return text
  if (kind === 'card') return toCard(text, stored)
  if (kind === 'page') return JSON.stringify(textToPage(text))
  if (kind === 'mindmap') return toMindmap(text)
  if (kind === 'shape') {
    return isObject(stored) ? JSON.stringify({ ...stored, label: pageToText(textToPage(text)).replace(/\s+/g, ' ').slice(0, 60) }) : null
  }
  if (kind === 'field') {
    const def = isObject(stored) ? stored.def : null
    if (!isObject(def)) return null
    const type = (textOf(def.type) || 'text-short') as FieldType
    const { value } = readCell({ type, config: isObject(def.config) ? def.config : {} }, text, region)
    if (value === undefined) throw new Error(`“${cutText(text.trim(), 40)}” does not fit this field, so it keeps its value.`)
    return JSON.stringify({ ...(stored as object), value })
  }
  if (kind === 'webview' || kind === 'file' || kind === 'image') {
    const [address] = /https?:\/\/[^\s<>"')\]]*[^\s<>"')\].,;:!?]/i.exec(text) ?? []
    return (address && toHttpUrl(address)?.href) || null
  }
  return null
}
