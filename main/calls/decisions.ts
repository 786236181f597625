import type { decisions } from '../../bridge/families/decisions.ts'
import {
  cancelDecision,
  createDecision,
  listDecisions,
  listDecisionsForObject,
  listDecisionsWithRisk,
  reopenDecision,
} from '../db/decisions.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof decisions> = {
  create: createDecision,
  list: () => listDecisions(),
  forObject: listDecisionsForObject,
  withRisk: () => listDecisionsWithRisk(),
  cancel: cancelDecision,
  reopen: reopenDecision,
}
