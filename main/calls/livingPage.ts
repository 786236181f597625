import type { livingPage } from '../../bridge/families/livingPage.ts'
import { regenerateLivingPage } from '../ai/features/pages.ts'
import { recordAiCall } from '../upkeep/usage.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof livingPage> = {
  regenerate(widgetId) {
    recordAiCall()
    return regenerateLivingPage(widgetId)
  },
}
