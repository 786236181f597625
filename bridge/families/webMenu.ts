// The context menu of web pages.
import { call, event, type Page } from '../family.ts'

export const webMenu = {
  setSurface: call(null),
  onCommand: event('webMenu:command'),
}

declare module '../api.ts' {
  interface Api {
    readonly webMenu: Page<typeof webMenu>
  }
}
