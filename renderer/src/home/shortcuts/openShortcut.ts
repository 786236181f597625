import { showNotice } from '../../lib/notice/notices.ts'
import { openAddress } from '../../lib/services/openAddress.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useAppLivenessStore } from '../../lib/stores/appLiveness.ts'
import { useConnectedAppStore } from '../../lib/stores/connectedApps.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openConversationWith } from '../actions/openConversation.ts'
import { openWidgetOnDesk } from '../actions/openWidget.ts'
import { openHomeDialog } from '../dialogs/homeDialogs.ts'
import { openHomeSection } from './sections.ts'
import type { HomeShortcut } from './types.ts'

const fail = (text: string) => showNotice({ text, icon: 'error' }, 8000)

/** A program of this computer is started, a web application opens in the window. */
export async function openConnectedApp(appId: string): Promise<void> {
  const { apps, launchLocal } = useConnectedAppStore.getState()
  useAppLivenessStore.getState().clear(appId)
  if (apps.find(({ id }) => id === appId)?.kind !== 'local') return useViewStore.getState().goConnectedApp(appId)
  const answer = await launchLocal(appId).catch(() => ({ ok: false as const, error: 'This program could not be started.' }))
  if (!answer.ok) fail(answer.error)
}

export function openShortcut(shortcut: HomeShortcut) {
  const view = useViewStore.getState()
  switch (shortcut.kind) {
    case 'url':
      void openAddress(shortcut.url)
      return
    case 'section':
      return openHomeSection(shortcut.id)
    case 'desk':
      return openDeskById(shortcut.nodeId)
    case 'room':
      return view.goRoom(shortcut.roomId)
    case 'document':
      return view.goDocument(shortcut.documentId)
    case 'connected-app':
      return openConnectedApp(shortcut.appId)
    case 'person':
      return openConversationWith(shortcut.accountId, shortcut.handle)
    case 'desk-widget':
      return openWidgetOnDesk(shortcut.nodeId, shortcut.widgetId)
    case 'action':
      return openHomeDialog(shortcut.action)
  }
}
