// A run for an agent widget: its wires say what it reads, what it writes and what it may change.
import { cutText } from '../../../shared/cutText.ts'
import { isObject, parseJson } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { getNode } from '../../db/nodes.ts'
import { getTable, listRows } from '../../db/tables.ts'
import { listLinksByTask } from '../../db/widgetLinks.ts'
import { getWidget } from '../../db/widgets.ts'
import { isDeskOfSeveral, isReadForAll } from '../../knowledge/content/index.ts'
import { liveWidget } from '../../knowledge/content/widgetInputs.ts'
import { recordInvocation } from '../agentFiles/records.ts'
import { messageOf, refused } from '../features/askModel.ts'
import { asOneLine } from '../prompt/index.ts'
import { describeWidgetForAgent, named, outputFormatHint } from './describe.ts'
import { type ActionScope, type DeskAgentResult, runDeskAgent } from './run.ts'

const ROWS = 12
const CELL = 24
const DOCUMENTS = new Set(['doc', 'sheet', 'slides', 'map'])

export function actionScope(widgets: readonly Widget[]): ActionScope | undefined {
  if (!widgets.length) return
  const [tableIds, documentIds] = [new Set<string>(), new Set<string>()]
  const entries = widgets.map(({ id, kind, title, content }) => {
    const lines = [`- widgetId=${id} kind=${kind}${named(title)}`]
    const held = content.trim()
    const table = kind === 'table' ? getTable(held) : null
    if (table) {
      tableIds.add(table.id)
      const { columns } = table.schema
      lines.push(
        `    tableId=${table.id} columns=[${columns.map((column) => `${column.label}(id:${column.id},${column.type})`).join(', ')}]`,
      )
      const first = columns[0]?.id ?? ''
      const rows = listRows(table.id).slice(0, ROWS)
      const said = (value: unknown) => cutText(asOneLine(typeof value === 'object' ? '' : String(value ?? '')), CELL)
      if (rows.length) lines.push(`    rowIds: ${rows.map((row) => `${row.id}="${said(row.cells[first])}"`).join(', ')}`)
    }
    if (DOCUMENTS.has(kind) && held) {
      documentIds.add(held)
      lines.push(`    documentId=${held}`)
    }
    return lines.join('\n')
  })
  return { text: entries.join('\n'), widgetIds: new Set(widgets.map(({ id }) => id)), tableIds, documentIds }
}

const distinct = (widgets: readonly Widget[]) => [...new Map(widgets.map((widget) => [widget.id, widget])).values()]

/** The oldest wire first. The chosen destination is an output like those that are wired. */
export function endsOfAgent(agentId: string, deskId: string): { inputs: Widget[]; outputs: Widget[] } {
  const links = listLinksByTask(deskId).filter(({ enabled }) => enabled)
  const stored = parseJson(getWidget(agentId)?.content)
  const chosen = isObject(stored) && typeof stored.destinationWidgetId === 'string' ? stored.destinationWidgetId : null
  const find = (ids: readonly string[]) => distinct(ids.filter((id) => id !== agentId).flatMap(liveWidget))
  return {
    inputs: find(links.flatMap((link) => (link.targetWidgetId === agentId ? [link.sourceWidgetId] : []))),
    outputs: find([
      ...links.flatMap((link) => (link.sourceWidgetId === agentId ? [link.targetWidgetId] : [])),
      ...(chosen && getWidget(chosen)?.taskId === deskId ? [chosen] : []),
    ]),
  }
}

export interface AgentRunRequest {
  agentId: string
  deskId: string
  instruction: string
  /** Page text by widget id, as the window reads it. */
  live?: Readonly<Record<string, unknown>>
  persona?: string
  browser?: number
  unattended?: boolean
}

const running = new Map<string, AbortController>()

export async function runAgentWidget(request: AgentRunRequest): Promise<RunAnswer | { ok: false; error: string; stopped: true }> {
  const { agentId, deskId, instruction, persona, unattended } = request
  // What somebody else has put there must not read the user's own mail or accounts by itself.
  const isSeen = !unattended || !isDeskOfSeveral(deskId)
  const { live = {}, browser }: Pick<AgentRunRequest, 'live' | 'browser'> = isSeen ? request : {}
  if (running.has(agentId)) return refused('This agent is already running.')
  const control = new AbortController()
  running.set(agentId, control)
  const stopped = () => ({ ok: false as const, error: 'Stopped.', stopped: true as const })
  try {
    const { inputs, outputs } = endsOfAgent(agentId, deskId)
    const described = await Promise.all(
      inputs.map((widget) => {
        const text = live[widget.id]
        return describeWidgetForAgent(widget, typeof text === 'string' ? text : undefined)
      }),
    )
    if (control.signal.aborted) return stopped()
    const result = await runDeskAgent(
      {
        ...{ instruction, persona, unattended },
        inputs: described,
        outputs: outputs.map((widget) => ({ kind: widget.kind, title: widget.title.trim(), format: outputFormatHint(widget) })),
        ...(browser === undefined ? { scope: actionScope(distinct([...inputs, ...outputs]).filter(isReadForAll)) } : { browser }),
      },
      control.signal,
    )
    return control.signal.aborted ? stopped() : recordRun(request, result)
  } catch (fault) {
    return control.signal.aborted ? stopped() : refused(messageOf(fault))
  } finally {
    running.delete(agentId)
  }
}

type RunAnswer = DeskAgentResult & { invocationId?: string; agentSlug?: string }

/** What becomes of its proposals counts for the agent, so the run is noted first. */
function recordRun({ agentId, deskId }: AgentRunRequest, result: DeskAgentResult): RunAnswer {
  if (!result.ok || !result.proposals?.length) return result
  const agentName = getWidget(agentId)?.title.trim() || 'Desk agent'
  const agentSlug =
    agentName
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, '-')
      .replace(/^-|-$/g, '') || `desk-agent-${agentId}`
  try {
    const { id: invocationId } = recordInvocation({
      agentSlug,
      agentName,
      nodeId: deskId,
      nodeLabel: getNode(deskId)?.title ?? '',
      rootPath: [],
      reply: result.output,
      proposals: result.proposals,
      conversationKey: `${deskId}:${agentId}`,
    })
    return { ...result, invocationId, agentSlug }
  } catch (error) {
    console.error('[agents] the run could not be recorded:', error)
    return result
  }
}

export const stopAgentWidget = (agentId: string): void => running.get(agentId)?.abort()
