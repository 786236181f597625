// How a shared desk shows itself and the websites on it, and the cleaning of what arrives from elsewhere.
import { toHttpUrl } from './toHttpUrl.ts'

const VIEWS = ['canvas', 'workcentre', 'columns'] as const
const SITE_MODES = ['live', 'embed', 'picture', 'link'] as const
const MAX_COLUMNS_TEXT = 64 * 1024
const MAX_PICTURE_SIDE = 20_000
const MAX_TIME = 8_640_000_000_000_000
const ID = /^[\w-]{1,200}$/
const LAYOUT_USER = /^[\w.:-]{1,128}$/

export type SiteMode = (typeof SITE_MODES)[number]

export interface SitePicture {
  id: string
  width: number
  height: number
  capturedAt: number
}

export type SiteEntry = { url: string; show: Exclude<SiteMode, 'picture'> } | { url: string; show: 'picture'; picture: SitePicture }

export interface SharePresentation {
  view?: (typeof VIEWS)[number]
  lockView?: true
  columns?: Record<string, unknown>
  /** Whose saved layouts the viewer's desk follows. */
  layoutUserId?: string
  /** By widget id. */
  sites?: Record<string, SiteEntry>
}

export const sitePictureId = (widgetId: string) => `sitepic-${widgetId}`

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null && !Array.isArray(value)

const isOneOf = <T extends string>(list: readonly T[], value: unknown): value is T => (list as readonly unknown[]).includes(value)

const isWithin = (value: unknown, most: number): value is number => typeof value === 'number' && value > 0 && value <= most

function fitsAsJson(value: unknown): boolean {
  try {
    return JSON.stringify(value).length <= MAX_COLUMNS_TEXT
  } catch {
    return false
  }
}

function readPicture(value: unknown, widgetId: string): SitePicture | null {
  if (!isObject(value)) return null
  const { id, width, height, capturedAt } = value
  if (id !== sitePictureId(widgetId) || !ID.test(id)) return null
  if (!isWithin(width, MAX_PICTURE_SIDE) || !isWithin(height, MAX_PICTURE_SIDE) || !isWithin(capturedAt, MAX_TIME)) return null
  return { id, width, height, capturedAt }
}

function readSite(widgetId: string, value: unknown): SiteEntry | null {
  if (!ID.test(widgetId) || !isObject(value) || !isOneOf(SITE_MODES, value.show)) return null
  const url = toHttpUrl(value.url)?.href
  if (!url) return null
  if (value.show !== 'picture') return { url, show: value.show }
  const picture = readPicture(value.picture, widgetId)
  return picture ? { url, show: 'picture', picture } : { url, show: 'link' }
}

/** Keeps what is sound; null when nothing is. */
export function normalizePresentation(value: unknown, dropSites = false): SharePresentation | null {
  if (!isObject(value)) return null
  const clean: SharePresentation = {}
  if (isOneOf(VIEWS, value.view)) {
    clean.view = value.view
    if (value.lockView === true) clean.lockView = true
  }
  if (isObject(value.columns) && fitsAsJson(value.columns)) clean.columns = value.columns
  if (typeof value.layoutUserId === 'string' && LAYOUT_USER.test(value.layoutUserId)) clean.layoutUserId = value.layoutUserId
  if (!dropSites && isObject(value.sites)) {
    const sites = Object.entries(value.sites).flatMap(([id, site]) => {
      const entry = readSite(id, site)
      return entry ? [[id, entry] as const] : []
    })
    if (sites.length) clean.sites = Object.fromEntries(sites)
  }
  return Object.keys(clean).length ? clean : null
}
