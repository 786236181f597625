// What happens outside Files and concerns it, and an import that concerns everything.
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { onOrgSwitch } from '../lib/stores/organisations.ts'
import { useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { useWidgetStore } from '../lib/stores/widgets.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useFilesPanelBrowserStore } from './store/browser.ts'
import { useFilesViewStore } from './store/filesView.ts'

/** Folders belong to an organisation: in another one the old place means nothing. */
export function followOrganisationInFiles() {
  onOrgSwitch(async () => {
    for (const store of [useFilesViewStore, useFilesPanelBrowserStore]) {
      const { started, openFolder } = store.getState()
      if (started) await openFolder(null)
    }
    useFilesViewStore.setState({ past: [], future: [] })
  })
}

export function followWorkspaceImport() {
  api.workspaceExport.onImported(() => {
    const { deskId, loadForTask } = useWidgetStore.getState()
    void useNodeStore.getState().refresh()
    void useDocumentsStore.getState().refresh()
    void useWorkItemStore.getState().refresh()
    void useTimeBlockStore.getState().reload()
    if (useFilesViewStore.getState().started) void useFilesViewStore.getState().refresh()
    if (deskId) void loadForTask(deskId, { refresh: true })
  })
}

/** A folder that came only in part looks like a whole one. */
export async function tellCutOffImports() {
  const names = await api.fileManager.takeCutOffImports()
  if (!names.length) return
  const folders = names.map((name) => `“${name}”`).join(', ')
  const text = `${folders} came into Files only in part, since the program ended meanwhile. Import ${names.length === 1 ? 'the folder' : 'these folders'} again to have everything.`
  showNotice({ text, icon: 'warning' }, 60_000)
}
