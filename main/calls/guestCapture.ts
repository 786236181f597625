import type { guestCapture } from '../../bridge/families/guestCapture.ts'
import { platform } from '../platform/contract.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof guestCapture> = {
  arm: () => platform().system.offerSound(),
  release: () => platform().system.withdrawSound(),
}
