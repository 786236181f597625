// What can be done with a card: from its menu, or by pressing it.
import { assistant } from '../../lib/services/assistant.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { buildHomeCardMenu } from '../actions/cardMenu.ts'
import { liveNode, openNode } from '../actions/openNode.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { removeSlot, setSlotSize } from '../layout/layoutStore.ts'
import type { DashboardId } from '../layout/storedLayout.ts'
import { HOME_SIZES, type HomeWidgetSlot } from '../types.ts'
import { setUpSlot } from './setUp.ts'

const targetOf = ({ widget, config }: HomeWidgetSlot) => {
  const id = widget === 'pinned-desk' ? config?.deskId : widget === 'room-portal' ? config?.roomId : null
  return liveNode(useNodeStore.getState().nodes, id)
}

export function openActionOf(slot: HomeWidgetSlot): (() => void) | null {
  const node = targetOf(slot)
  return node ? () => openNode(node) : null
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
