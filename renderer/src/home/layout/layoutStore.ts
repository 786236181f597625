// The dashboards of the window. Every change is stored at once.
import { newId } from '../../../../shared/newId.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { recentStep, recordUndo, recordUndoWithToast } from '../../lib/undo/undo.ts'
import type { HomeSize, HomeWidgetSlot, SlotConfig } from '../types.ts'
import { fitHomeSize, homeWidgetDef } from './catalogue.ts'
import { type DashboardId, loadHomeLayout, storeHomeLayout } from './storedLayout.ts'

interface HomeLayouts {
  layouts: Partial<Record<DashboardId, readonly HomeWidgetSlot[]>>
}
export const useHomeLayouts = createWindowStore<HomeLayouts>(() => ({ layouts: {} }))

/** Without storing it: while a card is being moved. */
export const showLayout = (dashboard: DashboardId, slots: readonly HomeWidgetSlot[]) =>
  useHomeLayouts.setState(({ layouts }) => ({ layouts: { ...layouts, [dashboard]: slots } }))

export function homeSlots(dashboard: DashboardId): readonly HomeWidgetSlot[] {
  return useHomeLayouts.getState().layouts[dashboard] ?? loadHomeLayout(dashboard)
}

/** Reads the stored one, as each opening of the screen does. */
export const openLayout = (dashboard: DashboardId) => showLayout(dashboard, loadHomeLayout(dashboard))

export function commitLayout(dashboard: DashboardId, slots: readonly HomeWidgetSlot[]) {
  showLayout(dashboard, slots)
  storeHomeLayout(dashboard, slots)
}

/** For changes the user may want back. With `toast` a notice offers it. */
export function commitWithUndo(
  dashboard: DashboardId,
  slots: readonly HomeWidgetSlot[],
  label: string,
  { toast = true, toastIcon = 'delete', before = homeSlots(dashboard) } = {},
) {
  commitLayout(dashboard, slots)
  // What a card has been set to since is no part of the step.
  const put = (wanted: readonly HomeWidgetSlot[]) => {
    const now = new Map(homeSlots(dashboard).map((slot) => [slot.key, slot]))
    const latest = (slot: HomeWidgetSlot) => {
      const shown = now.get(slot.key)
      return shown?.config && shown.widget === slot.widget ? { ...slot, config: shown.config } : slot
    }
    commitLayout(dashboard, wanted.map(latest))
  }
  let after = slots
  ;(toast ? recordUndoWithToast : recordUndo)({
    label,
    toastIcon,
    async undo() {
      after = homeSlots(dashboard)
      put(before)
    },
    redo: async () => put(after),
  })
}

/** Stores what a drag has shown, unless it ended where it began. */
export function commitMoved(dashboard: DashboardId, before: readonly HomeWidgetSlot[]) {
  const slots = homeSlots(dashboard)
  if (slots.some(({ key }, index) => key !== before[index]?.key)) commitWithUndo(dashboard, slots, 'Move a card', { toast: false, before })
}

/** One place earlier or later, for the keyboard. */
export function nudgeSlot(dashboard: DashboardId, key: string, by: -1 | 1) {
  const slots = homeSlots(dashboard)
  const at = slots.findIndex((slot) => slot.key === key)
  const slot = slots[at]
  if (!slot || at + by < 0 || at + by >= slots.length) return
  commitWithUndo(dashboard, slots.toSpliced(at, 1).toSpliced(at + by, 0, slot), 'Move a card', { toast: false })
}

export function addSlot(dashboard: DashboardId, widget: string, size?: HomeSize, config?: SlotConfig): string {
  const entry = homeWidgetDef(widget)
  const key = newId()
  const slot = { key, widget: entry.id, size: fitHomeSize(entry, size ?? entry.defaultSize), ...(config && { config }) }
  commitWithUndo(dashboard, [...homeSlots(dashboard), slot], `Added ${entry.name}`, { toast: false })
  return key
}

export function setSlotSize(dashboard: DashboardId, key: string, wanted: HomeSize) {
  const slots = homeSlots(dashboard)
  const slot = slots.find((one) => one.key === key)
  const size = slot && fitHomeSize(homeWidgetDef(slot.widget), wanted)
  if (!size || size === slot.size) return
  const resized = slots.map((one) => (one === slot ? { ...slot, size } : one))
  commitWithUndo(dashboard, resized, `Changed the size of ${homeWidgetDef(slot.widget).name}`, { toast: false })
}

/** Folders are looked up by the card itself: nothing that anybody has set. */
const chosenIn = (config: SlotConfig) => JSON.stringify(config, (name, value) => (name === 'detail' ? undefined : value))

export function setSlotConfig(dashboard: DashboardId, key: string, config: SlotConfig) {
  const slot = homeSlots(dashboard).find((one) => one.key === key)
  // A card that is gone stays gone: its late answer must not bring it back.
  if (!slot) return
  const put = (wanted: SlotConfig) =>
    commitLayout(
      dashboard,
      homeSlots(dashboard).map((one) => (one.key === key && one.widget === slot.widget ? { ...one, config: wanted } : one)),
    )
  put(config)
  const before = slot.config
  // What a new card is first set to belongs to its adding.
  if (!before || chosenIn(before) === chosenIn(config)) return
  const label = `Changed ${homeWidgetDef(slot.widget).name}`
  recordUndo({ label, step: recentStep(`card ${key}`), undo: async () => put(before), redo: async () => put(config) })
}

export function removeSlot(dashboard: DashboardId, key: string) {
  const slots = homeSlots(dashboard)
  const slot = slots.find((one) => one.key === key)
  if (!slot) return
  const rest = slots.filter((one) => one !== slot)
  commitWithUndo(dashboard, rest, `Removed ${homeWidgetDef(slot.widget).name}`)
}

/** Another card in the same place, at the same size where it can be. */
export function swapSlot(dashboard: DashboardId, key: string, widget: string, config?: SlotConfig) {
  const entry = homeWidgetDef(widget)
  const slots = homeSlots(dashboard).map((slot) =>
    slot.key === key ? { key, widget: entry.id, size: fitHomeSize(entry, slot.size), ...(config && { config }) } : slot,
  )
  commitWithUndo(dashboard, slots, `Changed a card to ${entry.name}`, { toast: false })
}
