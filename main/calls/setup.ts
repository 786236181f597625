import type { setup } from '../../bridge/families/setup.ts'
import { buildFromPrompt, suggestSetupWidgets } from '../ai/features/buildDesk.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof setup> = {
  suggest(taskId, options) {
    return suggestSetupWidgets(String(taskId), options)
  },
  buildFromPrompt: (input) => buildFromPrompt(input),
}
