// One file read into a widget that can be worked in: rows into a table, text into a page or note.

import type { ImportResult } from '../../../../../bridge/families/fileImport.ts'
import { api } from '../../../lib/api/index.ts'
import { chooseNewWidgetSpot, defaultSizeOfKind } from '../../../lib/deskGeometry/newWidget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { mapImportColumns, planTableImport } from '../../../lib/pastePayload/tableImport.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useTableStore } from '../../../lib/stores/tables.ts'
import { addArrival, finishArrival } from './arrivals.ts'

async function tableOf(taskId: string, { title, schema, rows, isWritten, decimalComma }: Extract<ImportResult, { kind: 'table' }>) {
  const { createTable, change } = useTableStore.getState()
  const table = await createTable({ taskId, title, schema })
  const grid = { headers: schema.columns.map(({ label }) => label), rows, isWritten, decimalComma }
  const { inserts } = planTableImport({ schema, grid, mappings: mapImportColumns(schema, grid) })
  if (inserts.length) await change(table.id, { create: inserts })
  return table.id
}

export async function importFileToDesk(): Promise<void> {
  const taskId = useNodeStore.getState().activeTaskId
  const path = taskId && (await api.fileImport.pick())
  if (!path) return
  try {
    const result = await api.fileImport.run({ path })
    if (!('kind' in result)) return fail(result.error)
    const kind = result.kind === 'table' ? 'table' : result.kind === 'text' ? result.targetKind : 'page'
    const size = defaultSizeOfKind(kind) ?? { width: 360, height: 280 }
    const content = result.kind === 'table' ? await tableOf(taskId, result) : result.content
    const spot = chooseNewWidgetSpot(size.width, size.height, kind)
    const widget = await addArrival({ taskId, kind, title: result.title, content, ...spot, ...size })
    finishArrival([widget], `Import “${result.title}”`)
    const sheet = result.kind === 'table' && result.sheet
    if (sheet) showNotice({ text: `Only the first sheet of the file, “${sheet}”, came along.`, icon: 'info' }, 8000)
  } catch (error) {
    fail((error as Error).message)
  }
}

const fail = (reason: string) => showNotice({ text: reason || 'That file could not be imported.', icon: 'error' }, 10_000)
