// A room that the lite application sent: the core asks the user and makes the desk, this opens it as it looked there.
import type { LiteRoomImported, LiteRoomPending } from '../../../bridge/families/liteRoom.ts'
import { useDeskViewModeStore } from '../desk/index.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { deskViewer } from '../lib/stores/deskViewer.ts'
import { useDocumentsStore } from '../lib/stores/documents.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import { tellWidgetChange } from '../lib/stores/widgetChanges.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

const NOTICE_MS = 9000
const LONG_MS = 12_000

async function show({ node, widgets, workcentre, view, live, summary }: LiteRoomImported): Promise<void> {
  tellNodeChange({ type: 'created', node })
  for (const widget of widgets) tellWidgetChange(widget, { type: 'created', isOpen: false })
  if (live) await useDocumentsStore.getState().refresh()
  if (workcentre) {
    await api.deskLayout
      .saveWorkcentre(deskViewer(), node.id, 'desktop', workcentre)
      .catch((error: unknown) => console.error('[lite room] its tiles were not kept:', error))
  }
  if (view !== 'canvas') useDeskViewModeStore.getState().set(node.id, view)
  await useNodeStore.getState().refresh()
  useNodeStore.getState().setActive(node.id)
  useViewStore.getState().goTask(node.id)
  showNotice({ text: summary, icon: 'check' }, LONG_MS)
}

async function adopt({ id }: LiteRoomPending): Promise<void> {
  try {
    const result = await api.liteRoom.begin(id)
    if (result.ok) await show(result)
    else if (result.message) showNotice({ text: result.message, icon: result.stop === 'declined' ? 'info' : 'error' }, NOTICE_MS)
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error)
    showNotice({ text: `The room from OmbrixLite could not be brought in: ${reason}.`, icon: 'error' }, LONG_MS)
  }
}

export async function followLiteRooms(): Promise<void> {
  let pending: LiteRoomPending | null = null
  let tried = ''
  let isRunning = false
  const look = async () => {
    const key = pending ? `${pending.id}:${pending.at}` : ''
    if (!pending || !useAccountStore.getState().account || isRunning || key === tried) return
    tried = key
    isRunning = true
    await adopt(pending)
    isRunning = false
    void look()
  }
  api.liteRoom.onIncoming((incoming) => {
    pending = incoming
    void look()
  })
  useAccountStore.subscribe(() => void look())
  pending ??= await api.liteRoom.pending()
  await look()
}
