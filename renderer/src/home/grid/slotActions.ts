// What can be done with a card: from its menu, or by pressing it.
import { api } from '../../lib/api/index.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { buildHomeCardMenu } from '../actions/cardMenu.ts'
import { liveNode, openNode } from '../actions/openNode.ts'
import { openWidgetOnDesk } from '../actions/openWidget.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { removeSlot, setSlotSize } from '../layout/layoutStore.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import { openConnectedApp } from '../shortcuts/openShortcut.ts'
import { HOME_SIZES, type HomeWidgetSlot } from '../types.ts'
import { setUpSlot } from './setUp.ts'

const targetOf = ({ widget, config }: HomeWidgetSlot) => {
  const id = widget === 'pinned-desk' ? config?.deskId : widget === 'room-portal' ? config?.roomId : null
  return liveNode(useNodeStore.getState().nodes, id)
}

async function openDeskObject(widgetId: string, deskId: unknown): Promise<void> {
  const open = useWidgetStore.getState().widgets.find(({ id }) => id === widgetId)
  const desk = (open ?? (await api.widgets.get(widgetId).catch(() => null)))?.taskId ?? deskId
  if (typeof desk === 'string') openWidgetOnDesk(desk, widgetId)
}

const go = () => useViewStore.getState()
const APPS: Readonly<Record<string, () => void>> = {
  'app-mail': () => go().goMail(),
  'app-chat': () => go().goMessages(),
  'app-calendar': () => go().goCalendar(),
  'app-files': () => go().goFiles(),
  'app-vault': () => go().goVault(),
}

export function openActionOf(slot: HomeWidgetSlot): (() => void) | null {
  const node = targetOf(slot)
  if (node) return () => openNode(node)
  const { widgetId, deskId, documentId, widgetFileId, appId } = slot.config ?? {}
  if (slot.widget === 'connected-app' && typeof appId === 'string') return () => void openConnectedApp(appId)
  if (slot.widget === 'desk-widget' && typeof widgetId === 'string') return () => void openDeskObject(widgetId, deskId)
  const document = slot.widget === 'office-document' ? documentId : slot.widget === 'work-widget' ? widgetFileId : null
  if (typeof document === 'string') return () => go().goDocument(document)
  return APPS[slot.widget] ?? null
}

export function menuOfSlot(dashboard: DashboardId, slot: HomeWidgetSlot, replace: (key: string) => void) {
  const { key, widget, size } = slot
  const { sizes, config } = homeWidgetDef(widget)
  const node = targetOf(slot)
  const helper = assistant()
  return buildHomeCardMenu({
    open: openActionOf(slot) ?? undefined,
    chooseAnother: config ? () => setUpSlot(dashboard, slot) : () => replace(key),
    sizes: {
      options: sizes.map((one) => ({ size: one, label: HOME_SIZES[one].label })),
      current: size,
      set: (next) => setSlotSize(dashboard, key, next),
    },
    askAssist: node && helper ? () => helper.ask({ text: node.title }) : undefined,
    remove: () => removeSlot(dashboard, key),
    removeLabel: dashboard === 'home' ? 'Remove from home' : 'Remove from this page',
  })
}
