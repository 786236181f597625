// Pictures of websites for website widgets.
import type { SiteMode } from '../../shared/webAddress/presentation.ts'
import { boolean, call, optional, type Page, string } from '../family.ts'

export interface SiteListing {
  widgetId: string
  url: string
  host: string
  title: string
}
export type SitePreview =
  | {
      ok: true
      widgetId: string
      url: string
      host: string
      /** The best first; a link is always among them. */
      options: SiteMode[]
      recommended: SiteMode
      /** Whose player is embedded. */
      provider: string | null
      /** A data address. */
      thumbnail: string | null
      refusal: string | null
      checkedAt: number
    }
  | { ok: false; widgetId: string; error: string }

export const sitePreview = {
  list: call<(deskId: string) => SiteListing[]>([string]),
  prepare: call<(widgetId: string, embedderOrigin: string, force?: boolean) => SitePreview>([string, string, optional(boolean)]),
}

declare module '../api.ts' {
  interface Api {
    readonly sitePreview: Page<typeof sitePreview>
  }
}
