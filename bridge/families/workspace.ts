// Questions to the whole workspace.
import type { ResearchOptions } from '../../shared/ai/research.ts'
import type { WorkspaceAnswer, WorkspaceSource } from '../../shared/assistant/workspaceAnswer.ts'
import { any, call, nullable, object, optional, type Page, string } from '../family.ts'
import { askStream } from '../streams.ts'

export interface AskedBefore {
  question: string
  answer: string
}
/** A question about one open document, whose text goes along. */
export interface OpenDocument {
  title?: string
  text: string
}
export const workspace = {
  ask: call<(question: string, history?: AskedBefore[]) => WorkspaceAnswer>([string, optional(any)]),
  askStream: {
    ...call<
      (
        question: string,
        history: AskedBefore[] | null,
        requestId: string,
        document?: OpenDocument,
        sources?: ResearchOptions,
      ) => WorkspaceAnswer
    >([string, nullable(any), string, optional(object), optional(object)]),
    page: askStream,
  },
  /** The documents that share their telling words with this one. */
  related: call<(docId: string) => Omit<WorkspaceSource, 'cited'>[]>([string]),
}

declare module '../api.ts' {
  interface Api {
    readonly workspace: Page<typeof workspace>
  }
}
