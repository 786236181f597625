// Puts received edits onto the screen: a widget of the open desk at once, lists in one go.
import type { ReceivedLive } from '../../../../bridge/families/crdt.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { SyncItemType } from '../../../../shared/sync/items.ts'
import { applyDeviceLayout, captureDeviceLayout } from '../../lib/deskGeometry/deviceLayout.ts'
import { unlessSame, withOwnFields } from '../../lib/stores/pendingWrites.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { refreshStores } from '../refreshStores.ts'

const LISTS_AFTER_MS = 150

function showWidgets(received: readonly Widget[]): void {
  const byId = new Map(received.map((widget) => [widget.id, widget]))
  const { widgets, customLayout, deskId } = useWidgetStore.getState()
  if (!widgets.some(({ id }) => byId.has(id))) return
  const merged = widgets.flatMap((own) => {
    const record = byId.get(own.id)
    if (!record) return own
    // It was carried to another desk.
    return record.taskId === deskId ? unlessSame(withOwnFields(record, own), own) : []
  })
  useWidgetStore.setState({ widgets: customLayout ? applyDeviceLayout(merged, captureDeviceLayout(widgets)) : merged })
}

let lists = new Set<SyncItemType>()
export function showReceived({ types, widgets }: ReceivedLive): void {
  showWidgets(widgets)
  // The words of a widget stand in a document too: no list shows them.
  const others = types.filter((type) => type !== 'widget' && !(type === 'document' && widgets.length))
  if (!others.length) return
  if (!lists.size)
    setTimeout(() => {
      const changed = lists
      lists = new Set()
      void refreshStores(changed)
    }, LISTS_AFTER_MS)
  for (const type of others) lists.add(type)
}

export function showWires(deskIds: readonly string[]): void {
  const { deskId } = useWidgetStore.getState()
  if (!deskId || !deskIds.includes(deskId)) return
  useWidgetLinkStore
    .getState()
    .loadForTask(deskId)
    .catch((error: unknown) => console.warn('[sync] the wires were not read again:', error))
}
