// Widgets that the assistant makes and changes on a desk.

import { defaultFieldConfig, emptyFieldValue } from '../../../../shared/fieldTypes.ts'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { ColumnConfig } from '../../../../shared/records/table.ts'
import type { WidgetPatch } from '../../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../../shared/webAddress/toHttpUrl.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { parseWireConfig, serializeAgentContent } from '../../lib/agentContent.ts'
import { assistantHands } from '../../lib/services/assistantHands.ts'
import { showDesk } from '../../lib/services/showDesk.ts'
import { type ResolvedWidget, resolveWidgetRef } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { optionsOf } from './columns.ts'
import { addWidget, changeWidget, findWidget, isTextUnread, kindLabel, noWidget } from './onDesk.ts'
import { counted, done, type Handlers, refused, writtenSince } from './types.ts'
import { togglePageTasks, toggleTasks, writeText } from './widgetText.ts'

const STICKY = '#fef08a'
const INTERVAL = 120
/** A list is as high as its lines. */
const [LIST_WIDTH, LIST_HEAD, LIST_LINE, HIGHEST_LIST] = [300, 84, 30, 430]
const quoted = (title: string | undefined) => (title ? ` "${title}"` : '')

/** The user wakes it: no agent begins to work by itself because a model has made it. */
function sleepingAgent(content: string): string {
  const instruction = isObject(parseJson(content)) ? {} : { instruction: content }
  return serializeAgentContent({ ...parseWireConfig(content), ...instruction, enabled: false })
}

/** Shows a widget where it is: on its desk, or as the file it is. */
async function reveal({ widget, isFile }: ResolvedWidget, inFullView: boolean): Promise<void> {
  const fileId = isFile ? fromWidgetFileRef(widget.id) : null
  if (fileId) return useViewStore.getState().goDocument(fileId)
  await showDesk(widget.taskId)
  const store = useWidgetStore.getState()
  await store.bringToFront(widget.id)
  if (inFullView) return store.setFocused(widget.id)
  store.setActive(widget.id)
  store.focusOn(widget.id)
}

export const widgetHandlers: Handlers<
  | 'create-widget'
  | 'create-agent'
  | 'create-todo-list'
  | 'create-page'
  | 'create-field'
  | 'update-widget'
  | 'toggle-todo-item'
  | 'focus-widget'
  | 'drill-in-widget'
  | 'ask-widget-ai'
> = {
  async 'create-widget'({ id, widgetKind: kind, title = '', content }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first — work widgets need a canvas.')
    const entry = findWidgetKind(kind)
    if (!entry) return refused(`There is no work widget of the kind "${kind}".`)
    // A table shows the table whose id it holds, so a text in its place would show nothing.
    const given = kind === 'table' ? '' : content || entry.defaultContent
    const text = kind === 'webview' ? (toHttpUrl(given)?.href ?? '') : kind === 'agent' ? sleepingAgent(given) : given
    const widget = await addWidget(
      activeTaskId,
      { kind, title, content: text, ...(kind === 'sticky' && { color: STICKY }) },
      { width: 280, height: 200 },
    )
    resolvedIds.set(id, widget.id)
    return done(`Added ${kindLabel(kind)}${quoted(title)}`)
  },

  async 'create-agent'(
    { id, instruction, title = '', profileId, trigger = 'manual', intervalSec = INTERVAL },
    { activeTaskId, resolvedIds },
  ) {
    if (!activeTaskId) return refused('Open a desk first — agents live on a canvas.')
    const content = sleepingAgent(JSON.stringify({ instruction, ...(profileId && { profileId }), trigger, intervalSec }))
    const widget = await addWidget(activeTaskId, { kind: 'agent', title: title || 'Desk agent', content }, { width: 320, height: 300 })
    resolvedIds.set(id, widget.id)
    return done(`Added desk agent${quoted(title)}`)
  },

  async 'create-todo-list'({ id, title, items }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first — todos need a canvas.')
    const content = items.map((item) => `- [ ] ${item.trim()}`).join('\n')
    const size = { width: LIST_WIDTH, height: Math.min(HIGHEST_LIST, LIST_HEAD + items.length * LIST_LINE) }
    const widget = await addWidget(activeTaskId, { kind: 'markdown', title, content, ...size }, size)
    resolvedIds.set(id, widget.id)
    return done(`Added todo list "${title}" (${counted(items.length, 'item')})`)
  },

  async 'create-page'({ id, title, content }, { activeTaskId, resolvedIds }) {
    if (!activeTaskId) return refused('Open a desk first — pages need a canvas.')
    const widget = await addWidget(activeTaskId, { kind: 'page', title, content }, { width: 360, height: 320 })
    resolvedIds.set(id, widget.id)
    return done(`Added page "${title}"`)
  },

  async 'create-field'({ label, fieldType, options }, { activeTaskId }) {
    if (!activeTaskId) return refused('Open a desk first — fields need a canvas.')
    const stamp = Date.now().toString(36)
    const config: ColumnConfig = { ...defaultFieldConfig(fieldType), ...optionsOf(fieldType, options, `o-${stamp}`) }
    const content = JSON.stringify({ def: { id: `f-${stamp}`, type: fieldType, label, config }, value: emptyFieldValue(fieldType) })
    await addWidget(activeTaskId, { kind: 'field', title: label, content }, { width: 240, height: 160 })
    return done(`Added field "${label}" (${fieldType})`)
  },

  async 'update-widget'({ widgetId, label, title, content, operation = 'replace', x, y, width, height }, { asked }) {
    const found = await findWidget(widgetId)
    if (!found) return noWidget(widgetId)
    if (asked && content !== undefined && operation === 'replace' && isTextUnread(found.widget, asked)) return writtenSince(label)
    const { kind, content: old } = found.widget
    const patch: WidgetPatch = {
      ...(title !== undefined && { title }),
      ...(x !== undefined && { x }),
      ...(y !== undefined && { y }),
      ...(width !== undefined && { width: Math.max(120, width) }),
      ...(height !== undefined && { height: Math.max(80, height) }),
    }
    if (content !== undefined) {
      const next = kind === 'webview' ? (toHttpUrl(content)?.href ?? null) : writeText(kind, old, content, operation)
      if (next === null && kind === 'webview') return refused(`${label} shows a web page, and "${content.slice(0, 60)}" is no web address.`)
      if (next === null) return refused(`${label} is a ${kindLabel(kind)} — its own work widget AI changes what it shows, not text.`)
      patch.content = next
    }
    if (!Object.keys(patch).length) return refused('Nothing to update.')
    const isDone = await changeWidget(found, patch, `Update ${label}`, asked)
    return isDone ? done(`Updated ${label}`) : refused(`${label} is no longer there.`)
  },

  async 'toggle-todo-item'({ widgetId, itemMatch, widgetLabel, checked }, { asked }) {
    const found = await findWidget(widgetId)
    if (!found) return noWidget(widgetId)
    const { kind, content } = found.widget
    const toggle = { 'task-list': toggleOwnTasks, page: togglePageTasks }[kind] ?? toggleTasks
    const next = toggle(content, itemMatch, checked)
    if (next === content) return refused(`Couldn't find an item containing "${itemMatch}" in ${widgetLabel}.`)
    if (!(await changeWidget(found, { content: next }, checked ? 'Check off' : 'Re-open', asked)))
      return refused(`${widgetLabel} is no longer there.`)
    return done(`${checked ? 'Checked off' : 'Re-opened'} "${itemMatch}" in ${widgetLabel}`)
  },

  async 'focus-widget'({ widgetId, label }) {
    const found = await findWidget(widgetId)
    if (!found) return noWidget(widgetId)
    await reveal(found, false)
    return done(found.isFile ? `Opened ${label}` : `Focused ${label}`)
  },
  async 'drill-in-widget'({ widgetId, label }) {
    const found = await findWidget(widgetId)
    if (!found) return noWidget(widgetId)
    await reveal(found, true)
    return done(found.isFile ? `Opened ${label}` : `Opened ${label} in full view`)
  },

  async 'ask-widget-ai'({ widgetId, label, intent }) {
    const found = await resolveWidgetRef(widgetId)
    if (!found) return noWidget(widgetId)
    await reveal(found, false)
    const { askWidgetAi } = assistantHands()
    if (!askWidgetAi?.(found.widget.id, intent)) return refused(`No AI expert registered for a ${found.widget.kind} work widget yet.`)
    return done(`Asked the ${label} to ${intent}`)
  },
}

/** A task list keeps items and no lines. */
function toggleOwnTasks(content: string, words: string, checked: boolean): string {
  const wanted = words.trim().toLowerCase()
  const items = ownTaskItems(content)
  if (!items?.some(({ title, done: was }) => was !== checked && title.toLowerCase().includes(wanted))) return content
  const stored = JSON.parse(content) as { items: { title?: unknown }[] }
  const next = stored.items.map((item) =>
    typeof item.title === 'string' && item.title.toLowerCase().includes(wanted) ? { ...item, done: checked } : item,
  )
  return JSON.stringify({ ...stored, items: next })
}
