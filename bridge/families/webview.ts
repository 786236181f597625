// What happens inside guest pages.
import { call, event, type Page, string } from '../family.ts'

/** Why a page could not play its video. */
export interface DrmNotice {
  webContentsId: number
  reason: 'widevine-missing' | 'vmp-refused' | 'licence-error'
  detail: string
  url: string
  text: string
}

export const webview = {
  /** Whether the page belongs to this computer or its network. */
  isInside: call<(address: string) => boolean>([string]),
  /** `inBackground`: pressed with a key held, by somebody who stays where they are. */
  onLinkClicked: event<[link: { sourceWebContentsId: number; url: string; inBackground?: boolean }]>('webview:link-clicked'),
  onDrmNotice: event<[notice: DrmNotice]>('webview:drm-notice'),
}

declare module '../api.ts' {
  interface Api {
    readonly webview: Page<typeof webview>
  }
}
