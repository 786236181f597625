import type { smartStack } from '../../bridge/families/smartStack.ts'
import { proposeSmartStacks } from '../ai/features/smartStacks.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof smartStack> = { propose: proposeSmartStacks }
