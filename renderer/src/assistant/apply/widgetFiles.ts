// Widgets kept as files: made, written and removed for the assistant.

import type { ProposalOf } from '../../../../shared/assistant/types.ts'
import type { Cells, TableSchema } from '../../../../shared/records/table.ts'
import { newMindmapContent } from '../../../../shared/widgetContent/mindmap.ts'
import { appendTasksToTaskList, newTaskListContent } from '../../../../shared/widgetContent/taskList.ts'
import { appendToWidgetText, newCardContent } from '../../../../shared/widgetContent/text.ts'
import { fromWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetFileStore } from '../../lib/stores/widgetFiles.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { findWidget, isTextUnread, kindLabel } from './onDesk.ts'
import { counted, done, type Handlers, refused, resolveRef, writtenSince } from './types.ts'

/** By position: a row has no names. What is over stays out, what is missing stays empty. */
const cellsByPlace = ({ columns }: TableSchema, values: readonly string[]): Cells =>
  Object.fromEntries(columns.flatMap(({ id }, index) => (values[index] ? [[id, values[index]] as const] : [])))

async function makeTable({ title, columns, rows = [] }: ProposalOf<'create-widget-file'>): Promise<string> {
  const stamp = Date.now().toString(36)
  const schema: TableSchema = {
    columns: (columns?.length ? columns : ['Name']).map((label, index) => ({
      id: `c-${stamp}-${index}`,
      type: 'text-short',
      label,
      config: {},
    })),
  }
  const store = useTableStore.getState()
  const table = await store.createTable({ taskId: null, title, schema })
  if (rows.length) await store.change(table.id, { create: rows.map((row) => cellsByPlace(schema, row)) })
  return table.id
}

async function contentFor(proposal: ProposalOf<'create-widget-file'>): Promise<string | undefined> {
  const { widgetKind, title, text = '', items = [], outline = [] } = proposal
  switch (widgetKind) {
    case 'sticky':
    case 'note':
    case 'markdown':
      return text
    case 'card':
      return newCardContent(title, text)
    case 'task-list':
      return newTaskListContent(items)
    case 'mindmap':
      return newMindmapContent(title, outline)
    case 'table':
      return makeTable(proposal)
  }
}

/** The file's widgets come and go with it. */
async function readOpenDesk() {
  const { deskId, loadForTask } = useWidgetStore.getState()
  if (deskId) await loadForTask(deskId, { refresh: true })
}

export const widgetFileHandlers: Handlers<'create-widget-file' | 'update-widget-file' | 'delete-widget'> = {
  async 'create-widget-file'(proposal, context) {
    const { resolvedIds } = context
    const { id, widgetKind, title } = proposal
    const deskId = proposal.deskId && resolveRef(proposal.deskId, context)
    const label = kindLabel(widgetKind).toLowerCase()
    const store = useWidgetFileStore.getState()
    const content = await contentFor(proposal)
    const file = await store.create(widgetKind, { title, content, open: false })
    if (!file) {
      if (widgetKind === 'table' && content) await api.tables.delete(content).catch(() => false)
      return refused(`Could not create the ${label} file.`)
    }
    resolvedIds.set(id, file.id)
    context.asked?.contents.set(file.id, file.content)
    recordUndo({
      label: `Create ${label}`,
      undo: () => api.widgetFiles.trash(file.id).then(readOpenDesk),
      redo: () => api.documents.restore(file.id).then(readOpenDesk),
    })
    const placed = deskId ? await store.place(file.id, deskId).catch(() => null) : null
    const place = placed ? ' and placed it on the desk' : deskId ? ', but it could not be placed on the desk: it is in Files' : ''
    const open = { label: 'Open', run: () => useViewStore.getState().goDocument(file.id) }
    showNotice({ text: `Created ${label} “${file.title}” in Files`, icon: 'widgets', action: open }, 8000)
    return done(`Created ${label} file "${file.title}"${place}`)
  },

  async 'update-widget-file'({ fileId, label, operation = 'append', text, items = [], rows = [], title }, context) {
    const id = resolveRef(fileId, context)
    if (!id) return refused('This edit refers to a work widget file that was not created — try again.')
    const store = useWidgetFileStore.getState()
    // What is still typed into one of its copies belongs to it.
    await findWidget(id)
    const file = await store.load(id)
    if (!file || file.trashed) return refused(`${label} no longer exists.`)
    const { kind } = file
    const { asked } = context
    const isUnread = asked !== undefined && isTextUnread(file, asked)
    if (isUnread && text && operation === 'replace') return writtenSince(label)

    // Everything is tried before anything is written: after a refusal, pressing again must not add the rest twice.
    let content = file.content
    const phrases: string[] = []
    if (text) {
      const next = appendToWidgetText(kind, content, text, operation)
      if (next === null) return refused(`${label} is a ${kind} — its own work widget AI changes what it shows, not text.`)
      content = next
      phrases.push(operation === 'replace' ? 'rewrote the text' : 'added the text')
    }
    if (items.length) {
      if (kind !== 'task-list') return refused(`${label} is not a task list.`)
      const next = appendTasksToTaskList(content, items)
      if (next === null) return refused(`${label} shows a desk's tasks rather than its own — add them on that desk.`)
      content = next
      phrases.push(`added ${counted(items.length, 'task')}`)
    }
    if (rows.length) {
      if (kind !== 'table' || !file.content) return refused(`${label} is not a table.`)
      const table = await api.tables.get(file.content)
      if (!table) return refused(`${label}'s table no longer exists.`)
      const create = rows.map((row) => cellsByPlace(table.schema, row))
      await useTableStore.getState().change(table.id, { create }, `Add ${counted(rows.length, 'row')}`)
      phrases.push(`added ${counted(rows.length, 'row')}`)
    }
    if (content !== file.content) {
      await store.update(id, { content })
      if (!isUnread) asked?.contents.set(id, content)
      const put = (from: string, to: string) => async () => {
        const now = await store.load(id)
        if (now?.content === from) await store.update(id, { content: to })
        else showNotice({ text: `“${file.title}” has been changed since, so what you wrote stays.`, icon: 'info' }, 8000)
      }
      recordUndo({ label: `Update ${label}`, undo: put(content, file.content), redo: put(file.content, content) })
    }
    if (title?.trim()) {
      await store.rename(id, title)
      recordUndo({ label: 'Rename work widget', undo: () => store.rename(id, file.title), redo: () => store.rename(id, title) })
      phrases.push(`renamed it "${title}"`)
    }
    return phrases.length ? done(`Updated ${label}: ${phrases.join(', ')}`) : refused('Nothing to change.')
  },

  async 'delete-widget'({ widgetId, label, scope }) {
    const everywhere = scope === 'everywhere'
    const own = useWidgetStore.getState().widgets.find(({ id }) => id === widgetId)
    const widget = own ?? (await api.widgets.get(widgetId))
    const candidate = widget ? fromWidgetFileRef(widget.syncGroupId) : everywhere ? (fromWidgetFileRef(widgetId) ?? widgetId) : null
    // Rejects rather than guesses: without its file the widget would be deleted instead of taken off the desk.
    const file = candidate ? await api.widgetFiles.get(candidate) : null
    const fileId = file && !file.trashed ? file.id : null
    if (!widget && !fileId) return refused(`No work widget found with id ${widgetId.slice(0, 8)}… — nothing was removed.`)
    if (everywhere && fileId) {
      const trashed = await useWidgetFileStore.getState().trashMany([fileId])
      return trashed ? done(`Deleted ${label}: it is in Trash, with its copies on every desk`) : refused(`Could not delete ${label}.`)
    }
    await useWidgetStore.getState().remove(widgetId, { scope: fileId ? 'desk' : 'delete' })
    // The store knows how to bring back what it has shown.
    if (!own) {
      const again = async () => void (await api.widgets.delete(widgetId))
      recordUndo({ label: `Remove ${label}`, undo: () => api.widgets.restore(widgetId), redo: again })
    }
    if (fileId) return done(`Removed ${label} from this desk — it stays in Files`)
    return done(everywhere ? `Removed ${label} — it only lived on this desk, so that deleted it` : `Removed ${label}`)
  },
}
