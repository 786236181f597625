import type { webview } from '../../bridge/families/webview.ts'
import { guestRules } from '../window/guests.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof webview> = { isInside: guestRules.isInside }
