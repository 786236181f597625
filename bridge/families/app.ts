// The application window.
import { call, event, number, type Page, string } from '../family.ts'
import { onMenuEvent, showWhatsNew } from '../subscriptions.ts'

export const app = {
  onMenuEvent: { ...showWhatsNew, page: onMenuEvent },
  setBackgroundColor: call([string]),
  isPreviewBuild: call(null),
  getLaunchInfo: call(null, { channel: 'app:get-launch-info' }),
  focusWindow: call(null, { channel: 'app:focus-window' }),
  setZoomFactor: call([number]),
  onZoom: event('app:zoom'),
}

declare module '../api.ts' {
  interface Api {
    readonly app: Page<typeof app>
  }
}
