// The way to what somebody or something has made here.
import type { TemplateItem } from '../../../../shared/automation/templates.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { remember } from './remembered.ts'
import { openNameOf } from './useChosen.ts'

/** Opens the table by itself; from there it goes on any desk. */
export async function openTable(tableId: string): Promise<void> {
  const file = await api.widgetFiles.ofTable(tableId).catch(() => null)
  if (file) useViewStore.getState().goDocument(file.id)
  else showNotice({ text: 'This table could not be opened. It may be in the Trash.', icon: 'error' }, 8000)
}

export function openMade({ type, id }: TemplateItem): void {
  const { goFlows, goReports, goKnowledge } = useViewStore.getState()
  if (type === 'table') void openTable(id)
  else if (type === 'knowledge') goKnowledge(id)
  else {
    remember(openNameOf(type === 'flow' ? 'flows' : 'reports'), id)
    if (type === 'flow') goFlows()
    else goReports()
  }
}
