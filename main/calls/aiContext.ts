import type { aiContext } from '../../bridge/families/aiContext.ts'
import { proposeContext } from '../knowledge/research/context.ts'
import type { Handlers } from './handlers.ts'
import { asText } from './readArguments.ts'

export const handlers: Handlers<typeof aiContext> = {
  // The window offers these beside what the user types: without them it says nothing.
  propose({ prompt, taskId }) {
    try {
      return proposeContext({ prompt: asText(prompt), taskId: asText(taskId) || null })
    } catch (error) {
      console.error('[context] nothing could be proposed:', error)
      return []
    }
  },
}
