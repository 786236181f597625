// Which records a prompt would draw on; nothing is sent.
import { call, object, type Page } from '../family.ts'

/** Something of the workspace that may belong to a request. */
export interface ContextSuggestion {
  /** `widget:` or `file:` and its id. */
  id: string
  kind: 'widget' | 'file'
  label: string
  detail: string
  why: string
  preview: string
  /** Of the text that would be sent. */
  chars: number
}

export const aiContext = {
  propose: call<(input: { prompt: string; taskId: string | null; perItem?: number; limit?: number }) => ContextSuggestion[]>([object], {
    channel: 'ai:proposeContext',
  }),
}

declare module '../api.ts' {
  interface Api {
    readonly aiContext: Page<typeof aiContext>
  }
}
