// One report: its tables, when it is written and who gets it, and the text of the last time.
import { useState } from 'react'
import { REPORT_SCHEDULES, type Report, type ReportSchedule } from '../../../../shared/automation/reports.ts'
import { refusedRecipient, splitAddresses } from '../../../../shared/mail/addresses.ts'
import type { Table } from '../../../../shared/records/table.ts'
import { AiRouteNote, useAiWarmingUp } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import { formatMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { tableLabel } from '../../lib/services/tableLabel.ts'
import { counted } from '../dashboard/figures.ts'
import { messageOf } from '../lib/recordStore.ts'
import { Trouble, WorkHead } from '../lib/WorkHead.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import styles from './Report.module.css'
import { useReportsStore } from './reportsStore.ts'

export const SCHEDULE_LABELS: Readonly<Record<ReportSchedule, string>> = {
  manual: 'Manual',
  daily: 'Daily',
  weekly: 'Weekly',
  monthly: 'Monthly',
}
interface Fields extends Pick<Report, 'title' | 'sourceTableIds' | 'schedule'> {
  /** As typed. */
  recipients: string
}

function useSending() {
  const [isSending, setIsSending] = useState(false)
  const [status, setStatus] = useState<string | null>(null)
  const send = async (to: string[], subject: string, text: string | null) => {
    if (!to.length) return setStatus('Add at least one recipient email first.')
    if (!text) return setStatus('Generate the report before sending it.')
    const refusal = refusedRecipient(to)
    if (refusal) return setStatus(refusal)
    setIsSending(true)
    setStatus('Sending…')
    try {
      const sent = await api.mail.send({ to, subject, text })
      if (!sent.ok) setStatus(`Could not send: ${sent.error}`)
      else if (sent.rejected?.length) setStatus(`The mail server refused ${sent.rejected.join(', ')}.`)
      else setStatus(`Sent to ${counted(to.length, 'recipient')}.`)
    } catch (error) {
      setStatus(`Could not send: ${messageOf(error)}`)
    } finally {
      setIsSending(false)
    }
  }
  return { isSending, status, setStatus, send }
}

export function ReportEditor({ report, tables, onDeleted }: { report: Report; tables: readonly Table[]; onDeleted: () => void }) {
  const { id, title, sourceTableIds, schedule, recipients, lastOutput, lastOutputIsAi } = report
  const stored: Fields = { title, sourceTableIds, schedule, recipients: recipients.join(', ') }
  const copy = useWorkingCopy(`report ${id}`, stored, ({ recipients: typed, ...patch }) =>
    useReportsStore.getState().update(id, { ...patch, ...(typed !== undefined && { recipients: splitAddresses(typed) }) }),
  )
  const { value, change, commit, flush } = copy
  const [isBusy, setIsBusy] = useState(false)
  const [since, setSince] = useState(0)
  const [reason, setReason] = useState<string | null>(null)
  const [fault, setFault] = useState<string | null>(null)
  const isWarming = useAiWarmingUp()
  const { isSending, status, setStatus, send } = useSending()

  const generate = async () => {
    setIsBusy(true)
    setSince(Date.now())
    setStatus(null)
    setFault(null)
    try {
      if (!(await flush())) return
      const outcome = await api.reports.generate(id)
      setReason(
        outcome.needsApiKey
          ? 'This is a plain data summary. Add an Anthropic key in Settings to get a written narrative.'
          : (outcome.reason ?? null),
      )
      await useReportsStore.getState().load()
    } catch (error) {
      setFault(`Could not generate the report: ${messageOf(error)}`)
    } finally {
      setIsBusy(false)
    }
  }
  const remove = async () => {
    const body = 'Its last text goes with it. The tables stay.'
    const question = { title: `Delete “${value.title || 'Untitled report'}”?`, body, confirmLabel: 'Delete report', danger: true }
    if (!(await askToConfirm(question))) return
    try {
      await useReportsStore.getState().remove(id)
      onDeleted()
    } catch (error) {
      setFault(`Could not delete the report: ${messageOf(error)}`)
    }
  }
  const choose = (tableId: string, isChosen: boolean) => {
    const others = value.sourceTableIds.filter((one) => one !== tableId)
    void commit({ sourceTableIds: isChosen ? [...others, tableId] : others })
  }

  return (
    <div className={styles.report} data-testid="report-editor">
      <WorkHead label="Report title" value={value.title} onChange={(text) => change({ title: text })} onLeave={flush}>
        <IconButton icon="delete" label="Delete report" onClick={() => void remove()} />
      </WorkHead>
      <Trouble>{copy.error && `Could not save the report: ${copy.error}`}</Trouble>
      <Trouble>{fault}</Trouble>
      <section className={styles.card}>
        <fieldset className={styles.tables}>
          <legend>Source tables</legend>
          {tables.map((table) => (
            <Check
              key={table.id}
              label={tableLabel(table)}
              checked={value.sourceTableIds.includes(table.id)}
              onChange={(isChosen) => choose(table.id, isChosen)}
            />
          ))}
          {!tables.length && <p>No tables yet. Create a table on a desk, then it can feed a report.</p>}
          {tables.length > 0 && !value.sourceTableIds.length && <p>None chosen: the report is about all of them.</p>}
        </fieldset>
        <div className={styles.pair}>
          <SelectField
            label="Schedule"
            value={value.schedule}
            onChange={(choice) => void commit({ schedule: choice })}
            options={REPORT_SCHEDULES.map((one) => ({ value: one, label: SCHEDULE_LABELS[one] }))}
            hint={
              value.schedule !== 'manual' &&
              (report.nextRunAt ? `Next on ${formatMoment(report.nextRunAt)}` : 'Starts with the first time you generate it.')
            }
          />
          <TextField
            label="Recipients"
            placeholder="ann@example.com, ..."
            value={value.recipients}
            onChange={(text) => change({ recipients: text })}
            onBlur={() => void flush()}
            hint="Nothing is mailed until you press “Email to recipients”."
          />
        </div>
        <div className={styles.actions}>
          <Button tone="primary" icon="auto_awesome" disabled={isBusy} onClick={() => void generate()}>
            {isBusy ? (isWarming ? 'Waking the AI…' : 'Generating…') : 'Generate now'}
          </Button>
          <Button icon="mail" disabled={isSending} onClick={() => void send(splitAddresses(value.recipients), value.title, lastOutput)}>
            Email to recipients
          </Button>
          {status && <span role="status">{status}</span>}
        </div>
        <AiRouteNote feature="summaries" since={since} />
      </section>
      {lastOutput && (
        <section className={styles.output} aria-label="Output">
          <header>
            <h3>Output</h3>
            <Chip tone={lastOutputIsAi ? 'accent' : undefined}>{lastOutputIsAi ? 'AI narrative' : 'Data summary'}</Chip>
            {report.lastRunAt && <small>{formatMoment(report.lastRunAt)}</small>}
          </header>
          {reason && !lastOutputIsAi && <p>{reason}</p>}
          <pre>{lastOutput}</pre>
        </section>
      )}
    </div>
  )
}
