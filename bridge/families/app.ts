// The application window.
import { call, event, number, type Page, string } from '../family.ts'
import { onMenuEvent, showWhatsNew } from '../subscriptions.ts'

export interface LaunchInfo {
  version: string
  previousVersion: string | null
  /** The first start of another version. */
  updated: boolean
}

export const app = {
  onMenuEvent: { ...showWhatsNew, page: onMenuEvent },
  setBackgroundColor: call<(hex: string) => boolean>([string]),
  isPreviewBuild: call<() => boolean>(null),
  getLaunchInfo: call<() => LaunchInfo>(null, { channel: 'app:get-launch-info' }),
  focusWindow: call<() => void>(null, { channel: 'app:focus-window' }),
  setZoomFactor: call<(factor: number) => void>([number]),
  onZoom: event<[direction: 'in' | 'out' | 'reset']>('app:zoom'),
}

declare module '../api.ts' {
  interface Api {
    readonly app: Page<typeof app>
  }
}
