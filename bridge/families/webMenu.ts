// The context menu of web pages.
import { call, event, type Page } from '../family.ts'

/** Where a web page shows. Only on a desk and in the browser does its menu offer the assistant and the desks. */
export type WebSurface = 'desk' | 'browser' | 'connected-app' | 'popup'
export type DeskTarget = 'selection' | 'image' | 'video' | 'link' | 'page'

interface OnPage {
  pageUrl: string
  pageTitle: string
}
/** What the core leaves to the window, which owns the desks, the undo history and the previews. */
export type WebMenuCommand =
  /** `desk`: an id, "new" or "choose". */
  | ({ command: 'add-to-desk'; target: DeskTarget; desk: string; text?: string; url?: string } & OnPage)
  /** `ai`: an action of the assistant's menu, such as "tone:Formal". */
  | ({ command: 'ai'; ai: string; text: string } & OnPage)
  | ({ command: 'ask-assist'; text: string } & OnPage)

export const webMenu = {
  setSurface: call<(guest: number, surface: WebSurface | null) => { ok: boolean }>(null),
  onCommand: event<[WebMenuCommand]>('webMenu:command'),
}

declare module '../api.ts' {
  interface Api {
    readonly webMenu: Page<typeof webMenu>
  }
}
