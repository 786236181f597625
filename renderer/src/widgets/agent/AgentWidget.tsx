// A helper that lives on the desk: it has a standing instruction, reads what is wired into it, and shows what it made of that.
import { useRef, useState } from 'react'
import type { ChatProposal } from '../../../../shared/assistant/types.ts'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { ProposalCardList, renderLightMarkdown } from '../../assistant/index.ts'
import { type AgentRunEntry, parseWireConfig, serializeAgentContent } from '../../lib/agentContent.ts'
import { type AgentProfile, resolveAgentProfile, useAgentProfileStore } from '../../lib/agentProfiles.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { isOwnWriting, runAgentWidget, stopAgentWidget, useAgentRunStore } from '../../wires/index.ts'
import { GrowingText } from '../kit/GrowingText.tsx'
import { mergeFields } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { AgentProfileDialog } from './AgentProfileDialog.tsx'
import { AgentSettings } from './AgentSettings.tsx'
import styles from './agent.module.css'
import { copyAgentWithProfile } from './copyAgent.ts'
import { ProfileChooser, tellCopyFailed } from './ProfileChooser.tsx'

const FORM = { read: parseWireConfig, write: serializeAgentContent, merge: mergeFields, hasSteps: true }
const SHOWN = 2

/** "Costs, Opening and 1 more", as one text, so that other changes on the desk draw nothing here. */
function useNames(ids: readonly (string | null)[]): string {
  return useWidgetStore(() => {
    const names = [...new Set(ids)].flatMap((id) => {
      const widget = id ? widgetById(id) : undefined
      return widget && !widget.archived ? [widgetDisplayTitle(widget)] : []
    })
    const more = names.length - SHOWN
    return more > 0 ? `${names.slice(0, SHOWN).join(', ')} and ${more} more` : names.join(' and ')
  })
}

function Flow({ id, destination }: { id: string; destination: string | null }) {
  const links = useWidgetLinkStore((state) => state.links)
  const reads = useNames(links.flatMap((link) => (link.targetWidgetId === id && link.enabled ? [link.sourceWidgetId] : [])))
  const writes = useNames([
    destination,
    ...links.flatMap((link) => (link.sourceWidgetId === id && link.enabled ? [link.targetWidgetId] : [])),
  ])
  // Its wire may be out of sight.
  const failed = links.find((link) => link.sourceWidgetId === id && link.enabled && link.lastError)?.lastError
  return (
    <p className={styles.flow} data-testid="agent-flow">
      {reads ? `Reads ${reads}` : 'Wire work widgets into this agent to give it something to read'}
      {writes && <span>Writes into {writes}</span>}
      {failed && <span className={styles.wrong}>{failed}</span>}
    </p>
  )
}

function Earlier({ runs }: { runs: readonly AgentRunEntry[] }) {
  return (
    <details className={styles.earlier}>
      <summary>Earlier runs</summary>
      <ol>
        {runs.map(({ at, output, error }) => (
          <li key={at}>
            <small>{formatTimeAgo(at)}</small>
            <p data-wrong={error ? true : undefined}>{error || output}</p>
          </li>
        ))}
      </ol>
    </details>
  )
}

function Waiting({ id, deskId, proposals }: { id: string; deskId: string; proposals: readonly ChatProposal[] }) {
  const consume = (done: string) => {
    const { proposals: all, setProposals, clearProposals } = useAgentRunStore.getState()
    const left = (all[id] ?? []).filter((proposal) => proposal.id !== done)
    if (left.length) setProposals(id, left)
    else clearProposals(id)
  }
  return <ProposalCardList proposals={proposals} activeTaskId={deskId} onConsume={consume} />
}

export default function AgentWidget({ widget, inline }: WidgetBodyProps) {
  const { id, taskId } = widget
  const { editable } = usePresentation()
  const [content, change, flush] = useDraft(widget, FORM)
  const running = useAgentRunStore((state) => id in state.running)
  const proposals = useAgentRunStore((state) => state.proposals[id])
  // What waits to be written is read on its card.
  const isOffered = editable && proposals?.some(isOwnWriting)
  const custom = useAgentProfileStore((state) => state.custom)
  const [open, setOpen] = useState<'profile' | 'settings' | 'new' | null>(null)
  const [drafted, setDrafted] = useState<AgentProfile | null>(null)
  const profileButton = useRef<HTMLButtonElement>(null)
  const settingsButton = useRef<HTMLSpanElement>(null)
  const { instruction, profileId, lastOutput, lastError, lastRunAt, history, destinationWidgetId } = content
  const profile = resolveAgentProfile(profileId, custom)
  const patch = (more: Partial<typeof content>) => change((before) => ({ ...before, ...more }))
  const choose = (next: AgentProfile) => {
    patch({ profileId: next.id })
    setOpen(null)
    setDrafted(null)
  }
  const keep = (next: AgentProfile) => {
    useAgentProfileStore.getState().upsert(next)
    choose(next)
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.agent} aria-busy={running}>
        <div className={styles.instruction}>
          <GrowingText
            value={instruction}
            readOnly={!editable}
            aria-label="Instruction"
            data-testid="agent-instruction"
            placeholder="What should this agent do? For example: sum up what is new, in three points."
            onChange={(text) => patch({ instruction: text })}
            onBlur={() => void flush()}
            onKeyDown={(event) => {
              if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
              event.preventDefault()
              void runAgentWidget(id)
            }}
          />
        </div>
        <Flow id={id} destination={destinationWidgetId} />
        {editable && (
          <div className={styles.line}>
            {running ? (
              <Button small icon="stop" data-testid="agent-stop" onClick={() => void stopAgentWidget(id)}>
                Stop
              </Button>
            ) : (
              <Button
                small
                tone="soft"
                icon="play_arrow"
                disabled={!instruction.trim()}
                data-testid="agent-run"
                onClick={() => void runAgentWidget(id)}
              >
                Run
              </Button>
            )}
            <Button
              ref={profileButton}
              small
              tone="plain"
              icon={profile.icon}
              data-tip={`Profile: ${profile.blurb}`}
              data-testid="agent-profile"
              aria-expanded={open === 'profile'}
              onClick={() => setOpen(open === 'profile' ? null : 'profile')}
            >
              {profile.name}
            </Button>
            <span ref={settingsButton} className={styles.end}>
              <IconButton
                small
                icon="tune"
                label="When it runs and where it writes"
                aria-expanded={open === 'settings'}
                onClick={() => setOpen(open ? null : 'settings')}
              />
            </span>
          </div>
        )}
        {drafted && (
          <section className={styles.drafted} data-testid="agent-drafted">
            <SymbolIcon name={drafted.icon} size={18} />
            <span className={styles.words}>
              <strong>{drafted.name}</strong>
              <small>{drafted.blurb}</small>
            </span>
            <Button small tone="soft" onClick={() => keep(drafted)}>
              Use it
            </Button>
            <IconButton
              small
              icon="content_copy"
              label={`Copy this agent as ${drafted.name}`}
              onClick={() => {
                setDrafted(null)
                copyAgentWithProfile(widget, drafted.id, drafted).catch(tellCopyFailed)
              }}
            />
            <IconButton small icon="close" label="Dismiss" onClick={() => setDrafted(null)} />
          </section>
        )}
        <p className={styles.state} role="status" data-testid="agent-state">
          {running ? 'Working…' : lastError ? null : lastRunAt ? `Ran ${formatTimeAgo(lastRunAt)}` : null}
        </p>
        {!running && lastError && (
          <p className={styles.wrong} role="alert">
            {lastError}
          </p>
        )}
        {editable && proposals && <Waiting id={id} deskId={taskId} proposals={proposals} />}
        {lastOutput && !isOffered && (
          <div className={styles.output} data-testid="agent-output">
            {renderLightMarkdown(lastOutput)}
          </div>
        )}
        {history.length > 1 && <Earlier runs={history.slice(1)} />}
      </div>
      {open === 'profile' && (
        <ProfileChooser
          anchor={profileButton}
          agent={widget}
          instruction={instruction}
          chosen={profile}
          onChoose={choose}
          onDrafted={(next) => {
            setOpen(null)
            setDrafted(next)
          }}
          onNew={() => setOpen('new')}
          onClose={() => setOpen(null)}
        />
      )}
      {open === 'settings' && <AgentSettings anchor={settingsButton} content={content} onChange={patch} onClose={() => setOpen(null)} />}
      {open === 'new' && <AgentProfileDialog onClose={() => setOpen(null)} onSave={keep} />}
    </WidgetBodyFrame>
  )
}
