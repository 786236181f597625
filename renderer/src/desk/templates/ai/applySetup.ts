// Writes what the user accepted of a proposal into the widget. Each is one step to undo.
import { newId } from '../../../../../shared/newId.ts'
import { isObject, parseJson } from '../../../../../shared/records/common.ts'
import type { Widget, WidgetPatch } from '../../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../../shared/webAddress/toHttpUrl.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { bodyWithTree, treeOfBody } from '../../../lib/richText/body.ts'
import { widgetById } from '../../../lib/stores/widgets.ts'
import { changeWidget } from '../../menus/objectActions.ts'

export const STRUCTURED = ['page-doc', 'webview-url', 'widget-text', 'chart-config', 'widget-ref', 'widget-title'] as const
export type StructuredSetup = { applyAs: (typeof STRUCTURED)[number] } & Partial<
  Record<'pageContent' | 'chartConfig' | 'refId' | 'refTitle' | 'title' | 'text' | 'url' | 'summary', unknown>
>
const LABEL = 'Set up with AI'
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

export function appendMindmapIdeas(content: string, labels: readonly string[]): string {
  const stored = parseJson(content)
  const empty = { attachedWidgetIds: [], assignedAgentSlugs: [], pendingChildren: [] }
  const fresh = {
    root: { id: 'root', label: 'New idea', kind: 'idea', children: [], ...empty },
    selectedId: 'root',
    viewRootId: 'root',
    agentSuggestions: [],
    agentConversations: [],
    agentStats: [],
  }
  const map = isObject(stored) && isObject(stored.root) ? stored : fresh
  const root = map.root as Record<string, unknown>
  const ideas = labels.flatMap((label) =>
    label.trim() ? [{ id: newId(), label: label.trim(), kind: 'idea', children: [], ...empty }] : [],
  )
  return JSON.stringify({ ...map, root: { ...root, children: [...(Array.isArray(root.children) ? root.children : []), ...ideas] } })
}

export function appendDiagramNodes(content: string, labels: readonly string[]): string {
  const stored = parseJson(content)
  const { nodes, edges } = isObject(stored) ? stored : {}
  const old = Array.isArray(nodes) ? nodes : []
  const added = labels
    .map((label) => label.trim())
    .filter(Boolean)
    .map((label, index) => {
      const at = old.length + index
      const position = { x: 60 + (at % 5) * 170, y: 60 + (at % 6) * 110 }
      return { id: newId(), type: 'shape', position, data: { label, shape: 'rounded', color: '#dbeafe' } }
    })
  return JSON.stringify({ nodes: [...old, ...added], edges: Array.isArray(edges) ? edges : [] })
}

const BULLETS: Readonly<Record<string, string>> = { 'sticky-checklist': '- [ ] ', 'markdown-bullets': '- ', 'card-bullets': '- ' }

/** False when nothing could be written. */
export async function applySetupLines(widgetId: string, applyAs: string, lines: readonly string[]): Promise<boolean> {
  await flushDrafts(widgetId)
  const widget = widgetById(widgetId)
  const given = lines.map((line) => line.trim()).filter(Boolean)
  if (!widget || !given.length || STRUCTURED.some((form) => form === applyAs)) return false
  const before = widget.content.trimEnd()
  const content = (() => {
    if (applyAs === 'mindmap-nodes') return appendMindmapIdeas(widget.content, given)
    if (applyAs === 'diagram-nodes') return appendDiagramNodes(widget.content, given)
    const block = given.map((line) => (BULLETS[applyAs] ?? '') + line).join('\n')
    // A card is no plain text: its words go into its body.
    const card = applyAs === 'card-bullets' ? parseJson(before) : null
    if (isObject(card)) return JSON.stringify({ ...card, body: [textOf(card.body), block].filter(Boolean).join('\n') })
    return before ? `${before}\n${block}` : block
  })()
  await changeWidget(widgetId, { content }, LABEL)
  return true
}

/** These keep more than what is proposed: only its field changes. */
const FIELDS: Readonly<Record<string, string>> = { agent: 'instruction', 'image-gen': 'prompt', webhook: 'url', portal: 'targetTaskId' }

/** A page without words may hold pictures. */
function belowWhatIsThere(content: string, page: Record<string, unknown>): unknown {
  const tree = treeOfBody(content)
  const there = tree?.content?.filter(({ type, content: inside }) => type !== 'paragraph' || inside?.length) ?? []
  const added = Array.isArray(page.content) ? page.content : []
  return there.length ? bodyWithTree(parseJson(content), { type: 'doc', content: [...there, ...added] }) : page
}

function patchOf(widget: Widget, { applyAs, pageContent, chartConfig, refId, title, text, url }: StructuredSetup): WidgetPatch | null {
  const asContent = (proposed: string): WidgetPatch | null => {
    if (!proposed) return null
    if (widget.kind === 'living-doc') return { livingQuery: proposed }
    const field = FIELDS[widget.kind]
    if (!field) return { content: proposed }
    const stored = parseJson(widget.content)
    return { content: JSON.stringify({ ...(isObject(stored) && stored), [field]: proposed }) }
  }
  switch (applyAs) {
    case 'page-doc':
      return isObject(pageContent) ? { content: JSON.stringify(belowWhatIsThere(widget.content, pageContent)) } : null
    case 'chart-config':
      return isObject(chartConfig) ? { content: JSON.stringify(chartConfig) } : null
    case 'widget-ref':
      return asContent(textOf(refId))
    case 'widget-text':
      return asContent(textOf(text))
    case 'widget-title':
      return textOf(title) ? { title: textOf(title) } : null
    case 'webview-url':
      return /^https?:\/\/\S+$/i.test(textOf(url)) && toHttpUrl(textOf(url)) ? asContent(textOf(url)) : null
  }
}

export async function applySetupResult(widgetId: string, result: StructuredSetup): Promise<boolean> {
  await flushDrafts(widgetId)
  const widget = widgetById(widgetId)
  const patch = widget && patchOf(widget, result)
  if (!patch) return false
  await changeWidget(widgetId, patch, LABEL)
  return true
}
