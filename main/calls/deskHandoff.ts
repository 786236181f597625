import type { deskHandoff } from '../../bridge/families/deskHandoff.ts'
import { importDeskHandoff } from '../sharing/importHandoff.ts'
import { clearDeskHandoff, pendingDeskHandoff } from '../sharing/pendingHandoff.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof deskHandoff> = {
  pending: () => pendingDeskHandoff(),
  clear: clearDeskHandoff,
  import: importDeskHandoff,
}
