// Branches and agents for mind maps.
import type { IdeaKind } from '../../shared/mindmap/content.ts'
import { call, object, type Page } from '../family.ts'

export interface IdeaExpansion {
  /** The labels above the idea, the topmost first. */
  rootPath: readonly string[]
  nodeLabel: string
  nodeKind?: IdeaKind
  guidance?: string
}
export interface ProposedIdea {
  id: string
  label: string
  kind: IdeaKind
  rationale?: string
}
export type IdeaExpansionAnswer = { ok: true; children: ProposedIdea[] } | { ok: false; error: string; reason: 'no_key' | 'api' | 'parse' }

export interface ListedAgent {
  slug: string
  path: string
  name: string
  description: string
}
export interface AgentListing {
  source: 'override' | 'userData-existing' | 'workspace' | 'userData-new' | 'none'
  agentsDir: string | null
  workspaceRoot: string | null
  agents: ListedAgent[]
}
export interface AgentSuggestionRequest extends Omit<IdeaExpansion, 'guidance'> {
  candidates: readonly ListedAgent[]
}
export type AgentSuggestionAnswer =
  | { ok: true; suggestions: { slug: string; name: string; rationale: string }[] }
  | { ok: false; error: string; reason: 'no_agents' | 'no_key' | 'api' | 'parse' }

export const mindmap = {
  expand: call<(request: IdeaExpansion) => IdeaExpansionAnswer>([object]),
  listAgents: call<() => AgentListing>([]),
  suggestAgents: call<(request: AgentSuggestionRequest) => AgentSuggestionAnswer>([object]),
}

declare module '../api.ts' {
  interface Api {
    readonly mindmap: Page<typeof mindmap>
  }
}
