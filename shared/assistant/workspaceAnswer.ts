// What comes back for a question to the whole workspace.
import type { WebResearchSource } from '../ai/research.ts'
import type { ChatGrounding, ChatProposal } from './types.ts'

/** What was found for a question. */
export interface WorkspaceSource {
  docId: string
  title: string
  docType: string
  snippet: string
  cited: boolean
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
