// Runs the agents of a desk: when the user says so, every so often, or when something wired into them has changed.
import type { ChatProposal } from '../../../shared/assistant/types.ts'
import type { Widget, WidgetLink } from '../../../shared/records/widget.ts'
import { applyProposal } from '../assistant/index.ts'
import { type AgentRunEntry, type AgentWidgetContent, parseWireConfig, recordAgentRun, serializeAgentContent } from '../lib/agentContent.ts'
import { resolveAgentProfile, useAgentProfileStore } from '../lib/agentProfiles.ts'
import { api } from '../lib/api/index.ts'
import { settleDocument } from '../lib/documentSaver/documentSaver.ts'
import { flushDrafts } from '../lib/drafts.ts'
import { guestIdOfWidget, readWebviewText } from '../lib/guests/deskWebviews.ts'
import { mayRunByItself } from '../lib/services/othersOnDesk.ts'
import { fromUser, noteAccepted, type Path, pathOf, writeRecordThrough, writeThrough } from '../lib/stores/origins.ts'
import { onShownChange } from '../lib/stores/shownChanges.ts'
import { onWidgetChange } from '../lib/stores/widgetChanges.ts'
import { useWidgetStore, widgetById } from '../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { widgetDisplayTitle } from '../lib/widgetFrame/lookups.ts'
import { useAgentRunStore } from './agentRuns.ts'
import { proposeWrite } from './proposeWrite.ts'

const AGENT_ONCHANGE_DEBOUNCE_MS = 1200
const NARRATED =
  'The agent described its work instead of writing it, so nothing was saved. Run it again — its instruction may need to ask for the finished text directly.'

const messageOf = (error: unknown) => (error instanceof Error && error.message) || String(error)

/** The user may have gone to another desk meanwhile. */
async function findWidget(id: string, deskId: string): Promise<Widget | null> {
  const widget = useWidgetStore.getState().deskId === deskId ? widgetById(id) : await api.widgets.get(id)
  return widget?.taskId === deskId && !widget.archived ? widget : null
}

interface Outcome extends AgentRunEntry {
  /** What is written into other widgets, where the output says more. */
  text?: string
}

async function record(agent: Widget, { text, ...run }: Outcome, path: Path) {
  await flushDrafts(agent.id)
  const now = await findWidget(agent.id, agent.taskId)
  if (!now) return
  const next = recordAgentRun(parseWireConfig(now.content), run)
  const content = serializeAgentContent(run.error ? next : { ...next, lastText: text })
  await writeThrough(agent.id, new Set([...path, agent.id]), () => useWidgetStore.getState().update(agent.id, { content }), content)
}

async function settle(sources: readonly Widget[]) {
  await Promise.all(
    sources.flatMap(({ id, kind, content }) => [
      flushDrafts(id),
      ...(kind === 'doc' ? [settleDocument(content.trim()).catch(() => {})] : []),
    ]),
  )
}

interface Start {
  /** What the change that started it has come through. */
  path?: Path
  /** A timer or a change has started it. */
  unattended?: boolean
}

const AGENTS_OF_OTHERS = {
  text: 'Agents on a shared desk want to run by themselves, with your AI.',
  title: 'Let the agents on this desk run by themselves?',
  body: 'Others can change what they do and how often. They run on your computer while the desk is open here, and what they ask your AI is yours to pay for.',
}

/** Never fails: what went wrong stands in the agent's own history. */
export async function runAgentWidget(id: string, { path = fromUser, unattended = false }: Start = {}): Promise<void> {
  const { running, setRunning } = useAgentRunStore.getState()
  const found = widgetById(id)
  if (id in running || found?.kind !== 'agent') return
  if (unattended && !mayRunByItself(found.taskId, 'agents', AGENTS_OF_OTHERS)) return
  setRunning(id, true)
  const wires = useWidgetLinkStore.getState().links.filter(({ targetWidgetId }) => targetWidgetId === id)
  const entry = (run: Partial<Outcome>): Outcome => ({ at: Date.now(), output: '', inputCount: wires.length, ...run })
  try {
    await flushDrafts(id)
    const agent = widgetById(id) ?? found
    const content = parseWireConfig(agent.content)
    if (!content.instruction.trim()) {
      return await record(agent, entry({ inputCount: 0, error: 'Give the agent an instruction first.' }), path)
    }
    const answer = await ask(agent, content, wires, unattended)
    if (answer.ok) await deliver(agent, answer, entry, path)
    else if (!answer.stopped) await record(agent, entry({ error: answer.error || 'Agent run failed.' }), path)
  } catch (error) {
    await record(found, entry({ error: messageOf(error) }), path).catch((fault: unknown) =>
      console.error('[agents] a run was not noted', fault),
    )
  } finally {
    setRunning(id, false)
  }
}

async function ask(
  { id, taskId }: Widget,
  { instruction, profileId }: AgentWidgetContent,
  wires: readonly WidgetLink[],
  unattended: boolean,
) {
  const sources = wires.flatMap(({ enabled, sourceWidgetId }) => (enabled && widgetById(sourceWidgetId)) || [])
  await settle(sources)
  const sites = sources.filter(({ kind }) => kind === 'webview')
  const pages = await Promise.all(sites.map(async (site) => [site.id, await readWebviewText(site.id)] as const))
  const browser = sites.map((site) => guestIdOfWidget(site.id)).find((guest) => guest !== null)
  const { systemPrompt } = resolveAgentProfile(profileId, useAgentProfileStore.getState().custom)
  const live = Object.fromEntries(pages.flatMap(([site, text]) => (text ? [[site, text]] : [])))
  return api.agents.run(id, taskId, instruction, live, systemPrompt, browser ?? undefined, unattended)
}

type Answer = Extract<Awaited<ReturnType<typeof ask>>, { ok: true }>

async function deliver(agent: Widget, answer: Answer, entry: (run: Partial<Outcome>) => Outcome, path: Path) {
  const { destinationWidgetId, destinationMode, destinationAutoApply } = parseWireConfig(
    (await findWidget(agent.id, agent.taskId))?.content ?? '',
  )
  const text = answer.text ?? answer.output
  const run = entry({ output: answer.output, text: answer.text })
  let proposals = [...(answer.proposals ?? [])]
  const target = destinationWidgetId ? await findWidget(destinationWidgetId, agent.taskId) : null
  const write = target && proposeWrite(target, text, destinationMode, agent.title.trim())
  if (write === 'narrates') run.error = NARRATED
  else if (write && target) {
    proposals = proposals.filter((one) => one.kind !== 'update-widget' || one.widgetId !== target.id)
    if (destinationAutoApply) {
      const label = widgetDisplayTitle(target)
      const context = { activeTaskId: agent.taskId, resolvedIds: new Map<string, string>() }
      const came = new Set([...path, agent.id])
      const apply = () => applyProposal(write, context)
      const writing = target.kind === 'doc' ? writeRecordThrough(target.content.trim(), came, apply) : writeThrough(target.id, came, apply)
      const result = await writing.catch((error: unknown) => ({
        ok: false,
        message: messageOf(error),
      }))
      if (result.ok) Object.assign(run, { output: `Written to ${label}.\n\n${answer.output}`, text })
      else run.error = `Could not write to ${label}: ${result.message}`
    } else proposals.unshift(write)
  }
  await record(agent, run, path)
  const { setProposals, clearProposals } = useAgentRunStore.getState()
  const { invocationId, agentSlug } = answer
  if (proposals.length) setProposals(agent.id, proposals, invocationId && agentSlug ? { invocationId, agentSlug } : undefined)
  else clearProposals(agent.id)
}

export const stopAgentWidget = (id: string): Promise<void> => api.agents.stop(id)

/** The table or document into which the proposal writes. */
const recordOf = (proposal: ChatProposal): string | null => {
  if (proposal.kind === 'edit-document') return proposal.documentId
  return proposal.kind === 'set-cell' || proposal.kind === 'add-table-row' ? proposal.tableId : null
}

/** What the agent wrote for that widget is not accepted yet, or is just being written: nothing new to work on. */
const waitsFor = (agentId: string, { id, content }: Widget) =>
  useAgentRunStore
    .getState()
    .proposals[agentId]?.some((one) => (one.kind === 'update-widget' && one.widgetId === id) || recordOf(one) === content.trim())

/** What the user has accepted is still the agent's when the core tells of the change. */
function noteDecided(now: Proposals, before: Proposals) {
  if (now === before) return
  for (const [agentId, proposed] of Object.entries(before)) {
    for (const proposal of proposed) {
      const recordId = now[agentId]?.includes(proposal) ? null : recordOf(proposal)
      if (recordId) noteAccepted(recordId, new Set([agentId]))
    }
  }
}
type Proposals = ReturnType<typeof useAgentRunStore.getState>['proposals']

const waiting = new Map<string, ReturnType<typeof setTimeout>>()

function startFedAgents(changed: Widget, path: Path) {
  // What an agent notes down about its own run starts nobody.
  if (path.has(changed.id)) return
  for (const { sourceWidgetId, targetWidgetId, enabled } of useWidgetLinkStore.getState().links) {
    const agent = sourceWidgetId === changed.id && enabled && !path.has(targetWidgetId) ? widgetById(targetWidgetId) : undefined
    if (agent?.kind !== 'agent') continue
    const content = parseWireConfig(agent.content)
    if (!content.enabled || content.trigger !== 'onChange' || waitsFor(agent.id, changed)) continue
    clearTimeout(waiting.get(agent.id))
    const run = () => {
      waiting.delete(agent.id)
      void runAgentWidget(agent.id, { path: new Set([...path, changed.id]), unattended: true })
    }
    waiting.set(agent.id, setTimeout(run, AGENT_ONCHANGE_DEBOUNCE_MS))
  }
}

/** Returns what ends it. */
export function followAgents(): () => void {
  const clocks = new Map<string, { seconds: number; timer: ReturnType<typeof setInterval> }>()
  let seen: readonly Widget[] | null = null
  // The timers belong to the desk and not to the bodies of its agents, which go away out of view.
  const setClocks = () => {
    const { widgets } = useWidgetStore.getState()
    if (widgets === seen) return
    seen = widgets
    const wanted = new Map<string, number>()
    for (const { id, kind, archived, content } of widgets) {
      if (kind !== 'agent' || archived) continue
      const { enabled, trigger, intervalSec } = parseWireConfig(content)
      if (enabled && trigger === 'interval') wanted.set(id, intervalSec)
    }
    for (const [id, { seconds, timer }] of clocks) {
      if (wanted.get(id) === seconds) continue
      clearInterval(timer)
      clocks.delete(id)
    }
    for (const [id, seconds] of wanted) {
      if (clocks.has(id)) continue
      clocks.set(id, { seconds, timer: setInterval(() => void runAgentWidget(id, { unattended: true }), seconds * 1000) })
    }
  }
  setClocks()
  const ends = [
    useWidgetStore.subscribe(setClocks),
    onWidgetChange((widget, { type, patch }) => {
      if (type === 'updated' && patch?.content !== undefined) startFedAgents(widget, pathOf(widget.id, patch.content))
    }),
    onShownChange((widget, { path, isReceived }) => !isReceived && startFedAgents(widget, path)),
    useAgentRunStore.subscribe(({ proposals }, before) => noteDecided(proposals, before.proposals)),
  ]
  return () => {
    for (const end of ends) end()
    for (const { timer } of clocks.values()) clearInterval(timer)
    for (const timer of waiting.values()) clearTimeout(timer)
    waiting.clear()
  }
}
