import { workspaceExport } from '../../bridge/families/workspaceExport.ts'
import { placeSentence } from '../db/faults.ts'
import { notify } from '../db/notices.ts'
import { listTables } from '../db/tables.ts'
import { messageOf } from '../export/saveFile.ts'
import { platform } from '../platform/contract.ts'
import { exportWorkspaceJson } from '../workspaceExport/exportWorkspace.ts'
import { importWorkspaceJson } from '../workspaceExport/importWorkspace.ts'
import { askWhereToSave } from './dialogs.ts'
import { tellWindows } from './events.ts'
import type { Handlers } from './handlers.ts'

const FILTERS = [{ name: 'Ombrix workspace export', extensions: ['json'] }]

export const handlers: Handlers<typeof workspaceExport> = {
  async exportJson() {
    const time = new Date().toISOString().replace(/[:.]/g, '-').slice(0, 19)
    const path = await askWhereToSave('Export your workspace', `ombrix-workspace-${time}.json`, FILTERS)
    if (!path) return { ok: false, canceled: true }
    try {
      return { ok: true, ...(await exportWorkspaceJson(path)) }
    } catch (error) {
      console.error('[workspace-export] the export failed:', error)
      return { ok: false, error: placeSentence(error) ?? messageOf(error) }
    }
  },
  async importJson() {
    const { dialogs, windows } = platform()
    const [path] = await dialogs.pick('file', { title: 'Import a workspace export', filters: FILTERS, over: windows.focused() })
    if (!path) return { ok: false, canceled: true }
    const answer = importWorkspaceJson(path)
    if (answer.ok && answer.imported) {
      tellWindows(workspaceExport.onImported, null)
      // Tables that are open may have new rows.
      for (const { id } of listTables()) notify('tableChanged', id)
      const { sweepChunkIndex } = await import('../knowledge/chunks/sweep.start.ts')
      void sweepChunkIndex()
    }
    return answer
  },
}
