// A table for a widget that has none yet: two columns to rename and a few rows to type in.
import { showNotice } from '../../lib/notice/notices.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { newPartId } from '../fields/options.tsx'

// A widget can be drawn in two places at once, and must get one table.
const started = new Set<string>()

export function startTable(widgetId: string, deskId: string): void {
  if (started.has(widgetId)) return
  started.add(widgetId)
  make(widgetId, deskId).catch((error) => {
    started.delete(widgetId)
    console.error('[tables] a new table could not be made', error)
    showNotice({ text: 'The new table could not be made. Close the desk and open it again.', icon: 'error' })
  })
}

async function make(widgetId: string, deskId: string) {
  const columns = ['Name', 'Notes'].map((label) => ({ id: newPartId('c'), type: 'text-short' as const, label, config: {} }))
  const title = widgetById(widgetId)?.title.trim()
  const { createTable, change } = useTableStore.getState()
  const table = await createTable({ taskId: deskId || null, schema: { columns }, ...(title && { title }) })
  await change(table.id, { create: [{}, {}, {}] })
  await useWidgetStore.getState().update(widgetId, { content: table.id }, { record: false })
}
