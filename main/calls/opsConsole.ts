import type { opsConsole } from '../../bridge/families/opsConsole.ts'
import { probeOpsConsole } from '../mdext/opsConsole.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof opsConsole> = { probe: () => probeOpsConsole() }
