// What the sharer has chosen about how a desk opens and how its websites show.
import type { SharePresentation } from '../webAddress/presentation.ts'
import type { SiteChoice } from '../webAddress/siteShows.ts'

export interface PresentationRequest {
  view?: SharePresentation['view']
  lockView?: true
  columns?: Record<string, unknown>
  layoutUserId?: string
  /** In whose frame the websites will stand. */
  embedderOrigin?: string
  /** By widget; "auto" where none is given. */
  sites?: Record<string, SiteChoice>
}
