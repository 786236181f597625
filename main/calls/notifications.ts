import type { notifications } from '../../bridge/families/notifications.ts'
import { postNotification } from '../workItems/notifications.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof notifications> = {
  post: (input) => postNotification({ ...input, silent: false }),
}
