// What can be done with a tab, and with the document it stands for.
import { MENU } from '../../../../shared/commands.ts'
import { composeMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import type { DocumentDragPayload } from '../../lib/services/dragTypes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { type OpenTrayEntry, useOpenTrayStore } from './openTray.ts'

export async function sendToDesk(payload: DocumentDragPayload, deskId: string): Promise<void> {
  try {
    // The desk's own modules are only needed once something is sent to one.
    const [{ placeDocumentOnDesk }, { tellPutOnDesk }] = await Promise.all([
      import('../../lib/services/placeDocument.ts'),
      import('../../lib/services/putOnDesk.ts'),
    ])
    tellPutOnDesk(await placeDocumentOnDesk(payload, deskId), `“${payload.title}” added to`)
  } catch (error) {
    console.error('[tray] a document could not be put on a desk', error)
    showNotice({ text: 'Could not add that to the desk.', icon: 'warning' })
  }
}

function sendItem(key: string, payload: DocumentDragPayload): MenuAction {
  const desks = listOpenDesks(useNodeStore.getState().nodes)
  const item = { label: 'Send to desk', icon: 'desk', testid: `tray-send-${key}` }
  if (!desks.length) return { ...item, disabled: true, hint: 'No desks to send it to yet' }
  const children = desks.map(({ id, title }) => ({
    label: title || 'Untitled desk',
    icon: 'desk',
    testid: `tray-send-${key}-${id}`,
    onClick: () => sendToDesk(payload, id),
  }))
  return { ...item, children }
}

export function trayMenuItems({ key, pinned }: OpenTrayEntry, payload?: DocumentDragPayload) {
  const { entries, togglePin, close, closeOthers, clear } = useOpenTrayStore.getState()
  const alone = !entries.some((other) => other.key !== key && !other.pinned)
  return composeMenuGroups({
    object: [
      {
        label: (pinned ? MENU.unpinTab : MENU.pinTab).label,
        icon: 'push_pin',
        testid: `tray-menu-${key}-pin`,
        onClick: () => togglePin(key),
      },
      ...(payload ? [sendItem(key, payload)] : []),
    ],
    destructive: [
      { label: MENU.closeTab.label, icon: 'close', danger: false, testid: `tray-menu-${key}-close`, onClick: () => close(key) },
      {
        label: MENU.closeOtherTabs.label,
        icon: 'tab_close',
        danger: false,
        testid: `tray-menu-${key}-close-others`,
        onClick: () => closeOthers(key),
        ...(alone && { disabled: true, hint: 'No other unpinned tabs to close' }),
      },
      { label: MENU.closeAllTabs.label, icon: 'clear_all', danger: false, testid: `tray-menu-${key}-close-all`, onClick: clear },
    ],
  })
}
