// The websites of a desk that is shared: what each can be shown as, and what its sharer has chosen.
import type { SiteListing, SitePreview } from '../../../bridge/families/sitePreview.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { officialEmbedFor } from '../../../shared/webAddress/embeds.ts'
import { normalizePresentation, type SharePresentation, type SiteMode } from '../../../shared/webAddress/presentation.ts'
import {
  availableShows,
  decideShow,
  isWebsiteWidget,
  SITE_CHOICES,
  type SiteCheck,
  type TakenPicture,
} from '../../../shared/webAddress/siteShows.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { listSubtree } from '../../db/nodeRecords.ts'
import { widgetTrashTime } from '../../db/widgetRecords.ts'
import { getWidget, listWidgetsByTask } from '../../db/widgets.ts'
import { platform, type Size } from '../../platform/contract.ts'
import { SitePreviewer } from './previewer.ts'
import { visitSite } from './visitSite.ts'

const previewer = new SitePreviewer(visitSite)
const THUMBNAIL_WIDTH = 480

const hostOf = (url: string) => URL.parse(url)?.hostname.replace(/^www\./, '') ?? ''
const addressOf = ({ content }: Widget) => toHttpUrl(content)?.href ?? ''
const within = (value: number | null | undefined, least: number, most: number, otherwise: number) =>
  value ? Math.round(Math.min(most, Math.max(least, value))) : otherwise
const viewportFor = ({ width, height }: Widget): Size => ({ width: within(width, 480, 1600, 1280), height: within(height, 360, 1200, 800) })

export function deskWebsiteWidgets(deskId: string): Widget[] {
  return listSubtree(deskId, true).flatMap((id) =>
    listWidgetsByTask(id)
      .filter(isWebsiteWidget)
      .sort((a, b) => a.y - b.y || a.x - b.x),
  )
}

export const listSites = (deskId: string): SiteListing[] =>
  deskWebsiteWidgets(deskId).map((widget) => {
    const url = addressOf(widget)
    return { widgetId: widget.id, url, host: hostOf(url), title: widget.title }
  })

async function thumbnail({ picture }: SiteCheck): Promise<string | null> {
  if (!picture) return null
  const size = { width: THUMBNAIL_WIDTH, height: Math.round((picture.height * THUMBNAIL_WIDTH) / picture.width) }
  const small = await platform()
    .pictures.convert(picture.bytes, { size, format: 'jpeg', quality: 70 })
    .catch(() => null)
  return small && `data:image/jpeg;base64,${Buffer.from(small).toString('base64')}`
}

export async function prepareSitePreview(widgetId: string, embedderOrigin: string, force = false): Promise<SitePreview> {
  const widget = getWidget(widgetId)
  if (!widget || widgetTrashTime(widgetId) !== null || !isWebsiteWidget(widget)) {
    return { ok: false, widgetId, error: 'That work widget is not a website.' }
  }
  const url = addressOf(widget)
  const check = await previewer.check(url, viewportFor(widget), embedderOrigin, { force })
  return {
    ok: true,
    widgetId,
    url,
    host: check.host,
    options: availableShows(check),
    recommended: decideShow(check, 'auto'),
    provider: check.embed ? `${check.embed.provider}'s own player` : (check.equivalent?.label ?? null),
    thumbnail: await thumbnail(check),
    refusal: check.refusal,
    checkedAt: check.checkedAt,
  }
}

export type SiteInput = { url: string; show: SiteMode; picture?: TakenPicture }
export interface PresentationInput extends Omit<SharePresentation, 'sites'> {
  /** By widget; pictures still with their bytes. */
  sites?: Record<string, SiteInput>
}
export interface SiteNote {
  widgetId: string
  host: string
  why: string
}

/** What the sharer has chosen, as the bundle of the desk takes it, and why some sites are no more than a link. */
export async function resolvePresentation(deskId: string, request: unknown): Promise<{ input: PresentationInput; notes: SiteNote[] }> {
  const asked = isObject(request) ? request : {}
  const { sites: _unread, ...input } = normalizePresentation(asked, true) ?? {}
  const origin = typeof asked.embedderOrigin === 'string' ? asked.embedderOrigin : ''
  const choices = new Map(isObject(asked.sites) ? Object.entries(asked.sites) : [])
  const notes: SiteNote[] = []
  const sites = await Promise.all(
    deskWebsiteWidgets(deskId).map(async (widget): Promise<[string, SiteInput]> => {
      const url = addressOf(widget)
      const choice = SITE_CHOICES.find((one) => one === choices.get(widget.id)) ?? 'auto'
      if (choice === 'link') return [widget.id, { url, show: 'link' }]
      if (choice !== 'picture' && officialEmbedFor(url)) return [widget.id, { url, show: 'embed' }]
      const check = await previewer.check(url, viewportFor(widget), origin)
      const show = decideShow(check, choice)
      if (show === 'picture' && check.picture) return [widget.id, { url, show, picture: check.picture }]
      if (show === 'link' && check.refusal) notes.push({ widgetId: widget.id, host: check.host, why: check.refusal })
      return [widget.id, { url, show }]
    }),
  )
  return { input: { ...input, ...(sites.length && { sites: Object.fromEntries(sites) }) }, notes }
}
