import type { sitePreview } from '../../bridge/families/sitePreview.ts'
import { listSites, prepareSitePreview } from '../web/sitePreview/presentation.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof sitePreview> = {
  list: listSites,
  prepare: (widgetId, embedderOrigin, force) => prepareSitePreview(widgetId, embedderOrigin, force ?? false),
}
