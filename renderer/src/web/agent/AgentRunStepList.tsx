// What a run has done, a line a step. A step opens to what was seen and said.
import { useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './agent.module.css'
import { type ActedEvent, describeAgentStep, describeRefusal } from './describeStep.ts'
import type { BrowserRunRecord } from './runs.ts'

const isActed = (event: BrowserRunRecord['events'][number]): event is ActedEvent => event.kind === 'acted'

export function AgentRunStepList({ run }: { run: BrowserRunRecord }) {
  const [open, setOpen] = useState<number | null>(null)
  const list = useRef<HTMLUListElement>(null)
  const steps = run.events.filter(isActed)
  const count = steps.length
  useEffect(() => {
    if (count) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [count])
  return (
    <ul ref={list} className={styles.steps}>
      {steps.map((step, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: steps are only added at the end
        <li key={at}>
          <button
            type="button"
            data-testid={`agent-run-step-${at}`}
            aria-expanded={open === at}
            data-refused={!step.ok || undefined}
            onClick={() => setOpen(open === at ? null : at)}
          >
            <SymbolIcon name={step.ok ? 'check' : 'close'} size={14} />
            <span>{step.ok ? describeAgentStep(step) : describeRefusal(step)}</span>
          </button>
          {open === at && <StepDetail step={step} at={at} />}
        </li>
      ))}
      {run.outcome === 'running' && (
        <li className={styles.now}>
          <SymbolIcon name="hourglass_empty" size={14} />
          {run.pendingConsentHost === null ? 'Looks at the page' : 'Waits for your answer'}
        </li>
      )}
    </ul>
  )
}

function StepDetail({ step, at }: { step: ActedEvent; at: number }) {
  const { narration, detail, url, readWindow, ok, refused } = step
  const { start, end, total } = readWindow ?? {}
  const rest = (end ?? 0) < (total ?? 0) ? ' (more below its scroll)' : ' (the whole page)'
  return (
    <div className={styles.detail} data-testid={`agent-run-step-detail-${at}`}>
      {narration && <p>“{narration}”</p>}
      {detail && <p>Target: “{detail}”</p>}
      {url && <p className={styles.oneLine}>On: {url}</p>}
      {!!total && (
        <p>
          Saw chars {start ?? '?'}–{end ?? '?'} of {total}
          {rest}
        </p>
      )}
      {!ok && <p>Refused: {refused}</p>}
    </div>
  )
}
