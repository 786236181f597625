import type { browserExtensions } from '../../bridge/families/browserExtensions.ts'
import { listExtensions, pickExtension, removeExtension, setExtensionEnabled } from '../web/extensions.start.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof browserExtensions> = {
  list: listExtensions,
  pick: pickExtension,
  setEnabled: setExtensionEnabled,
  remove: removeExtension,
}
