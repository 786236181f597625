// Questions to the whole workspace.
import type { ResearchOptions, WebResearchSource } from '../../shared/ai/research.ts'
import type { ChatGrounding, ChatProposal } from '../../shared/assistant/types.ts'
import { any, call, nullable, object, optional, type Page, string } from '../family.ts'
import { askStream } from '../streams.ts'

export interface AskedBefore {
  question: string
  answer: string
}
/** What was found for a question. */
export interface WorkspaceSource {
  docId: string
  title: string
  docType: string
  snippet: string
  cited: boolean
}
/** A question about one open document, whose text goes along. */
export interface OpenDocument {
  title?: string
  text: string
}
export type WorkspaceAnswer =
  /** The answer says [1] for the first of the cited ids. */
  | {
      ok: true
      answer: string
      citedDocIds: string[]
      sources: WorkspaceSource[]
      /** What could be made of it. */
      proposals?: ChatProposal[]
      grounding?: ChatGrounding
      /** The web pages it could draw on; the answer names them [W1]. */
      researched?: WebResearchSource[]
      cached?: true
    }
  | { ok: false; error: string; needsApiKey?: true; sources: [] }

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
