// What a mind map keeps: a tree of ideas, which of them is selected, and the branch that is shown.
import { newId } from '../newId.ts'
import { isObject, parseJson } from '../records/common.ts'

export const IDEA_KINDS = ['idea', 'task', 'question', 'tool', 'agent'] as const
export type IdeaKind = (typeof IDEA_KINDS)[number]

export interface MindMapNode {
  id: string
  label: string
  kind: IdeaKind
  /** Why the model proposed it. */
  rationale?: string
  /** The desk that was opened for it. */
  taskId?: string
  children: readonly MindMapNode[]
  attachedWidgetIds: readonly string[]
  assignedAgentSlugs: readonly string[]
  /** Proposed, and neither accepted nor rejected. */
  pendingChildren: readonly MindMapNode[]
}
type Kept = Readonly<Record<string, unknown>>
export interface MindMapContent {
  root: MindMapNode
  selectedId: string | null
  /** The idea that is shown as the top. */
  viewRootId: string
  /** What agents have said about an idea, kept as it came. */
  agentSuggestions: Kept
  agentConversations: Kept
  agentStats: Kept
}

const ROOT = 'Central idea'
const IDEA = 'New idea'
/** It still has the words it was made with, which stand in the way of its own. */
export const isUnnamed = ({ label }: Pick<MindMapNode, 'label'>) => label === ROOT || label === IDEA
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [])
const kept = (value: unknown): Kept => (isObject(value) ? value : {})

export const newIdea = (label = IDEA, more: Partial<MindMapNode> = {}): MindMapNode => ({
  id: newId(),
  label,
  kind: 'idea',
  children: [],
  attachedWidgetIds: [],
  assignedAgentSlugs: [],
  pendingChildren: [],
  ...more,
})

/** `used`: ids that are taken. One that is missing or there already is made new, or an edit would reach another idea. */
export function normalizeMindMapNode(value: unknown, used: Set<string> = new Set()): MindMapNode {
  const stored = isObject(value) ? value : {}
  const given = typeof stored.id === 'string' ? stored.id : ''
  const id = !used.size ? given || 'root' : given && !used.has(given) ? given : newId()
  used.add(id)
  const children = (list: unknown) => (Array.isArray(list) ? list.map((child) => normalizeMindMapNode(child, used)) : [])
  return {
    id,
    label: typeof stored.label === 'string' ? stored.label : 'Untitled',
    kind: IDEA_KINDS.find((kind) => kind === stored.kind) ?? 'idea',
    ...(typeof stored.rationale === 'string' && { rationale: stored.rationale }),
    ...(typeof stored.taskId === 'string' && stored.taskId && { taskId: stored.taskId }),
    children: children(stored.children),
    attachedWidgetIds: texts(stored.attachedWidgetIds),
    assignedAgentSlugs: texts(stored.assignedAgentSlugs),
    pendingChildren: children(stored.pendingChildren),
  }
}

/** An older form kept one answer for each idea and agent. */
function conversationsOf({ agentConversations, agentInvocations }: Record<string, unknown>): Kept {
  if (isObject(agentConversations) || !isObject(agentInvocations)) return kept(agentConversations)
  const at = Date.now()
  return Object.fromEntries(
    Object.entries(agentInvocations).flatMap(([key, said]) => {
      if (!isObject(said)) return []
      const proposals = Array.isArray(said.proposals) ? said.proposals : []
      const turn = {
        rawReply: said.reply,
        reply: said.reply,
        proposalStates: proposals.map((proposal: unknown) => ({ proposal, state: 'pending' })),
        invocationId: 'legacy',
        conversationTurn: 1,
        at,
      }
      const agentSlug = key.slice(key.indexOf(':') + 1)
      return [[key, { agentName: said.agentName, agentSlug, turns: [turn], userReplies: [], capped: false }]]
    }),
  )
}

export function readMindMapContent(content: string): MindMapContent {
  const stored = parseJson(content)
  if (!isObject(stored) || !isObject(stored.root)) {
    const root = newIdea(ROOT, { id: 'root' })
    return { root, selectedId: root.id, viewRootId: root.id, agentSuggestions: {}, agentConversations: {}, agentStats: {} }
  }
  const ids = new Set<string>()
  const root = normalizeMindMapNode(stored.root, ids)
  const { selectedId, viewRootId } = stored
  return {
    root,
    selectedId: selectedId === null || typeof selectedId === 'string' ? selectedId : root.id,
    viewRootId: typeof viewRootId === 'string' && findIdea(root, viewRootId) ? viewRootId : root.id,
    agentSuggestions: kept(stored.agentSuggestions),
    agentConversations: conversationsOf(stored),
    agentStats: kept(stored.agentStats),
  }
}

// ── the tree. Ideas that did not change stay the same objects. ───────────────

/** From the top to the idea, both included; empty when it is not there. */
export function pathToIdea(root: MindMapNode, id: string | null): readonly MindMapNode[] {
  if (root.id === id) return [root]
  for (const child of root.children) {
    const path = pathToIdea(child, id)
    if (path.length) return [root, ...path]
  }
  return []
}
export const findIdea = (root: MindMapNode, id: string | null): MindMapNode | undefined => pathToIdea(root, id).at(-1)
export const parentOfIdea = (root: MindMapNode, id: string): MindMapNode | undefined => pathToIdea(root, id).at(-2)

export function replaceIdea(root: MindMapNode, id: string, change: (idea: MindMapNode) => MindMapNode): MindMapNode {
  const replace = ([idea, ...below]: readonly MindMapNode[]): MindMapNode => {
    if (!idea) return root
    const next = below[0]
    if (!next) return change(idea)
    const changed = replace(below)
    return { ...idea, children: idea.children.map((child) => (child.id === next.id ? changed : child)) }
  }
  return replace(pathToIdea(root, id))
}

/** With everything below it. The top stays. */
export function removeIdea(root: MindMapNode, id: string): MindMapNode {
  const parent = parentOfIdea(root, id)
  if (!parent) return root
  return replaceIdea(root, parent.id, (idea) => ({ ...idea, children: idea.children.filter((child) => child.id !== id) }))
}
