// Guest pages that ask for the desk's own menu.
import { event, type Page } from '../family.ts'

export const contextMenu = {
  onWebviewContextMenu: event('webview:context-menu'),
}

declare module '../api.ts' {
  interface Api {
    readonly contextMenu: Page<typeof contextMenu>
  }
}
