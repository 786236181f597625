import type { livingPage } from '../../bridge/families/livingPage.ts'
import { regenerateLivingPage } from '../ai/features/pages.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof livingPage> = {
  regenerate: regenerateLivingPage,
}
