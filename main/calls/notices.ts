// Passes what the records report on to the windows.
import { documents } from '../../bridge/families/documents.ts'
import { files } from '../../bridge/families/files.ts'
import { flows } from '../../bridge/families/flows.ts'
import { snippets } from '../../bridge/families/snippets.ts'
import { tables } from '../../bridge/families/tables.ts'
import { widgets } from '../../bridge/families/widgets.ts'
import type { AutomationKind } from '../../shared/automation/changes.ts'
import type { ShownChange } from '../db/notices.ts'
import { onNotice } from '../db/notices.ts'
import { tellWidgetsChanged, tellWindows } from './events.ts'
import { reportShownChange } from './objectEvents.ts'

function passShownOn(recordId: string, change: ShownChange): void {
  if (!change.widgets.length) return
  const { widgets: showing, at, isReceived } = change
  tellWindows(widgets.onShownChanged, { recordId, widgetIds: showing.map(({ id }) => id), at, isReceived })
  reportShownChange(change)
}

/** Returns what ends it. */
export function passNoticesOn(): () => void {
  const removers = [
    onNotice('documentBodyChanged', (id, bodyRev) => tellWindows(documents.onChanged, id, bodyRev)),
    onNotice('fileChanged', (id, hasNewBytes) => hasNewBytes && tellWindows(files.onArrived, id)),
    onNotice('tableRowsChanged', (id) => tellWindows(tables.onRowsChanged, id)),
    onNotice('tableChanged', (id) => tellWindows(tables.onChanged, id)),
    onNotice('shownChanged', passShownOn),
    onNotice('deskChanged', (id) => tellWidgetsChanged([id])),
    onNotice('automationChanged', (kind) => tellWindows(flows.onAutomationChanged, kind as AutomationKind)),
    onNotice('snippetChanged', (id) => tellWindows(snippets.onChanged, id)),
  ]
  return () => {
    for (const remove of removers) remove()
  }
}
