import type { liteRoom } from '../../bridge/families/liteRoom.ts'
import { askWithDialog, beginLiteRoom } from '../sharing/liteRoom/begin.ts'
import { clearLiteRoom, pendingLiteRoom } from '../sharing/liteRoom/pending.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof liteRoom> = {
  pending: () => pendingLiteRoom(),
  clear: clearLiteRoom,
  begin(id) {
    return beginLiteRoom(id, askWithDialog(this.window))
  },
}
