// What areas of the window ask of each other without knowing who answers: every name stands here once, with what it carries.
import type { ConversationPlace } from '../../../../shared/workItems/conversationLink.ts'
import type { CaptureSource } from '../services/captureConsole.ts'

export interface WindowRequests {
  'zv:command-new-work-item': { captureText?: string; notes?: string; source?: CaptureSource } | undefined
  /** A meeting's record, with the place in it that is meant. */
  'zv:open-meeting': { id: string; [part: string]: string }
  'zv:open-conversation': ConversationPlace
  /** Words for the assistant's composer. */
  'zv:composer-stage': string
  /** The window's own help. */
  'zv:help': undefined
}

declare global {
  interface WindowEventMap {
    'zv:command-new-work-item': CustomEvent<WindowRequests['zv:command-new-work-item']>
    'zv:open-meeting': CustomEvent<WindowRequests['zv:open-meeting']>
    'zv:open-conversation': CustomEvent<WindowRequests['zv:open-conversation']>
    'zv:composer-stage': CustomEvent<WindowRequests['zv:composer-stage']>
    'zv:help': CustomEvent<undefined>
  }
}

export function askWindow<Name extends keyof WindowRequests>(name: Name, detail: WindowRequests[Name]): void {
  dispatchEvent(new CustomEvent(name, { detail }))
}
