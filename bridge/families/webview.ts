// What happens inside guest pages.
import { event, type Page } from '../family.ts'

/** Why a page could not play its video. */
export interface DrmNotice {
  webContentsId: number
  reason: 'widevine-missing' | 'vmp-refused' | 'licence-error'
  detail: string
  url: string
  text: string
}

export const webview = {
  onLinkClicked: event<[link: { sourceWebContentsId: number; url: string }]>('webview:link-clicked'),
  onDrmNotice: event<[notice: DrmNotice]>('webview:drm-notice'),
}

declare module '../api.ts' {
  interface Api {
    readonly webview: Page<typeof webview>
  }
}
