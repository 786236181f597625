// Works with agents from files on the selected idea: finds them, runs them, and applies what they propose.
import { useRef, useState } from 'react'
import type { AgentStats } from '../../../../bridge/families/agents.ts'
import type { AgentListing } from '../../../../bridge/families/mindmap.ts'
import {
  type AgentConversation,
  type AgentSuggestion,
  type AgentTurn,
  conversationKey,
  conversationOf,
  type ProposalState,
  suggestionsFor,
} from '../../../../shared/mindmap/agents.ts'
import { findIdea, type MindMapContent, pathToIdea } from '../../../../shared/mindmap/content.ts'
import { applyProposal, resolveProposalTarget } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { quitKeys } from '../../lib/computerWords.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'

export type Busy = 'expand' | 'agents' | 'invoke' | null
interface Given {
  map: MindMapContent
  change: (next: (map: MindMapContent) => MindMapContent) => void
  busy: Busy
  setBusy: (busy: Busy) => void
  setError: (error: string | null) => void
}

const messageOf = (error: unknown) => (error instanceof Error && error.message) || String(error)
const REOPEN = `Quit OmbrixDesk${quitKeys} and reopen`

function nobodyFound({ source, agentsDir }: AgentListing): string {
  if (source !== 'userData-new' && source !== 'none') {
    return `No agents found at ${agentsDir}. Click "+ New" to author one, or drop your existing agent .md files into that directory and re-run Find agents.`
  }
  return `No agents found. Looked in:\n  ${agentsDir ?? '(no writable directory)'}\n\nClick "+ New" to author one, or put your agent .md files in that folder and run Find agents again.`
}

/** One proposal in one turn. */
export interface ProposalPlace {
  key: string
  turn: number
  proposalId: string
}

export function useIdeaAgents({ map, change, busy, setBusy, setError }: Given) {
  const [folder, setFolder] = useState<string | null>(null)
  /** What the proposals of a turn have made: later ones refer to it. */
  const made = useRef(new Map<string, Map<string, string>>())

  async function work<T>(kind: Exclude<Busy, null>, failure: (message: string) => string, task: () => Promise<T>) {
    if (busy) return
    setBusy(kind)
    setError(null)
    try {
      return await task()
    } catch (fault) {
      setError(failure(messageOf(fault)))
    } finally {
      setBusy(null)
    }
  }
  const contextOf = (ideaId: string) => {
    const path = pathToIdea(map.root, ideaId)
    const idea = path.at(-1) ?? map.root
    return { rootPath: path.slice(0, -1).map(({ label }) => label), nodeLabel: idea.label, nodeKind: idea.kind }
  }
  const putSuggestions = (ideaId: string, next: (before: AgentSuggestion[]) => AgentSuggestion[]) =>
    change((now) => ({ ...now, agentSuggestions: { ...now.agentSuggestions, [ideaId]: next(suggestionsFor(now, ideaId)) } }))
  const putConversation = (key: string, next: (before: AgentConversation | null) => AgentConversation | null) =>
    change((now) => {
      const conversation = next(conversationOf(now, key))
      // The idea, or the conversation, may be gone meanwhile.
      if (!conversation || !findIdea(now.root, key.slice(0, key.lastIndexOf(':')))) return now
      return { ...now, agentConversations: { ...now.agentConversations, [key]: conversation } }
    })
  const putState = ({ key, turn, proposalId }: ProposalPlace, patch: Partial<ProposalState>) =>
    putConversation(key, (before) => {
      const states = (one: AgentTurn) =>
        one.proposalStates.map((state) => (state.proposal.id === proposalId ? { ...state, ...patch } : state))
      return before && { ...before, turns: before.turns.map((one, at) => (at === turn ? { ...one, proposalStates: states(one) } : one)) }
    })
  async function refreshStats(slug: string) {
    try {
      const stats = await api.agents.statsForSlug(slug)
      change((now) => ({ ...now, agentStats: { ...now.agentStats, [slug]: stats } }))
    } catch (error) {
      console.error('[MindMapWidget] statsForSlug failed:', error)
    }
  }

  const find = (ideaId: string) =>
    work(
      'agents',
      (message) => `Agent suggestion unavailable: ${message}. ${REOPEN} if you just shipped new code.`,
      async () => {
        const listing = await api.mindmap.listAgents()
        setFolder(listing.agentsDir)
        if (!listing.agents.length) return setError(nobodyFound(listing))
        const answer = await api.mindmap.suggestAgents({ ...contextOf(ideaId), candidates: listing.agents })
        if (!answer.ok) return setError(answer.reason === 'no_agents' ? 'No agents available to suggest.' : answer.error)
        const pathOf = (slug: string) => listing.agents.find((agent) => agent.slug === slug)?.path
        putSuggestions(ideaId, () => answer.suggestions.map((one) => ({ ...one, path: pathOf(one.slug) })))
        if (!answer.suggestions.length) setError('None of your agents fits this idea well. Click "+ New" to author one.')
      },
    )

  /** True when the agent has answered. */
  async function turn(ideaId: string, { slug, path }: AgentSuggestion, said: string, before: AgentConversation | null) {
    const key = conversationKey(ideaId, slug)
    const history = (before?.turns ?? []).flatMap(({ rawReply }, at) => {
      const reply = before?.userReplies[at]
      return [{ role: 'agent' as const, content: rawReply }, ...(reply ? [{ role: 'user' as const, content: reply.content }] : [])]
    })
    const answer = await api.agents.invoke({
      ...contextOf(ideaId),
      agentPath: path ?? '',
      userMessage: said,
      conversationKey: key,
      nodeId: ideaId,
      ...(history.length && { conversationHistory: history }),
    })
    if (!answer.ok) {
      setError(answer.error)
      return false
    }
    const { agentName, reply, proposals, invocationId, conversationTurn, conversationCapped: capped } = answer
    const at = Date.now()
    const proposalStates = proposals.map((proposal): ProposalState => ({ proposal, state: 'pending' }))
    const next: AgentTurn = { rawReply: reply, reply, proposalStates, invocationId, conversationTurn, at }
    putConversation(key, (now) =>
      before
        ? now && { ...now, turns: [...now.turns, next], userReplies: [...now.userReplies, { content: said, at }], capped }
        : { agentName, agentSlug: slug, turns: [next], userReplies: [], capped },
    )
    await refreshStats(slug)
    return true
  }
  const run = (ideaId: string, agent: AgentSuggestion) => {
    if (!agent.path) return setError(`Agent ${agent.slug} has no resolved path. Re-run "Find agents" to refresh.`)
    return work(
      'invoke',
      (message) => `Run unavailable: ${message}. ${REOPEN}.`,
      () => turn(ideaId, agent, '', null),
    )
  }
  const reply = (ideaId: string, agent: AgentSuggestion, text: string) => {
    const said = text.trim()
    if (busy || !said) return
    const conversation = conversationOf(map, conversationKey(ideaId, agent.slug))
    if (!agent.path) return setError(`Agent ${agent.slug} has no resolved path.`)
    if (!conversation) return setError('Conversation lost — run the agent fresh.')
    if (conversation.capped) return setError('Conversation is at the 5-turn cap. Start a new run for further work.')
    return work(
      'invoke',
      (message) => `Reply unavailable: ${message}.`,
      () => turn(ideaId, agent, said, conversation),
    )
  }

  async function apply(place: ProposalPlace, { proposal }: ProposalState, { invocationId }: AgentTurn, slug: string) {
    const { activeTaskId } = useNodeStore.getState()
    setError(null)
    if (!activeTaskId) return setError('Open a desk first.')
    const group = `${place.key} ${place.turn}`
    const resolvedIds = made.current.get(group) ?? new Map<string, string>()
    made.current.set(group, resolvedIds)
    const result = await applyProposal(proposal, { activeTaskId, resolvedIds }).catch((fault: unknown) => ({
      ok: false,
      message: messageOf(fault),
    }))
    if (!result.ok) return setError(`Apply failed: ${result.message}`)
    const target = resolveProposalTarget(proposal, resolvedIds)
    const createdEntityRef = target ? `${target.kind}:${target.id}` : undefined
    const { id: proposalId, kind: proposalKind } = proposal
    await api.agents
      .recordOutcome({ invocationId, agentSlug: slug, proposalId, proposalKind, action: 'applied', createdEntityRef })
      .catch((error: unknown) => console.error('[MindMapWidget] recordOutcome(applied) failed:', error))
    putState(place, { state: 'applied', createdEntityRef })
    await refreshStats(slug)
  }
  async function dismiss(place: ProposalPlace, { proposal }: ProposalState, { invocationId }: AgentTurn, slug: string) {
    const outcome = { invocationId, agentSlug: slug, proposalId: proposal.id, proposalKind: proposal.kind, action: 'dismissed' as const }
    await api.agents.recordOutcome(outcome).catch(() => {})
    putState(place, { state: 'dismissed' })
    await refreshStats(slug)
  }
  /** Without a proposal, the newest that was applied anywhere. */
  async function undo(proposalId?: string, slug?: string) {
    setError(null)
    try {
      const answer = await api.agents.undoLast(proposalId)
      if (!answer.ok) return setError(answer.message)
      const { deskId, loadForTask } = useWidgetStore.getState()
      await Promise.all([deskId && loadForTask(deskId, { refresh: true }), useNodeStore.getState().refresh()])
      change((now) => {
        const undone = (state: ProposalState): ProposalState =>
          state.state === 'applied' && state.createdEntityRef === answer.entityRef ? { ...state, state: 'undone' } : state
        const conversations = Object.keys(now.agentConversations).flatMap((key) => {
          const conversation = conversationOf(now, key)
          const turns = conversation?.turns.map((one) => ({ ...one, proposalStates: one.proposalStates.map(undone) }))
          return conversation ? [[key, { ...conversation, turns }]] : []
        })
        return { ...now, agentConversations: Object.fromEntries(conversations) }
      })
      if (slug) await refreshStats(slug)
    } catch (fault) {
      setError(`Undo failed: ${messageOf(fault)}`)
    }
  }
  async function reveal() {
    const answer = folder
      ? await api.agents.revealInFinder(folder).catch((fault: unknown) => ({ ok: false as const, error: messageOf(fault) }))
      : null
    if (answer && !answer.ok) setError(`Could not open in Finder: ${answer.error}`)
  }
  const addMade = (ideaId: string, slug: string) =>
    putSuggestions(ideaId, (before) => [{ slug, name: slug, rationale: 'Just created for this node.' }, ...before])

  return {
    folder,
    find,
    run,
    reply,
    apply,
    dismiss,
    undo,
    reveal,
    addMade,
    suggestions: (ideaId: string) => suggestionsFor(map, ideaId),
    conversation: (ideaId: string, slug: string) => conversationOf(map, conversationKey(ideaId, slug)),
    statsOf: (slug: string) => map.agentStats[slug] as AgentStats | undefined,
  }
}
export type IdeaAgents = ReturnType<typeof useIdeaAgents>
