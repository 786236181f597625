import { bodyDoubleBus } from '../../bridge/families/bodyDoubleBus.ts'
import { tellOtherWindows } from './events.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof bodyDoubleBus> = {
  send(message) {
    tellOtherWindows(this.window, bodyDoubleBus.onMessage, message)
  },
}
