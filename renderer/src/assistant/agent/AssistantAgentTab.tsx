// The assistant's agents: one that pursues a goal now, and those that live on desks.
import { useState } from 'react'
import { actionKindEntry } from '../../../../shared/assistant/kinds.ts'
import { shortcutLabel } from '../../../../shared/commands.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { AUTONOMY_CHOICES, isAbove, useAutonomyLevel, useAutonomyStore } from '../cards/autonomy.ts'
import { ProposalCardList } from '../cards/ProposalCardList.tsx'
import styles from './agent.module.css'
import { type AgentStepRecord, useWorkspaceAgentStore } from './agentStore.ts'
import { DeskAgentsList } from './DeskAgentsList.tsx'
import { runWorkspaceAgent } from './run.ts'

const STATUS = {
  working: ['Working', 'hourglass_top'],
  done: ['Done', 'check_circle'],
  blocked: ['Stopped', 'block'],
  need_input: ['Needs your answer', 'help'],
} as const

const titleOf = (kind: string) => actionKindEntry(kind)?.title ?? kind

function Step({ step }: { step: AgentStepRecord }) {
  return (
    <li className={styles.step}>
      <b>#{step.round + 1}</b>
      <div>
        {step.narration && <p>{step.narration}</p>}
        {step.outcomes.map(({ kind, ok, message }, index) => {
          const key = index
          return (
            <small key={key} data-ok={ok}>
              {ok ? '✓' : '✗'} {message || titleOf(kind)}
            </small>
          )
        })}
        {step.deferred.length > 0 && <small>Deferred for your approval: {step.deferred.map(titleOf).join(', ')}</small>}
      </div>
    </li>
  )
}

function AutonomousAgent() {
  const run = useWorkspaceAgentStore()
  const desk = useNodeStore((state) => state.activeTaskId)
  const [begun, setBegun, , spendGoal] = useKeptWords('goal of the agent', '')
  const [goal, setGoal] = useState(begun || run.goal)
  const [handled, setHandled] = useState<ReadonlySet<string>>(new Set())
  const { running, stopping, steps, finalStatus, finalBlocker } = run
  const waiting = run.pendingApprovals.filter(({ id }) => !handled.has(id))
  const handle = (id: string) => setHandled((before) => new Set(before).add(id))
  const start = () => {
    const wanted = goal.trim()
    if (!wanted || running) return
    setHandled(new Set())
    spendGoal()
    void runWorkspaceAgent(wanted)
  }
  return (
    <>
      <h2>Autonomous agent</h2>
      <p className={styles.about}>
        Give it a goal. It works in steps, applies safe changes itself, and asks your approval for anything consequential (sending,
        deleting, scheduling).
      </p>
      <textarea
        className="zv-field"
        rows={2}
        value={goal}
        disabled={running}
        aria-label="Goal"
        placeholder="e.g. Set up a lead tracker with columns and a research agent wired to it"
        onChange={(event) => {
          setGoal(event.target.value)
          setBegun(event.target.value)
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
          event.preventDefault()
          start()
        }}
      />
      <div className={styles.row}>
        <small>{shortcutLabel(['mod', 'enter'], api.platform)} to run</small>
        {!running && (steps.length > 0 || finalStatus) && (
          <Button
            small
            tone="plain"
            onClick={() => {
              run.reset()
              setGoal('')
              setHandled(new Set())
            }}
          >
            New goal
          </Button>
        )}
        {running ? (
          <Button small icon="stop" disabled={stopping} data-tip="What it has done stays" onClick={run.stop}>
            {stopping ? 'Stopping…' : 'Stop'}
          </Button>
        ) : (
          <Button small tone="soft" icon="play_arrow" disabled={!goal.trim()} onClick={start}>
            Run
          </Button>
        )}
      </div>
      {run.goal && steps.length > 0 && (
        <p className={styles.goal}>
          <b>Goal.</b> {run.goal}
        </p>
      )}
      <ol className={styles.steps} aria-live="polite">
        {steps.map((step, index) => {
          const key = index
          return <Step key={key} step={step} />
        })}
      </ol>
      {finalStatus && (
        <p className={styles.final} data-status={finalStatus}>
          <SymbolIcon name={STATUS[finalStatus][1]} size={16} />
          <span>
            {STATUS[finalStatus][0]}
            {finalBlocker && ` — ${finalBlocker}`}
          </span>
        </p>
      )}
      {waiting.length > 0 && (
        <>
          <h3>Waiting for your approval</h3>
          <ProposalCardList proposals={waiting} activeTaskId={desk} onConsume={handle} onApplied={handle} />
        </>
      )}
    </>
  )
}

function Freedom() {
  const level = useAutonomyLevel()
  const ceiling = useAutonomyStore(({ orgCeiling }) => orgCeiling)
  const isCeiling = level === ceiling && level !== 'auto'
  // A choice above it would change nothing here, and hold unseen wherever there is none.
  const options = AUTONOMY_CHOICES.map(({ value, label }) => ({ value, label, disabled: isAbove(value, ceiling) }))
  return (
    <section className={styles.freedom}>
      <h3>How freely Ombrix acts</h3>
      <Segmented label="How freely Ombrix acts" value={level} options={options} onChange={useAutonomyStore.getState().choose} />
      <small>
        {AUTONOMY_CHOICES.find(({ value }) => value === level)?.text}
        {isCeiling && ' Your organisation allows no more.'}
      </small>
    </section>
  )
}

type Part = 'goal' | 'desks'
const PARTS: readonly { value: Part; label: string }[] = [
  { value: 'goal', label: 'Autonomous agent' },
  { value: 'desks', label: 'Desk agents' },
]

export function AssistantAgentTab() {
  const [part, setPart] = useState<Part>('goal')
  return (
    <div className={styles.tab}>
      <Segmented label="Agents" value={part} options={PARTS} onChange={setPart} />
      {part === 'goal' ? <AutonomousAgent /> : <DeskAgentsList />}
      <Freedom />
    </div>
  )
}
