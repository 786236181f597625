// Buttons that drive this computer.
import type { TapBoardAction } from '../../shared/records/tapBoard.ts'
import { call, object, type Page } from '../family.ts'

/** `needsAccessibility` when the system has to permit keystrokes first. */
export type ActionAnswer = { ok: true } | { ok: false; error: string; needsAccessibility?: true }

export const streamdeck = {
  execute: call<(action: TapBoardAction) => ActionAnswer>([object]),
  checkAccessibility: call<() => boolean>(null),
  promptAccessibility: call<() => boolean>(null),
  openSettingsApp: call<() => boolean>(null),
  revealAppInFinder: call<() => { ok: boolean; bundleName: string | null }>(null),
}

declare module '../api.ts' {
  interface Api {
    readonly streamdeck: Page<typeof streamdeck>
  }
}
