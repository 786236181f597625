// Every change of a custom widget but its own data: made, changed, taken back, allowed things, kept in the library.

import { composeWidgetBrief, composeWidgetChangeBrief } from '../../../../shared/customWidgets/brief.ts'
import {
  type CustomWidgetContent,
  parseCustomWidgetContent,
  withVersion,
  writeCustomWidgetContent,
} from '../../../../shared/customWidgets/content.ts'
import { NO_ANSWERS, type WidgetBriefAnswers } from '../../../../shared/customWidgets/questions.ts'
import type { CustomWidgetRecord } from '../../../../shared/records/customWidget.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askForText, askToConfirm } from '../../lib/prompt/prompts.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { givenTitle } from '../../lib/widgetKinds.ts'

type Of = Pick<Widget, 'id' | 'content' | 'title' | 'width' | 'height'>

/** What lies over the widget. */
export type CustomPane = 'describe' | 'wizard' | 'source' | 'library'
interface CustomWidgetsState {
  panes: Readonly<Record<string, CustomPane | undefined>>
  /** Widgets that the model works on, also while their desk is not open. */
  busy: Readonly<Record<string, true | undefined>>
  errors: Readonly<Record<string, string | undefined>>
}
export const useCustomWidgets = createWindowStore<CustomWidgetsState>(() => ({ panes: {}, busy: {}, errors: {} }))

export const openPane = (id: string, pane?: CustomPane) =>
  useCustomWidgets.setState(({ panes }) => ({ panes: { ...panes, [id]: panes[id] === pane ? undefined : pane } }))
const setBusy = (id: string, on: boolean) => useCustomWidgets.setState(({ busy }) => ({ busy: { ...busy, [id]: on || undefined } }))
/** Each page clears its own as it begins: where there is none, nobody needs to look. */
export function tellError(id: string, text?: string): void {
  const { errors } = useCustomWidgets.getState()
  if (errors[id] !== text) useCustomWidgets.setState({ errors: { ...errors, [id]: text } })
}

const underWay = new Map<string, Promise<unknown>>()
/** The page is made from what the core has: it may only be asked for once that is written, which mostly is at once. */
export function onceWritten(id: string, ask: () => void): void {
  const writing = underWay.get(id)
  if (writing) writing.then(ask, ask)
  else ask()
}

/** Widgets whose page may still choose its height: they were just made. */
const unmeasured = new Set<string>()
export const takeFirstHeight = (id: string): boolean => unmeasured.delete(id)

/** Somebody has worked in it since its desk was opened: what was typed and not saved must not go with its page. */
const inUse = new Set<string>()
export const isInUse = (id: string): boolean => inUse.has(id)
export const noteUse = (id: string) => void inUse.add(id)

function put(id: string, content: CustomWidgetContent): Promise<void> {
  const done = useWidgetStore.getState().update(id, { content: writeCustomWidgetContent(content) }, { record: false })
  underWay.set(id, done)
  return done.finally(() => underWay.get(id) === done && underWay.delete(id))
}

const contentOf = ({ id, content }: Pick<Widget, 'id' | 'content'>) => parseCustomWidgetContent(widgetById(id)?.content ?? content)

/**
 * One step to undo. What the user has entered into the widget meanwhile stays either way. `onUndo` comes before the widget shows its
 * earlier state.
 */
async function change(
  widget: Of,
  label: string,
  patch: (now: CustomWidgetContent) => Partial<CustomWidgetContent>,
  onUndo?: () => void,
): Promise<void> {
  await flushDrafts(widget.id)
  // After a long wait for the model its desk may be closed: what was entered there since must not be lost.
  const stored = widgetById(widget.id) ?? (await api.widgets.get(widget.id).catch(() => null)) ?? widget
  const before = parseCustomWidgetContent(stored.content)
  const after = { ...before, ...patch(before) }
  await put(widget.id, after)
  const back = (to: CustomWidgetContent) => async () => {
    await flushDrafts(widget.id)
    await put(widget.id, { ...to, state: contentOf(widget).state })
  }
  // Whoever takes back the first attempt wants to answer differently, not all over again.
  const undo = back(before.code ? before : { ...before, answers: after.answers })
  recordUndo({
    label,
    undo: () => {
      onUndo?.()
      return undo()
    },
    redo: back(after),
  })
}

const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || 'Something went wrong.'
export function run(id: string, work: () => Promise<unknown>): void {
  void work().catch((fault: unknown) => tellError(id, messageOf(fault)))
}

interface Wish {
  /** What the model is told. */
  brief: string
  /** What is kept as the widget's description. */
  spec: string
  answers?: WidgetBriefAnswers
  /** Brings back the words that were used. */
  onUndo?: () => void
}

/** True when the widget stands as it was wanted. */
async function generate(widget: Of, { brief, spec, answers, onUndo }: Wish): Promise<boolean> {
  const { id } = widget
  if (useCustomWidgets.getState().busy[id]) return false
  setBusy(id, true)
  tellError(id)
  try {
    const { code: currentCode, net } = contentOf(widget)
    const { width, height } = widgetById(id) ?? widget
    const isNew = !currentCode
    // Asked at the same time: nobody waits for a name.
    const naming = isNew && !givenTitle(widget.title) ? api.customWidget.suggestName({ spec }).catch(() => null) : null
    const answer = await api.customWidget.generate({ spec: brief, currentCode, net, width, height })
    if (!answer.ok) {
      tellError(id, answer.error)
      return false
    }
    const named = await naming
    if (isNew) unmeasured.add(id)
    const made = (now: CustomWidgetContent) => ({
      spec,
      code: answer.code,
      history: withVersion(now.history, { code: now.code, spec: now.spec, at: Date.now() }),
      answers,
      ...(named && { icon: named.icon }),
    })
    await change(widget, isNew ? 'Build a work widget' : 'Change a work widget', made, onUndo)
    if (named && !givenTitle(widgetById(id)?.title ?? ''))
      await useWidgetStore.getState().update(id, { title: named.name }, { record: false })
    return true
  } catch (fault) {
    tellError(id, messageOf(fault))
    return false
  } finally {
    setBusy(id, false)
  }
}

/** From the user's own sentence; a further one changes what is there. */
export function buildFromWords(widget: Of, words: string, onUndo?: () => void): Promise<boolean> {
  const { spec, code, answers } = contentOf(widget)
  const wish = words.trim()
  // What an earlier sentence mentioned is still read.
  return generate(widget, { brief: wish, spec: code && spec ? `${spec}\n\n${wish}` : wish, answers, onUndo })
}

export function buildFromAnswers(widget: Of, answers: WidgetBriefAnswers): Promise<boolean> {
  const now = contentOf(widget)
  const { width, height } = widgetById(widget.id) ?? widget
  const options = { width, height, net: now.net }
  const spec = composeWidgetBrief(answers, options)
  const brief = now.code ? composeWidgetChangeBrief(now.answers ?? NO_ANSWERS, answers, options) : spec
  return generate(widget, { brief, spec, answers })
}

export const toggle = (widget: Of, what: 'net' | 'acts') =>
  change(widget, 'Change what a work widget may do', (now) => ({ [what]: !now[what] }))

/** The version that is left can be gone back to as well. */
export const goBack = (widget: Of) =>
  change(widget, 'Revert a work widget', ({ code, spec, history: [last, ...older] }) =>
    last ? { code: last.code, spec: last.spec, history: [...older, { code, spec, at: Date.now() }].slice(-5) } : {},
  )

export async function startOver(widget: Of): Promise<void> {
  const isSure = await askToConfirm({
    title: 'Start this work widget over?',
    body: 'What it does and everything entered in it are removed from this desk. You can undo this.',
    confirmLabel: 'Start over',
    danger: true,
  })
  if (!isSure) return
  await flushDrafts(widget.id)
  const before = contentOf(widget)
  const empty = parseCustomWidgetContent('')
  await put(widget.id, empty)
  recordUndo({ label: 'Start a work widget over', undo: () => put(widget.id, before), redo: () => put(widget.id, empty) })
}

export async function saveToLibrary(widget: Of): Promise<void> {
  const { title, width, height } = widgetById(widget.id) ?? widget
  const name = await askForText({ title: 'Save to my work widgets', label: 'Name', initial: givenTitle(title), confirmLabel: 'Save' })
  if (name === null) return
  const { code, spec, net, icon, savedId } = contentOf(widget)
  const answer = await api.customWidget.save({ id: savedId, name, code, spec, net, icon, width, height })
  if (!answer.ok) return tellError(widget.id, answer.error)
  if (answer.widget.id !== savedId) {
    await flushDrafts(widget.id)
    await put(widget.id, { ...contentOf(widget), savedId: answer.widget.id })
  }
  showNotice({ text: `“${answer.widget.name}” is in your work widgets`, icon: 'bookmark_added' })
}

/** Puts one of the library in the place of what stands there; that becomes an earlier version. */
export async function takeFromLibrary(widget: Of, record: CustomWidgetRecord): Promise<void> {
  if (!contentOf(widget).code) unmeasured.add(widget.id)
  await change(widget, 'Use a saved work widget', (now) => ({
    code: record.code,
    spec: record.spec,
    net: record.net,
    icon: record.icon,
    savedId: record.id,
    answers: undefined,
    history: withVersion(now.history, { code: now.code, spec: now.spec, at: Date.now() }),
  }))
  if (!givenTitle(widgetById(widget.id)?.title ?? widget.title))
    await useWidgetStore.getState().update(widget.id, { title: record.name }, { record: false })
  await api.customWidget.markUsed(record.id)
}
