import type { notifications } from '../../bridge/families/notifications.ts'
import { takeMissedBlocks } from '../notifications/missed.ts'
import { postNotification } from '../workItems/notifications.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof notifications> = {
  takeMissed: () => takeMissedBlocks(),
  post: (input) => postNotification({ ...input, silent: false }),
}
