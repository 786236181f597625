// The agents that fit an idea, and what each has said about it.
import {
  type AgentConversation,
  type AgentSuggestion,
  conversationKey,
  type ProposalState,
  proposalLabel,
} from '../../../../shared/mindmap/agents.ts'
import { jumpToProposalTarget } from '../../assistant/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import { useComposerPaste } from '../../lib/services/composerPaste.ts'
import styles from './mindmap.module.css'
import type { Busy, IdeaAgents } from './useIdeaAgents.ts'

interface Props {
  ideaId: string
  agents: IdeaAgents
  busy: Busy
  onNew: () => void
}

export function AgentList({ ideaId, agents, busy, onNew }: Props) {
  const found = agents.suggestions(ideaId)
  const hasApplied = found.some(({ slug }) =>
    agents.conversation(ideaId, slug)?.turns.some(({ proposalStates }) => proposalStates.some(({ state }) => state === 'applied')),
  )
  return (
    <section className={styles.agents} aria-label="Agents">
      <div className={styles.line}>
        <Button small icon="smart_toy" disabled={busy !== null} onClick={() => void agents.find(ideaId)}>
          {busy === 'agents' ? 'Looking…' : 'Find agents'}
        </Button>
        <Button small tone="plain" onClick={onNew}>
          + New
        </Button>
        {agents.folder && <IconButton small icon="folder_open" label="Show the agents folder" onClick={() => void agents.reveal()} />}
      </div>
      {found.map((agent) => (
        <Agent key={agent.slug} {...{ agent, ideaId, agents, busy }} />
      ))}
      {hasApplied && (
        <Button small tone="plain" icon="undo" onClick={() => void agents.undo()}>
          Undo last apply
        </Button>
      )}
    </section>
  )
}

type AgentProps = Omit<Props, 'onNew'> & { agent: AgentSuggestion }

function Agent({ agent, ideaId, agents, busy }: AgentProps) {
  const { slug, name, rationale, path } = agent
  const conversation = agents.conversation(ideaId, slug)
  const stats = agents.statsOf(slug)
  return (
    <article>
      <strong>{name}</strong>
      <p>{rationale}</p>
      {stats && stats.invocations > 0 && (
        <p>
          {stats.invocations} {stats.invocations === 1 ? 'run' : 'runs'} · {stats.applied} applied · {stats.dismissed} dismissed
          {stats.undone > 0 && ` · ${stats.undone} undone`}
        </p>
      )}
      {conversation ? (
        <Conversation {...{ agent, ideaId, agents, busy, conversation }} />
      ) : (
        <Button
          small
          tone="soft"
          disabled={busy === 'invoke' || !path}
          title={
            path
              ? 'Bounded invocation — agent proposes actions you review and apply'
              : "Re-run Find agents to resolve this agent's file path"
          }
          onClick={() => void agents.run(ideaId, agent)}
        >
          {busy === 'invoke' ? '…' : 'Run'}
        </Button>
      )}
    </article>
  )
}

function Conversation({ agent, ideaId, agents, busy, conversation }: AgentProps & { conversation: AgentConversation }) {
  const [text, setText] = useKeptWords(`reply ${conversationKey(ideaId, agent.slug)}`, '')
  const paste = useComposerPaste()
  const { slug } = agent
  const key = conversationKey(ideaId, slug)
  const send = async () => {
    if (busy || !text.trim()) return
    // What the agent did not get stays in the field.
    if (!(await agents.reply(ideaId, agent, paste.restore(text)))) return
    paste.reset()
    setText(spent(text, ''))
  }
  return (
    <>
      {conversation.turns.map((turn, at) => (
        <div key={turn.invocationId + turn.at} className={styles.turn}>
          {at > 0 && <p>You: {conversation.userReplies[at - 1]?.content}</p>}
          <p className={styles.reply}>{turn.reply}</p>
          {turn.proposalStates.map((state) => {
            const place = { key, turn: at, proposalId: state.proposal.id }
            return (
              <Proposal
                key={state.proposal.id}
                state={state}
                onApply={() => void agents.apply(place, state, turn, slug)}
                onDismiss={() => void agents.dismiss(place, state, turn, slug)}
                onUndo={() => void agents.undo(state.proposal.id, slug)}
              />
            )
          })}
        </div>
      ))}
      {conversation.capped ? (
        <>
          <p>Conversation full (5 turns). Start a fresh Run for further work.</p>
          <Button small tone="soft" disabled={busy !== null || !agent.path} onClick={() => void agents.run(ideaId, agent)}>
            Run
          </Button>
        </>
      ) : (
        <div className={styles.line}>
          <textarea
            className="zv-field"
            rows={1}
            aria-label={`Reply to ${agent.name}`}
            placeholder="Reply to the agent…"
            disabled={busy === 'invoke'}
            value={text}
            onPaste={paste.onPaste}
            onChange={(event) => setText(event.target.value)}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
              event.preventDefault()
              void send()
            }}
          />
          <Button small disabled={busy === 'invoke' || !text.trim()} onClick={() => void send()}>
            Send
          </Button>
        </div>
      )}
    </>
  )
}

interface ProposalProps {
  state: ProposalState
  onApply: () => void
  onDismiss: () => void
  onUndo: () => void
}

function Proposal({ state: { proposal, state, createdEntityRef }, onApply, onDismiss, onUndo }: ProposalProps) {
  const label = proposalLabel(proposal)
  const [, kind, id] = /^(task|widget|document):(.+)$/.exec(createdEntityRef ?? '') ?? []
  return (
    <div className={styles.proposal} data-state={state} data-testid="agent-proposal">
      <span title={proposal.reason}>{label}</span>
      {state === 'pending' && (
        <>
          <Button small tone="soft" onClick={onApply}>
            Apply
          </Button>
          <Button small tone="plain" aria-label="Dismiss" onClick={onDismiss}>
            ⊘
          </Button>
        </>
      )}
      {state === 'applied' && (
        <>
          <small>✓ applied</small>
          {kind && id && (
            <Button small tone="plain" onClick={() => void jumpToProposalTarget({ kind: kind as 'task', id, label })}>
              Go to
            </Button>
          )}
          {createdEntityRef && (
            <Button small tone="plain" onClick={onUndo}>
              Undo
            </Button>
          )}
        </>
      )}
      {state === 'undone' && <small>↶ undone</small>}
      {state === 'dismissed' && <small>⊘ dismissed</small>}
    </div>
  )
}
