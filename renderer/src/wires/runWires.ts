// Carries what changes in a widget along its wires. A text that came through a widget never returns to it, so circles come to rest.

import { pageToText, textToPage } from '../../../shared/markdown/pageText.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Widget, WidgetLink } from '../../../shared/records/widget.ts'
import { applyTableAi } from '../assistant/index.ts'
import { parseWireConfig } from '../lib/agentContent.ts'
import { api } from '../lib/api/index.ts'
import { flushDrafts } from '../lib/drafts.ts'
import { readWebviewText } from '../lib/guests/deskWebviews.ts'
import { onFlush } from '../lib/link/flush.ts'
import { bodyWithTree, treeOfBody } from '../lib/richText/body.ts'
import { listsTasks, onListedTasksChange } from '../lib/stores/listedTasks.ts'
import { fromUser, type Path, pathOf, writeRecordThrough, writeThrough } from '../lib/stores/origins.ts'
import { onShownChange } from '../lib/stores/shownChanges.ts'
import { onWidgetChange, type WidgetChangeListener } from '../lib/stores/widgetChanges.ts'
import { useWidgetStore, widgetById } from '../lib/stores/widgets.ts'
import { provideWireRunner, useWireRunStatusStore } from '../lib/stores/wireStatus.ts'
import { useWidgetLinkStore } from '../lib/stores/wires.ts'
import { recordUndoWithToast, type UndoEntry } from '../lib/undo/undo.ts'
import { docTypeOfKind } from '../lib/widgetFrame/bodyHelpers.ts'
import { widgetDisplayTitle } from '../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../lib/widgetKinds.ts'
import type { ChangedElsewhere } from './changedElsewhere.ts'
import { requireAgreement, webhookAddress } from './wiresOfOthers.ts'
import { regionOfSource, wireText, wireTextToContent } from './wireText.ts'

const QUIET = 600
/** What happens to a table or document is told once a second, however fast somebody writes: a shorter rest would send on half sentences. */
const QUIET_RECORD = 1200

interface Run {
  link: WidgetLink
  path: Path
  /** False once a newer run of the same wire has begun. */
  isNewest: () => boolean
}

const counts = new Map<string, number>()
/** Wires that wait for a pause. */
const timers = new Map<string, { timer: ReturnType<typeof setTimeout>; go: () => Promise<void>; isSlow: boolean }>()
const tableSteps = new Map<string, string>()

const findWidget = async (id: string): Promise<Widget | null> => widgetById(id) ?? (await api.widgets.get(id))
const kindName = (kind: string) => findWidgetKind(kind)?.label ?? kind
const status = () => useWireRunStatusStore.getState()

/** Wires of a desk that was left meanwhile run to their end with what they were. */
function present(link: WidgetLink): WidgetLink | null {
  const { links } = useWidgetLinkStore.getState()
  const isOpen = useWidgetStore.getState().deskId === link.taskId
  return links.find(({ id }) => id === link.id) ?? (isOpen ? null : link)
}

function begin(link: WidgetLink, path: Path): Run {
  const count = (counts.get(link.id) ?? 0) + 1
  counts.set(link.id, count)
  return { link, path, isNewest: () => counts.get(link.id) === count }
}

const runsByItself = ({ type, enabled }: WidgetLink, source: Widget, target: Widget | undefined) =>
  enabled && (source.kind === 'agent' || type !== 'context' || target?.kind === 'webhook')

function schedule(source: Widget, path: Path, links: readonly WidgetLink[] = useWidgetLinkStore.getState().links, find = widgetById) {
  for (const link of links) {
    const { id, sourceWidgetId, targetWidgetId } = link
    if (sourceWidgetId !== source.id || path.has(targetWidgetId) || !runsByItself(link, source, find(targetWidgetId))) continue
    clearTimeout(timers.get(id)?.timer)
    const run = begin(link, new Set([...path, source.id]))
    const go = async () => {
      timers.delete(id)
      const now = present(link)
      if (now?.enabled) await carryQuietly({ ...run, link: now })
    }
    const quiet = source.kind === 'table' || docTypeOfKind(source.kind) ? QUIET_RECORD : QUIET
    const isSlow = link.type === 'transform' || ['table', 'webhook'].includes(find(targetWidgetId)?.kind ?? '')
    timers.set(id, { timer: setTimeout(() => void go(), quiet), go, isSlow })
  }
}

/** From one widget to the next, and on from there. */
const LONGEST_CHAIN = 20

/** The window may be about to close: what was typed last goes along as well. Nobody waits for a model or another service. */
async function carryWaiting() {
  await flushDrafts()
  for (let round = 0; round < LONGEST_CHAIN; round++) {
    const due = [...timers.values()].filter(({ isSlow }) => !isSlow)
    if (!due.length) return
    for (const { timer } of due) clearTimeout(timer)
    await Promise.all(due.map(({ go }) => go()))
  }
}

/** Only a run that went well has something new: not a changed setting, and not a failure. */
async function handOn(agent: Widget, path: Path, isOpen: boolean) {
  const { lastError, destinationWidgetId } = parseWireConfig(agent.content)
  if (lastError) return
  const links = isOpen ? useWidgetLinkStore.getState().links : await api.widgetLinks.listByTask(agent.taskId)
  // Its destination gets the text in its own way, which a copy would wipe.
  const others = links.filter(({ targetWidgetId, type }) => type === 'transform' || targetWidgetId !== destinationWidgetId)
  schedule(agent, path, others)
}

async function carryQuietly(run: Run) {
  const { id } = run.link
  status().setError(id, null)
  status().setRunning(id, true)
  try {
    await carry(run)
  } catch (error) {
    status().setError(id, messageOf(error))
  } finally {
    if (run.isNewest()) status().setRunning(id, false)
  }
}

const messageOf = (error: unknown) => (error instanceof Error && error.message) || String(error)

/** Fails with a sentence for the user, which the wire keeps. */
async function carry(run: Run): Promise<void> {
  const { link } = run
  const [source, target] = await Promise.all([findWidget(link.sourceWidgetId), findWidget(link.targetWidgetId)])
  if (!source || !target) return
  try {
    await carryBetween(run, source, target)
  } catch (error) {
    await useWidgetLinkStore
      .getState()
      .update(link.id, { lastError: messageOf(error) })
      .catch(() => {})
    throw error
  }
}

async function carryBetween(run: Run, source: Widget, target: Widget): Promise<void> {
  const { link } = run
  await requireAgreement(source, target)
  if (source.kind === 'image' || source.kind === 'video') {
    throw new Error(
      `${source.kind === 'image' ? 'An image' : 'A video'} has no text to send. Use a text file (PDF, Word, spreadsheet), a Browser, Note, Page, Document or Table as the source.`,
    )
  }
  if (target.kind === 'webhook') return sendToWebhook(link, source, target)
  if (link.type === 'transform') return transform(run, source, target)
  if (link.type === 'context' && source.kind !== 'agent') return
  if (source.kind === 'section') throw new Error('A section has no text of its own to send. Start the wire at a work widget in it.')
  if (source.kind === 'pdf' || source.kind === 'file') {
    throw new Error(
      "To use a file's contents, make this a Transform wire — it reads the text (PDF/Word/spreadsheet) with AI. A Mirror only copies text as-is.",
    )
  }
  // Between two of one kind nothing is lost on the way.
  const isSame = source.kind === target.kind && ['page', 'card', 'mindmap'].includes(source.kind)
  const text = await wireText(source)
  if (target.kind === 'table') {
    return fillTable(run, target, text, source.kind === 'agent' ? parseWireConfig(source.content).instruction : link.verb)
  }
  if (!text.trim()) return status().markRan(link.id)
  await write(run, source, target, text, isSame ? source.content : undefined)
}

async function sendToWebhook({ id }: WidgetLink, source: Widget, target: Widget) {
  const url = webhookAddress(target)
  if (!url) throw new Error('Add a URL to this webhook before sending.')
  const { ok, error } = await api.webhooks.send({ url, body: await wireText(source) })
  if (!ok) throw new Error(error || 'Send failed.')
  status().markRan(id)
}

/** What the run has come through, its source included. */
const passed = ({ path, link }: Run): Path => new Set([...path, link.sourceWidgetId])

async function fillTable(run: Run, target: Widget, text: string, request: string) {
  const { id } = run.link
  const step = JSON.stringify([request, text])
  if (text.trim() && tableSteps.get(id) !== step) {
    const answer = await writeRecordThrough(target.content.trim(), passed(run), () => applyTableAi(target.content, text, request))
    if (!answer.ok) throw new Error(answer.error || 'Could not build the table.')
    tableSteps.set(id, step)
  }
  status().markRan(id)
}

async function transform(run: Run, source: Widget, target: Widget) {
  const { link, isNewest } = run
  if (!link.verb.trim()) throw new Error('Add an instruction to this transform wire.')
  const live = source.kind === 'webview' ? await readWebviewText(source.id) : null
  const answer: unknown = await api.wires.runTransform(source.id, target.id, link.verb, live ?? undefined)
  if (!isNewest()) return
  const { ok, error, skipped, result } = isObject(answer) ? answer : {}
  if (ok !== true) throw new Error(typeof error === 'string' && error ? error : 'Transform failed.')
  if (skipped || typeof result !== 'string' || !result) return status().markRan(link.id)
  if (target.kind === 'table') return fillTable(run, target, result, link.verb)
  await write(run, source, target, result)
}

async function write(run: Run, source: Widget, { id }: Widget, text: string, asItIs?: string) {
  const { link, isNewest } = run
  // What the user is writing there is stored first: it is what the log gives back.
  await flushDrafts(id)
  const target = await findWidget(id)
  if (!target || !isNewest()) return
  if (target.kind === 'doc' || target.kind === 'sheet' || target.kind === 'slides') return writeToDocument(run, source, target, text)
  const content = asItIs ?? wireTextToContent(target, text, regionOfSource(source))
  if (content === null) {
    throw new Error(`A ${kindName(target.kind)} can't receive text from a wire. Point it at a Page, Note, Card, Sticky, Table or Document.`)
  }
  if (content === target.content) return status().markRan(link.id)
  status().pulseWire(link.id)
  await writeThrough(id, passed(run), () => useWidgetStore.getState().update(id, { content }), content)
  newestWrites.set(link.id, () => putText(id, content))
  await api.wireRuns.record({
    wireId: link.id,
    taskId: link.taskId,
    sourceWidgetId: source.id,
    targetWidgetId: id,
    sourceLabel: widgetDisplayTitle(source),
    wireType: link.type,
    verb: link.verb,
    prevContent: target.content,
    nextContent: content,
  })
  await offerWayBack(link, source, target)
  status().markRan(link.id)
}

/** What no run of the wire has written were the user's own words: one step brings them back. */
async function offerWayBack({ id: wireId }: WidgetLink, source: Widget, target: Widget) {
  const own = target.content
  if (!own.trim()) return
  const [, before] = await api.wireRuns.listByWire(wireId, 2)
  if (before?.nextContent === own) return
  tellReplaced(wireId, source, widgetDisplayTitle(target), () => putText(target.id, own))
}

const putText = (id: string, content: string) => useWidgetStore.getState().update(id, { content }, { record: false })

/** What each wire wrote last, to be written once more. Its step may be older: redone with the text of then, the target would lag behind. */
const newestWrites = new Map<string, () => Promise<unknown>>()

const tellReplaced = (wireId: string, source: Widget, target: string, undo: UndoEntry['undo']) =>
  recordUndoWithToast({
    label: `Replaced the text of “${target}” with that of “${widgetDisplayTitle(source)}”`,
    toastIcon: 'sync',
    isAnswer: true,
    undo,
    redo: async () => newestWrites.get(wireId)?.(),
  })

/** The label of the versions that wires leave. */
const BY_WIRE = 'Updated by a wire'

async function writeToDocument(run: Run, source: Widget, { kind, content }: Widget, text: string) {
  const { id } = run.link
  if (kind !== 'doc') {
    const name = kind === 'sheet' ? 'spreadsheet' : 'slide deck'
    throw new Error(`A ${name} can't receive wired text yet — point this at a Page, Note, Table or Document.`)
  }
  const documentId = content.trim()
  if (!documentId) throw new Error("This Document isn't saved yet, so there's nowhere to write.")
  const document = await api.documents.get(documentId)
  if (!document) throw new Error('The linked Document no longer exists.')
  status().pulseWire(id)
  const body = bodyWithTree(document.body, textToPage(text))
  const put = () => api.documents.update(documentId, { body }, BY_WIRE)
  // Not as the wire's: the next run would take it for its own text and replace it without a word.
  const putBack = () => api.documents.update(documentId, { body: document.body })
  const [newest] = await api.documents.listSnapshots(documentId)
  const isOwn = pageToText(treeOfBody(document.body)).trim() && !(newest?.label === BY_WIRE && newest.at >= document.updatedAt)
  if (!(await writeRecordThrough(documentId, passed(run), put))) throw new Error('Could not write to the Document.')
  newestWrites.set(id, put)
  if (isOwn) tellReplaced(id, source, document.title || 'Untitled document', putBack)
  status().markRan(id)
}

async function scheduleWhere(isWanted: (target: Widget) => boolean, source: Widget, path: Path) {
  const links = await api.widgetLinks.listByTask(source.taskId)
  const ends = links.filter(({ sourceWidgetId }) => sourceWidgetId === source.id).map(({ targetWidgetId }) => findWidget(targetWidgetId))
  const targets = (await Promise.all(ends)).filter((target) => target !== null && isWanted(target))
  const wanted = links.filter(({ targetWidgetId }) => targets.some((target) => target?.id === targetWidgetId))
  schedule(source, path, wanted, (id) => targets.find((target) => target?.id === id) ?? undefined)
}
const tellFault = (error: unknown) => console.error('[wires]', error)
const isWebhook = ({ kind }: Widget) => kind === 'webhook'

/** Another service waits for it, and the desk may stay closed for days. Its other wires run when it is opened. */
export const sendFromClosedDesk = (source: Widget, path: Path) => scheduleWhere(isWebhook, source, path).catch(tellFault)

const carryChange: WidgetChangeListener = (widget, { type, patch, isOpen }) => {
  if (type !== 'updated' || patch?.content === undefined) return
  const path = pathOf(widget.id, patch.content)
  // What others send arrives on desks that are not open, too.
  if (widget.kind === 'inbound-hook' && !isOpen) void scheduleWhere(() => true, widget, path).catch(tellFault)
  else if (widget.kind !== 'agent') schedule(widget, path)
  else if (path.has(widget.id)) void handOn(widget, path, isOpen).catch(tellFault)
}

/**
 * Returns what ends it. `missed`: what changed while this was being loaded. `changedElsewhere`: the widgets whose table or document was
 * changed while their desk was closed, as by the answers to a form, and the desks whose tasks were. Their wires run when it is opened,
 * except for webhooks, which have gone at once.
 */
export function followWires(
  missed: readonly Parameters<WidgetChangeListener>[] = [],
  changedElsewhere: Pick<ChangedElsewhere, 'get' | 'delete'> = new Map(),
): () => void {
  const carryElsewhere = (widget: Widget) => {
    const id = listsTasks(widget) ? widget.taskId : widget.id
    const path = changedElsewhere.get(id)
    if (!path) return
    void scheduleWhere((target) => !isWebhook(target), widget, path).catch(tellFault)
    // Another list of the same desk comes right after this one.
    queueMicrotask(() => changedElsewhere.delete(id))
  }
  provideWireRunner(async (id) => {
    const link = useWidgetLinkStore.getState().links.find((one) => one.id === id)
    if (link) await carry(begin(link, new Set([link.sourceWidgetId])))
  })
  const stops = [
    onFlush(carryWaiting),
    onWidgetChange(carryChange),
    onWidgetChange((widget, { type }) => type === 'loaded' && carryElsewhere(widget)),
    onShownChange((widget, { path, isReceived }) => !isReceived && schedule(widget, path)),
    onListedTasksChange((list) => schedule(list, fromUser)),
  ]
  for (const change of missed) carryChange(...change)
  // The desk may have been read before its wires.
  useWidgetStore.getState().widgets.forEach(carryElsewhere)
  return () => {
    for (const stop of stops) stop()
    provideWireRunner(null)
    for (const { timer } of timers.values()) clearTimeout(timer)
    timers.clear()
  }
}
