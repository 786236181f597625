// Guest pages that ask for the desk's own menu.
import { event, type Page } from '../family.ts'

export interface GuestMenuRequest {
  webContentsId: number
  /** A point of the window. */
  x: number
  y: number
  selectionText?: string
  linkURL?: string
  srcURL?: string
  mediaType: string
}

export const contextMenu = {
  onWebviewContextMenu: event<[GuestMenuRequest]>('webview:context-menu'),
}

declare module '../api.ts' {
  interface Api {
    readonly contextMenu: Page<typeof contextMenu>
  }
}
