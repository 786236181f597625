import type { marketplace } from '../../bridge/families/marketplace.ts'
import { applyTemplate } from '../automation/templates/applyTemplate.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof marketplace> = {
  apply: applyTemplate,
}
