// A flow as a line: when it starts, then one step after another, each with what became of it.
import { useEffect, useState } from 'react'
import {
  type Flow,
  type FlowAction,
  type FlowPatch,
  type FlowStepType,
  isFlowStep,
  newStep,
  type StepField,
} from '../../../../shared/automation/flows.ts'
import { DEFAULT_API_PORT } from '../../../../shared/localApi/access.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { formatMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Switch } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { toneStyle } from '../../lib/kit/tones.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { messageOf } from '../lib/recordStore.ts'
import { removePart } from '../lib/removePart.ts'
import { Trouble, WorkHead } from '../lib/WorkHead.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import styles from './Flow.module.css'
import { useFlowsStore } from './flowsStore.ts'
import { StepCard } from './StepCard.tsx'
import { choiceOf, STEP_WORDS, TRIGGER_CHOICES, type TriggerChoice, tableOf } from './words.ts'

/** Where another program reaches the flow. */
function WebhookNote({ id }: { id: string }) {
  const [port, setPort] = useState(DEFAULT_API_PORT)
  useEffect(() => {
    api.apiAccess.status().then(
      (status) => setPort(status.port),
      () => {},
    )
  }, [])
  return (
    <p className={styles.note}>
      POST to <code>{`http://127.0.0.1:${port}/webhooks/${id}`}</code> to run this flow. The local OmbrixAPI server must be on (
      <button type="button" onClick={() => useViewStore.getState().goApi()}>
        OmbrixBrain › APIs
      </button>
      ). It is bound to your machine, so an outside service needs a tunnel to reach it. The request needs a token that may write, as{' '}
      <code>Authorization: Bearer …</code>
    </p>
  )
}

export function FlowEditor({ flow, tables, onDeleted }: { flow: Flow; tables: readonly Table[]; onDeleted: () => void }) {
  const { id, lastRunAt, stepAtWork } = flow
  const lastLog = flow.lastLog.filter(({ actionId }) => actionId)
  const saidOfAll = flow.lastLog.find(({ actionId }) => !actionId)
  const { title, enabled, trigger, actions } = flow
  const save = (patch: FlowPatch) => useFlowsStore.getState().update(id, patch)
  const record = `flow ${id}`
  const copy = useWorkingCopy(record, { title, enabled, trigger, actions }, save)
  const { value, change, commit, flush } = copy
  const [added, setAdded] = useState<string | null>(null)
  const [isStarted, setIsStarted] = useState(false)
  // Also when an event, its time or another window has started it.
  const isRunning = isStarted || stepAtWork !== undefined
  const [runError, setRunError] = useState<string | null>(null)
  const steps = value.actions
  // A run that was cut off has no line for the steps that it did not come to.
  const isOnlyFailure = lastLog.length > 1 && lastLog.length >= steps.length && lastLog.filter(({ ok }) => !ok).length === 1

  const onlyTable = tableOf(value.trigger)
  const titleOfOnly = tables.find((table) => table.id === onlyTable)?.title || 'one table'
  const withField = (action: FlowAction, field: StepField, text: string) =>
    steps.map((one) => (one.id === action.id ? { ...one, [field]: text } : one))
  const move = (at: number, by: -1 | 1) => {
    const next = [...steps]
    const [moved] = next.splice(at, 1)
    if (!moved || !steps[at + by]) return
    next.splice(at + by, 0, moved)
    void commit({ actions: next })
  }
  const removeStep = (part: FlowAction) => {
    const stored = () => useFlowsStore.getState().flows.find((one) => one.id === id)
    const label = isFlowStep(part.type) ? STEP_WORDS[part.type].label : part.type
    // What could not be stored is said above.
    removePart({ record, stored, save, list: 'actions', part, label }).catch(() => {})
  }
  const add = (type: FlowStepType) => {
    const step = newStep(type, `a-${Date.now()}-${steps.length}`)
    setAdded(step.id)
    void commit({ actions: [...steps, step] })
  }
  const run = async () => {
    setIsStarted(true)
    setRunError(null)
    try {
      // What was just typed is part of the run.
      if (!(await flush())) return
      await api.flows.run(id)
      await useFlowsStore.getState().load()
    } catch (error) {
      setRunError(`Could not run the flow: ${messageOf(error)}`)
    } finally {
      setIsStarted(false)
    }
  }
  const remove = async () => {
    const body = 'It stops running. What it has made so far stays.'
    if (!(await askToConfirm({ title: `Delete “${value.title || 'Untitled flow'}”?`, body, confirmLabel: 'Delete flow', danger: true })))
      return
    try {
      await useFlowsStore.getState().remove(id)
      onDeleted()
    } catch (error) {
      setRunError(`Could not delete the flow: ${messageOf(error)}`)
    }
  }

  return (
    <div className={styles.flow} data-testid="flow-editor">
      <WorkHead label="Flow title" value={value.title} onChange={(text) => change({ title: text })} onLeave={flush}>
        <Switch label="Enabled" checked={value.enabled} onChange={(on) => void commit({ enabled: on })} />
        <Button icon="play_arrow" disabled={isRunning || !steps.length} onClick={() => void run()}>
          {isRunning ? 'Running…' : 'Run now'}
        </Button>
        <IconButton icon="delete" label="Delete flow" onClick={() => void remove()} />
      </WorkHead>
      <Trouble>{copy.error && `Could not save the flow: ${copy.error}`}</Trouble>
      <Trouble>{runError}</Trouble>
      <Trouble>{!value.enabled && saidOfAll?.message}</Trouble>
      <ol className={styles.steps}>
        <li className={styles.start}>
          <span className={styles.mark}>
            <SymbolIcon name="bolt" size={16} />
          </span>
          <label>
            When
            <select
              className={styles.when}
              value={choiceOf(value.trigger)}
              onChange={(event) => {
                const choice = TRIGGER_CHOICES.find((one) => one.value === (event.target.value as TriggerChoice))
                if (choice) void commit({ trigger: choice.trigger })
              }}
            >
              {TRIGGER_CHOICES.filter((choice) => !choice.isRare || choice.value === choiceOf(value.trigger)).map((choice) => (
                <option key={choice.value} value={choice.value}>
                  {choice.value === 'row-added' && onlyTable ? `A row is added to “${titleOfOnly}”` : choice.label}
                </option>
              ))}
            </select>
          </label>
          <small>
            {lastRunAt ? `Last run ${formatMoment(lastRunAt)}` : 'Not run yet'}
            {flow.nextRunAt && value.enabled && value.trigger.kind === 'schedule' ? ` · next ${formatMoment(flow.nextRunAt)}` : ''}
          </small>
        </li>
        {value.trigger.kind === 'webhook' && (
          <li>
            <WebhookNote id={id} />
          </li>
        )}
        {steps.map((action, at) => (
          <StepCard
            key={action.id}
            action={action}
            isNew={action.id === added}
            at={at}
            count={steps.length}
            result={lastLog.find(({ actionId }) => actionId === action.id)}
            isOnlyFailure={isOnlyFailure}
            isAtWork={action.id === stepAtWork}
            tables={tables}
            onType={(field, text) => change({ actions: withField(action, field, text) })}
            onChoose={(field, text) => void commit({ actions: withField(action, field, text) })}
            onLeave={flush}
            onMove={(by) => move(at, by)}
            onRemove={() => removeStep(action)}
          />
        ))}
        <li className={styles.add}>
          <span className={styles.mark}>
            <SymbolIcon name="add" size={16} />
          </span>
          <span>Add step:</span>
          {(Object.keys(STEP_WORDS) as FlowStepType[]).map((type) => (
            <Button key={type} tone="plain" data-tip={STEP_WORDS[type].label} onClick={() => add(type)}>
              <SymbolIcon name={STEP_WORDS[type].icon} size={16} style={toneStyle(STEP_WORDS[type].tone)} />
              {STEP_WORDS[type].short}
            </Button>
          ))}
        </li>
      </ol>
      {steps.some(({ type }) => type === 'ai-step' || type === 'http-request') && (
        <p className={styles.hint}>{'Use {{ai}} in a later step to reuse an AI step output.'}</p>
      )}
    </div>
  )
}
