// The content of a new mind-map widget, made from an outline.
import { newId } from '../newId.ts'

export interface Outline {
  label: string
  children?: readonly Outline[]
}

interface IdeaNode {
  id: string
  label: string
  kind: 'idea'
  children: IdeaNode[]
  attachedWidgetIds: string[]
  assignedAgentSlugs: string[]
  pendingChildren: IdeaNode[]
}

const ideaNode = (outline: Outline): IdeaNode => ({
  id: newId(),
  label: outline.label,
  kind: 'idea',
  children: (outline.children ?? []).map(ideaNode),
  attachedWidgetIds: [],
  assignedAgentSlugs: [],
  pendingChildren: [],
})

export function newMindmapContent(rootLabel: string, children: readonly Outline[] = []): string {
  const root = ideaNode({ label: rootLabel, children })
  return JSON.stringify({
    root,
    selectedId: null,
    viewRootId: root.id,
    agentSuggestions: {},
    agentConversations: {},
    agentStats: {},
  })
}
