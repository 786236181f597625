// Below a page: what Ombrix shall do there, what it has done, and what it asks.
import { type FormEvent, useEffect, useState } from 'react'
import { BrandLogo } from '../../lib/brand/BrandLogo.tsx'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { sendLine, spent } from '../../lib/kit/sendLine.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { placeCardsAnew } from '../../lib/view/floatingCards.ts'
import { AgentRunStepList } from './AgentRunStepList.tsx'
import styles from './agent.module.css'
import { openDelivery } from './deliver.ts'
import { noteInSight } from './inSight.ts'
import { type BrowserRunRecord, lastRunOn, useBrowserAgentRuns } from './runs.ts'

interface Props {
  /** The page that it stands below. */
  wcId: number | null
  askOpen: boolean
  onCloseAsk(): void
}

export function AgentRunPanel({ wcId, askOpen, onCloseAsk }: Props) {
  const run = useBrowserAgentRuns((state) => lastRunOn(state.runs, wcId))
  /** A finished run that the user has put away. */
  const [past, setPast] = useState<string | null>(null)
  const runId = run?.runId
  useEffect(() => (runId ? noteInSight(runId) : undefined), [runId])
  // Nothing may lie on its way to stop.
  useEffect(placeCardsAnew)
  const isRunning = run?.outcome === 'running'
  const shown = run && (isRunning || run.runId !== past) ? run : null
  if (!shown && !askOpen) return null
  return (
    <section className={styles.agent} aria-label="Ombrix on this page" data-testid="agent-run-panel" data-card-floor>
      {shown ? (
        <>
          <header>
            <BrandLogo height={18} motion={isRunning && shown.pendingConsentHost === null ? 'loop' : 'off'} title={null} />
            <strong className={styles.task} title={shown.task}>
              {shown.task}
            </strong>
            {isRunning ? (
              <Button tone="plain" data-testid="agent-run-stop" onClick={() => void useBrowserAgentRuns.getState().stop(shown.runId)}>
                Stop
              </Button>
            ) : (
              <Button
                tone="plain"
                onClick={() => {
                  setPast(shown.runId)
                  onCloseAsk()
                }}
              >
                Close
              </Button>
            )}
          </header>
          <div className={styles.body}>
            <AgentRunStepList run={shown} />
            <div className={styles.side}>
              {shown.pendingConsentHost !== null ? (
                <ConsentQuestion run={shown} />
              ) : isRunning ? (
                <Steering key={shown.runId} run={shown} />
              ) : (
                <Summary run={shown} />
              )}
            </div>
          </div>
          {!isRunning && <TaskBox key={shown.runId} wcId={wcId} again />}
        </>
      ) : (
        <TaskBox wcId={wcId} onClose={onCloseAsk} />
      )}
    </section>
  )
}

function TaskBox({ wcId, onClose, again }: { wcId: number | null; onClose?: () => void; again?: boolean }) {
  const [task, setTask] = useKeptWords('task on a page', '')
  const [problem, setProblem] = useState('')
  const [isStarting, setStarting] = useState(false)
  async function begin(event: FormEvent) {
    event.preventDefault()
    const wanted = task.trim()
    if (!wanted || isStarting) return
    setStarting(true)
    setProblem('')
    try {
      if (await useBrowserAgentRuns.getState().start({ task: wanted, wcId })) setTask(spent(task, ''))
      else setProblem('Open a page first, so that Ombrix has something to work on.')
    } catch (fault) {
      setProblem((fault instanceof Error && fault.message) || 'Ombrix could not begin.')
    }
    setStarting(false)
  }
  return (
    <form className={styles.ask} onSubmit={(event) => void begin(event)}>
      {!again && <BrandLogo height={18} motion="off" title={null} />}
      <input
        className="zv-field"
        aria-label="What Ombrix should do on this page"
        placeholder={again ? 'Something else on this page?' : 'What should Ombrix do on this page?'}
        data-testid="agent-run-task"
        // biome-ignore lint/a11y/noAutofocus: it was opened to be written in
        autoFocus={!again}
        value={task}
        onChange={(event) => setTask(event.target.value)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || !onClose) return
          event.preventDefault()
          event.stopPropagation()
          onClose()
        }}
      />
      <Button type="submit" tone={again ? 'normal' : 'primary'} disabled={!task.trim() || isStarting} data-testid="agent-run-start">
        Start
      </Button>
      {onClose && <IconButton small icon="close" label="Close" onClick={onClose} />}
      {problem ? (
        <p role="alert" className={styles.problem}>
          {problem}
        </p>
      ) : (
        !again && <p className={styles.hint}>It asks before it changes anything. Passwords, payments and files stay yours.</p>
      )}
    </form>
  )
}

export function ConsentQuestion({ run }: { run: BrowserRunRecord }) {
  const { runId, pendingConsentHost: host, pendingConsentRememberable: rememberable, pendingConsentWants: wants } = run
  const answer = (granted: boolean, remember = false) => void useBrowserAgentRuns.getState().consent(runId, granted, remember)
  return (
    <div className={styles.consent} role="alertdialog" aria-label={`May Ombrix act on ${host}?`} data-testid="agent-run-consent">
      <strong>May Ombrix act on {host}?</strong>
      <p>{wants && `It wants to ${wants}. `}It never fills in payment details.</p>
      <footer>
        <Button tone="primary" onClick={() => answer(true)}>
          Allow once
        </Button>
        {rememberable && <Button onClick={() => answer(true, true)}>Always allow</Button>}
        <Button tone="plain" onClick={() => answer(false)}>
          Not now
        </Button>
      </footer>
    </div>
  )
}

function Steering({ run }: { run: BrowserRunRecord }) {
  const [text, setText] = useKeptWords(`to the run ${run.runId}`, '')
  const [isSent, setSent] = useState(false)
  async function send(event: FormEvent) {
    event.preventDefault()
    if (await sendLine(text, setText, () => useBrowserAgentRuns.getState().steer(run.runId, text))) setSent(true)
  }
  return (
    <form className={styles.steer} onSubmit={(event) => void send(event)}>
      <input
        className="zv-field"
        aria-label="Say something while it works"
        placeholder="Say something while it works"
        data-testid="agent-run-steer"
        value={text}
        onChange={(event) => {
          setText(event.target.value)
          setSent(false)
        }}
      />
      <IconButton icon="send" label="Send" disabled={!text.trim()} type="submit" />
      {isSent && (
        <p role="status" className={styles.hint}>
          It hears this before its next step.
        </p>
      )}
    </form>
  )
}

const money = (micros: number) => (micros < 10_000 ? 'under 1 cent' : `about $${(micros / 1_000_000).toFixed(2)}`)

function Summary({ run }: { run: BrowserRunRecord }) {
  const { runId, summary, outcome, findings, delivery, cost } = run
  const deskId = useNodeStore((state) => state.activeTaskId)
  const isWell = outcome === 'done'
  const found = findings?.records.length ?? 0
  return (
    <div className={styles.summary} data-testid="agent-run-summary" data-outcome={outcome}>
      <p role="status">
        <SymbolIcon name={isWell ? 'check_circle' : 'info'} size={16} />
        {summary || 'The run has ended.'}
      </p>
      {/API keys/.test(summary) && (
        <Button small onClick={() => openSettings('ai')}>
          Open settings
        </Button>
      )}
      {findings?.answer && <p>{findings.answer}</p>}
      {findings && delivery.state !== 'done' && (
        <Button
          small
          icon="desk"
          disabled={!deskId || delivery.state === 'planning'}
          title={deskId ? undefined : 'Open a desk first'}
          data-testid="agent-run-deliver"
          onClick={() => deskId && void useBrowserAgentRuns.getState().deliver(runId, deskId)}
        >
          {found ? `Put ${found} ${found === 1 ? 'result' : 'results'} on the desk` : 'Put this on the desk'}
        </Button>
      )}
      {delivery.message && (
        <p className={delivery.state === 'error' ? styles.problem : undefined}>
          {delivery.message}
          {delivery.destination && (
            <Button small tone="plain" onClick={() => void (delivery.destination && openDelivery(delivery.destination))}>
              Open
            </Button>
          )}
        </p>
      )}
      {cost && cost.inputTokens > 0 && <small>This run cost {money(cost.costMicros)}.</small>}
    </div>
  )
}
