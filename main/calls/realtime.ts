import type { realtime } from '../../bridge/families/realtime.ts'
import { isObject } from '../../shared/records/common.ts'
import { closeServiceSocket, openServiceSocket, sendOnServiceSocket } from '../account/serviceSockets.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof realtime> = {
  open(id, path) {
    openServiceSocket(this.window, id, path)
  },
  close(id) {
    closeServiceSocket(this.window, id)
  },
  send(message) {
    if (isObject(message) && typeof message.id === 'string' && typeof message.text === 'string')
      sendOnServiceSocket(this.window, message.id, message.text)
  },
}
