// From a reference of the catalogues to its picture, its icon and its name. An unknown one shows its id.
import { findWidgetKind } from '../widgetKinds.ts'
import { CONNECTED_ASSETS, WIDGET_ASSETS } from './assets.ts'
import { ACTIONS, APPS, PLACES, PRODUCTS, TOOLS } from './entries.ts'
import { CONNECTED_APP_PRESETS } from './presets.ts'

export type EntityKind = 'app' | 'tool' | 'widget' | 'connected' | 'place' | 'product' | 'action'
export interface EntityRef {
  kind: EntityKind
  id: string
}
export interface EntityVisual {
  asset?: string
  fallback: string
  label: string
}

const catalogues = { app: APPS, tool: TOOLS, place: PLACES, product: PRODUCTS, action: ACTIONS }
const find = <T>(table: Readonly<Record<string, T>>, id: string): T | undefined => (Object.hasOwn(table, id) ? table[id] : undefined)

export function resolveEntityVisual(kind: string, id: string): EntityVisual {
  if (kind === 'widget') {
    const entry = findWidgetKind(id)
    return { asset: find(WIDGET_ASSETS, id), fallback: entry?.icon ?? 'widgets', label: entry?.label ?? id }
  }
  if (kind === 'connected') {
    const preset = CONNECTED_APP_PRESETS.find((one) => one.id === id)
    return { asset: find(CONNECTED_ASSETS, id), fallback: preset?.icon ?? 'apps', label: preset?.title ?? id }
  }
  const entry = Object.hasOwn(catalogues, kind) ? find(catalogues[kind as keyof typeof catalogues], id) : undefined
  return entry ?? { fallback: kind === 'tool' ? 'build' : 'apps', label: id }
}

const appOfDocument: Readonly<Record<string, string>> = {
  doc: 'docs',
  page: 'docs',
  markdown: 'docs',
  sheet: 'sheets',
  slides: 'slides',
  map: 'diagrams',
  diagram: 'diagrams',
  design: 'design',
  draw: 'draw',
}
const appOfItem: Readonly<Record<string, string>> = {
  knowledge: 'zuderuvoze',
  event: 'calendar',
  meeting: 'meet',
  sign: 'sign',
  mail: 'mail',
}

/** The picture of a found or mentioned item: that of the product which opens it. */
export function entityRefForItem(item: { kind: string; widgetKind?: string | null; docType?: string | null }): EntityRef | null {
  const { kind, widgetKind, docType } = item
  if (kind === 'document') {
    const app = find(appOfDocument, docType ?? '') ?? find(appOfDocument, widgetKind ?? '')
    return app ? { kind: 'app', id: app } : null
  }
  if (kind === 'widget') return widgetKind && find(WIDGET_ASSETS, widgetKind) ? { kind: 'widget', id: widgetKind } : null
  const app = find(appOfItem, kind)
  return app ? { kind: 'app', id: app } : null
}

const appOfSection: Readonly<Record<string, EntityRef>> = {
  'ombridesk/plans': { kind: 'tool', id: 'projects' },
  'ombridesk/tasks': { kind: 'tool', id: 'all-tasks' },
  'ombridesk/workspaces': { kind: 'tool', id: 'organisation' },
  'ombridesk/recent': { kind: 'place', id: 'recent' },
  'ombripeople/workspaces': { kind: 'tool', id: 'organisation' },
  'ombripeople/map': { kind: 'tool', id: 'people-map' },
  'zuderuvoze/search': { kind: 'tool', id: 'search' },
  'zuderuvoze/flows': { kind: 'tool', id: 'flows' },
}

/** The catalogue reference of a segment's page, when it has one. */
export const sectionEntityRef = (segment: string, key: string): EntityRef | null =>
  find(appOfSection, `${segment}/${key}`) ?? (segment === 'office' && find(APPS, key) ? { kind: 'app', id: key } : null)

/** The catalogue reference of a product tour, whose id is that of a product or tool. */
export const toolBrandMarkFor = (tour: string): EntityRef | null =>
  find(APPS, tour) ? { kind: 'app', id: tour } : find(TOOLS, tour) ? { kind: 'tool', id: tour } : null
