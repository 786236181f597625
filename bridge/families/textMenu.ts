// The context menu of text in the application's own window.
import { event, type Page } from '../family.ts'

export interface TextMenuAction {
  action: 'askAssist' | 'saveSnippet'
  selectionText: string
  isEditable: boolean
  /** Set when the click was inside a frame. */
  frameId?: string
}

export const textMenu = {
  onAction: event<[TextMenuAction]>('textMenu:action'),
}

declare module '../api.ts' {
  interface Api {
    readonly textMenu: Page<typeof textMenu>
  }
}
