// What happens inside guest pages.
import { event, type Page } from '../family.ts'

export const webview = {
  onLinkClicked: event<[link: { sourceWebContentsId: number; url: string }]>('webview:link-clicked'),
  onDrmNotice: event('webview:drm-notice'),
}

declare module '../api.ts' {
  interface Api {
    readonly webview: Page<typeof webview>
  }
}
