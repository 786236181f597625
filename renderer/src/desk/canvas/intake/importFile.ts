// One file read into a widget that can be worked in: rows into a table, text into a page or note.

import { mapRowSpecToCells } from '../../../../../shared/cellValues.ts'
import type { TableSchema } from '../../../../../shared/records/table.ts'
import { api } from '../../../lib/api/index.ts'
import { chooseNewWidgetSpot, defaultSizeOfKind } from '../../../lib/deskGeometry/newWidget.ts'
import { showNotice } from '../../../lib/notice/notices.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useTableStore } from '../../../lib/stores/tables.ts'
import { addArrival, finishArrival } from './arrivals.ts'

/** A desk takes text and tables. The editor for documents reads more. */
const WORD = 'Word files open in OmbrixWrite: in a document, choose File › Import Word (.docx).'

async function tableOf(taskId: string, title: string, schema: TableSchema, rows: readonly Record<string, string>[]) {
  const { createTable, change } = useTableStore.getState()
  const table = await createTable({ taskId, title, schema })
  if (rows.length) await change(table.id, { create: rows.map((row) => mapRowSpecToCells(table.schema.columns, row).cells) })
  return table.id
}

export async function importFileToDesk(): Promise<void> {
  const taskId = useNodeStore.getState().activeTaskId
  const path = taskId && (await api.fileImport.pick())
  if (!path) return
  try {
    const result = await api.fileImport.run({ path })
    if (!('kind' in result)) return fail(result.reason === 'docx_not_supported' ? WORD : result.error)
    const kind = result.kind === 'table' ? 'table' : result.kind === 'text' ? result.targetKind : 'page'
    const size = defaultSizeOfKind(kind) ?? { width: 360, height: 280 }
    const content = result.kind === 'table' ? await tableOf(taskId, result.title, result.schema, result.rows) : result.content
    const spot = chooseNewWidgetSpot(size.width, size.height, kind)
    const widget = await addArrival({ taskId, kind, title: result.title, content, ...spot, ...size })
    finishArrival([widget], `Import “${result.title}”`)
  } catch (error) {
    fail((error as Error).message)
  }
}

const fail = (reason: string) => showNotice({ text: reason || 'That file could not be imported.', icon: 'error' }, 10_000)
