// The context menu of text fields.
import { event, type Page } from '../family.ts'

export const textMenu = {
  onAction: event('textMenu:action'),
}

declare module '../api.ts' {
  interface Api {
    readonly textMenu: Page<typeof textMenu>
  }
}
