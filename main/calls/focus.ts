import type { focus } from '../../bridge/families/focus.ts'
import { completeFocusSession, recentFocusSessions, startFocusSession } from '../db/focusSessions.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof focus> = {
  start: startFocusSession,
  complete: completeFocusSession,
  recent: recentFocusSessions,
}
