// Everything on a desk that runs by itself, and the next step worth proposing.
import type { Rect, Spot } from '../../../../../shared/placement/types.ts'
import type { Widget, WidgetLink } from '../../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../../shared/timeAgo.ts'
import { parseWireConfig } from '../../../lib/agentContent.ts'
import { widgetName } from '../../../lib/widgetKinds.ts'
import { placeOf } from '../../frame/places.ts'
import { wireCurve } from './curve.ts'

export type AutomationTone = 'ok' | 'idle' | 'off' | 'error' | 'stale'
export interface Automation {
  kind: 'agent' | 'transform' | 'mirror' | 'webhook'
  id: string
  title: string
  sub: string
  status: { label: string; tone: AutomationTone }
  enabled: boolean
  /** In units of the desk. */
  center: Spot
}

/** What lies in a section is stored with its place there. */
const onDesk = (widget: Widget): Rect => placeOf(widget.id) ?? widget
const centreOf = ({ x, y, width, height }: Rect): Spot => ({ x: x + width / 2, y: y + height / 2 })

function ofAgent(widget: Widget, now: number): Automation {
  const { instruction, trigger, intervalSec, enabled, lastError, lastRunAt } = parseWireConfig(widget.content)
  const when =
    trigger === 'interval' ? `every ${Math.max(1, Math.round(intervalSec / 60))}m` : trigger === 'onChange' ? 'on input change' : 'manual'
  const status = ((): Automation['status'] => {
    if (lastError) return { label: 'Last run failed', tone: 'error' }
    if (!enabled) return { label: 'Off', tone: 'off' }
    return lastRunAt ? { label: `Ran ${formatTimeAgo(lastRunAt, now)}`, tone: 'ok' } : { label: 'Ready', tone: 'idle' }
  })()
  const title = widget.title.trim() || instruction.trim() || 'Untitled agent'
  return { kind: 'agent', id: widget.id, title, sub: `Agent · ${when}`, status, enabled, center: centreOf(onDesk(widget)) }
}

function ofWire(link: WidgetLink, source: Widget, target: Widget, now: number): Automation | null {
  const { id, type, verb, enabled, lastError, lastRunAt } = link
  const isWebhook = target.kind === 'webhook'
  if (!isWebhook && type === 'context') return null
  const status = ((): Automation['status'] => {
    if (lastError) return { label: isWebhook ? 'Last send failed' : 'Last run failed', tone: 'error' }
    if (!enabled) return { label: 'Off', tone: 'off' }
    if (!lastRunAt) return { label: isWebhook ? 'Hasn’t sent yet' : 'Hasn’t run yet', tone: 'idle' }
    if (source.updatedAt > lastRunAt) return { label: 'Stale — source changed', tone: 'stale' }
    return { label: `${isWebhook ? 'Sent' : 'Ran'} ${formatTimeAgo(lastRunAt, now)}`, tone: 'ok' }
  })()
  const kind = isWebhook ? 'webhook' : type === 'mirror' ? 'mirror' : 'transform'
  const sub = {
    webhook: 'Webhook · POSTs to a URL on change',
    transform: `Transform · ${verb.trim() || 'no instruction yet'}`,
    mirror: 'Mirror · keeps target in sync',
  }[kind]
  const center = wireCurve(onDesk(source), onDesk(target)).at
  return { kind, id, title: `${widgetName(source)} → ${widgetName(target)}`, sub, status, enabled, center }
}

/** Agents first. */
export function listAutomations(widgets: readonly Widget[], links: readonly WidgetLink[], now = Date.now()): Automation[] {
  const agents = widgets.filter(({ kind, archived }) => kind === 'agent' && !archived).map((widget) => ofAgent(widget, now))
  if (!links.length) return agents
  const byId = new Map(widgets.map((widget) => [widget.id, widget]))
  const wires = links.flatMap((link) => {
    const [source, target] = [byId.get(link.sourceWidgetId), byId.get(link.targetWidgetId)]
    return (source && target && ofWire(link, source, target, now)) || []
  })
  return [...agents, ...wires]
}

export interface DeskSuggestion {
  id: string
  text: string
  /** What the assistant is asked for. */
  ask: string
}

const LEFT_OUT = new Set(['section', 'minimap', 'task-link', 'portal'])
const CONTENT = new Set(['note', 'page', 'markdown', 'doc', 'sheet', 'webview', 'pdf', 'file', 'inbox', 'task-list', 'gdoc', 'gsheet'])

export function pickDeskSuggestion(all: readonly Widget[], links: readonly WidgetLink[]): DeskSuggestion | null {
  const holdsSomething = ({ kind, content }: Widget) => kind === 'agent' || kind === 'task-list' || content.trim() !== ''
  const widgets = all.filter((widget) => !widget.pinned && !widget.archived && !LEFT_OUT.has(widget.kind) && holdsSomething(widget))
  const fed = new Set(links.filter((link) => link.enabled !== false).map((link) => link.targetWidgetId))
  const agents = widgets.filter(({ kind }) => kind === 'agent')
  const unfed = agents.find(({ id }) => !fed.has(id))
  if (unfed) {
    const text = 'Your desk agent has no inputs yet. Wire a source (a table, doc, or browser) into it so it has something to work on.'
    return { id: `agent-no-input:${unfed.id}`, text, ask: 'wire a source into my agent' }
  }
  if (agents.length) return null
  if (widgets.some(({ kind }) => kind === 'table')) {
    const text = 'You have a table but no agent. Set one up to research or enrich its rows automatically.'
    return { id: 'table-no-agent', text, ask: 'add an agent to research and enrich my table' }
  }
  if (widgets.filter(({ kind }) => CONTENT.has(kind)).length < 2) return null
  const text = 'Set up an agent to summarise or monitor what is on this desk, so it stays up to date on its own.'
  return { id: 'content-no-agent', text, ask: 'set up an agent to summarise this desk' }
}
