import type { customWidgetInputs } from '../../bridge/families/customWidgetInputs.ts'
import { resolveWidgetInputs, widgetActionScope } from '../knowledge/content/index.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof customWidgetInputs> = {
  get: resolveWidgetInputs,
  scope: widgetActionScope,
}
