// Buttons that drive local applications.
import { call, type Page } from '../family.ts'

export const streamdeck = {
  execute: call(null),
  checkAccessibility: call(null),
  promptAccessibility: call(null),
  openSettingsApp: call(null),
  revealAppInFinder: call(null),
}

declare module '../api.ts' {
  interface Api {
    readonly streamdeck: Page<typeof streamdeck>
  }
}
