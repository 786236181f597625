// In which ways a website widget of a shared desk can be shown, and which of them is taken.
import type { OfficialEmbed } from './embeds.ts'
import type { EquivalentEmbed } from './equivalents.ts'
import type { SiteMode } from './presentation.ts'
import { toHttpUrl } from './toHttpUrl.ts'

export const WEBSITE_KINDS: ReadonlySet<string> = new Set(['webview', 'gdoc', 'gsheet', 'gslide', 'email'])
export const MAX_SITE_PICTURE_BYTES = 600 * 1024
export const SITE_PICTURE_WIDTH = 1440
/** The frame in which a site counts as one that can be shown. */
export const EMBED_SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox'
export const EMBED_REFERRER_POLICY = 'strict-origin'

export const SITE_CHOICES = ['auto', 'live', 'picture', 'link'] as const
export type SiteChoice = (typeof SITE_CHOICES)[number]

export interface TakenPicture {
  /** JPEG. */
  bytes: Uint8Array
  width: number
  height: number
  capturedAt: number
}
export interface SiteCheck {
  url: string
  host: string
  embed: OfficialEmbed | null
  equivalent: EquivalentEmbed | null
  framing: 'allowed' | 'refused' | 'unknown'
  picture: TakenPicture | null
  /** Why there is no picture. */
  refusal: string | null
  checkedAt: number
}

export const isWebsiteWidget = ({ kind, content }: { kind: string; content: string }): boolean =>
  WEBSITE_KINDS.has(kind) && toHttpUrl(content.trim()) !== null

export function availableShows({ embed, equivalent, framing, picture }: SiteCheck): SiteMode[] {
  const shows: SiteMode[] = []
  if (embed) shows.push('embed')
  else if (framing === 'allowed') shows.push('live')
  else if (equivalent) shows.push('embed')
  if (picture) shows.push('picture')
  return [...shows, 'link']
}

export function decideShow(check: SiteCheck, choice: SiteChoice): SiteMode {
  const shows = availableShows(check)
  if (choice === 'link') return 'link'
  if (choice === 'picture') return shows.includes('picture') ? 'picture' : 'link'
  return shows[0] ?? 'link'
}

export function pictureRefusal(status: number | null, host: string): string | null {
  if (!status || (status >= 200 && status < 400)) return null
  if (status === 401 || status === 403) return `${host} asked for a human check, so no picture could be taken.`
  if (status === 429) return `${host} turned the visit away (too many visits). Try again later.`
  if (status === 404 || status === 410) return `${host} said the page does not exist.`
  if (status >= 500) return `${host} had a problem showing the page just now.`
  return `${host} refused the visit (${status}).`
}
