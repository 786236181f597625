// Reads the dashboards as they are stored, also in their two older forms. They hold the user's own things: what can be read is kept.
import { isObject } from '../../../../shared/records/common.ts'
import { isStored, readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { HOME_SIZES, type HomeSize, type HomeSurface, type HomeWidgetSlot } from '../types.ts'
import { fitHomeSize, homeWidgetDef, isHomeWidget } from './catalogue.ts'
import { defaultColumns, defaultHomeLayout } from './defaults.ts'

export type DashboardId = 'home' | HomeSurface
const keyOf = (dashboard: DashboardId) => `ombrix.home.${dashboard}`
/** Two columns of slots without sizes; before that, two columns of ids. */
const COLUMNS_KEY = 'ombrix.home.columns'
const IDS_KEY = 'ombrix.home.ids'

type LegacySlot = Omit<HomeWidgetSlot, 'size'>
export interface HomeColumns {
  main: LegacySlot[]
  rail: LegacySlot[]
}

const listOf = (value: unknown, name: string): unknown[] => {
  const list = isObject(value) ? value[name] : null
  return Array.isArray(list) ? list : []
}
const isSize = (value: unknown): value is HomeSize => typeof value === 'string' && Object.hasOwn(HOME_SIZES, value)

function readSlot(item: unknown, seen: Set<string>): LegacySlot | null {
  if (!isObject(item)) return null
  const { key, widget, config } = item
  if (typeof key !== 'string' || !isHomeWidget(widget) || seen.has(key)) return null
  seen.add(key)
  return { key, widget, ...(isObject(config) && { config }) }
}

function readSlots(value: unknown): HomeWidgetSlot[] {
  const seen = new Set<string>()
  return listOf(value, 'widgets').flatMap((item) => {
    const size = isObject(item) ? item.size : null
    const slot = isSize(size) ? readSlot(item, seen) : null
    return slot && isSize(size) ? [{ ...slot, size: fitHomeSize(homeWidgetDef(slot.widget), size) }] : []
  })
}

export function readLegacyHomeLayout(): HomeColumns {
  const seen = new Set<string>()
  const columns = (value: unknown, read: (item: unknown) => LegacySlot | null): HomeColumns => {
    const [main, rail] = ['main', 'rail'].map((name) => listOf(value, name).flatMap((item) => read(item) ?? []))
    return { main: main ?? [], rail: rail ?? [] }
  }
  if (isStored(COLUMNS_KEY)) {
    const slots = readStored(COLUMNS_KEY)
    return isObject(slots) ? columns(slots, (item) => readSlot(item, seen)) : defaultColumns()
  }
  const ids = columns(readStored(IDS_KEY), (id) => readSlot({ key: id, widget: id }, seen))
  return ids.main.length + ids.rail.length ? ids : defaultColumns()
}

export function convertLegacyHomeLayout(main: readonly LegacySlot[], rail: readonly LegacySlot[]): HomeWidgetSlot[] {
  const sized = (size: HomeSize) => (slot: LegacySlot) => ({ ...slot, size: fitHomeSize(homeWidgetDef(slot.widget), size) })
  return [...main.map(sized('lg')), ...rail.map(sized('sm'))]
}

/** Never fails, and never comes back empty: a dashboard that was emptied begins anew. */
export function loadHomeLayout(dashboard: DashboardId): HomeWidgetSlot[] {
  const key = keyOf(dashboard)
  const stored = readStored(key)
  if (stored === null && isStored(key)) return defaultHomeLayout(dashboard)
  const slots = readSlots(stored)
  if (slots.length) return slots
  if (dashboard !== 'home' || !(isStored(COLUMNS_KEY) || isStored(IDS_KEY))) return defaultHomeLayout(dashboard)
  const { main, rail } = readLegacyHomeLayout()
  const converted = convertLegacyHomeLayout(main, rail)
  return converted.length ? converted : defaultHomeLayout(dashboard)
}

export const storeHomeLayout = (dashboard: DashboardId, widgets: readonly HomeWidgetSlot[]) => writeStored(keyOf(dashboard), { widgets })

/** The user has arranged it at least once. */
export const isOwnLayout = (dashboard: DashboardId): boolean => isStored(keyOf(dashboard))
