import type { streamdeck } from '../../bridge/families/streamdeck.ts'
import { checkAccessibility, openSettingsApp, promptAccessibility, revealAppInFinder } from '../localApps/accessibility.ts'
import { executeAction } from '../localApps/actions.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof streamdeck> = {
  execute: executeAction,
  checkAccessibility,
  promptAccessibility,
  openSettingsApp,
  revealAppInFinder,
}
