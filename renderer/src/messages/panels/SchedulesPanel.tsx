// What the organisation's AI does in a channel by the clock.
import { useState } from 'react'
import type { ChannelSchedule } from '../../../../shared/service/messages.ts'
import { formatMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, TextArea } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { spent } from '../../lib/kit/sendLine.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { chatResult } from '../store/requests.ts'
import { orFail } from './orFail.ts'
import { PanelFrame } from './PanelFrame.tsx'
import styles from './panels.module.css'
import { useChatResult } from './useChatResult.ts'

type Recurrence = ChannelSchedule['recurrence']
const REPEATS: { value: Recurrence; label: string }[] = [
  { value: 'daily', label: 'Daily' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
]

export default function SchedulesPanel({ conversationId }: { conversationId: string }) {
  const { loaded, load } = useChatResult('listSchedules', { conversationId })
  const [instruction, setInstruction] = useKeptWords(`schedule ${conversationId}`, '')
  const [recurrence, setRecurrence] = useState<Recurrence>('daily')
  const [busy, setBusy] = useState(false)
  const [failed, setFailed] = useState(false)
  async function run(work: (token: string) => Promise<unknown>): Promise<boolean> {
    const { token } = useMessagingStore.getState()
    const done = token ? (await work(token)) !== null : false
    setFailed(!done)
    if (done) await load()
    return done
  }
  async function add(): Promise<void> {
    setBusy(true)
    const given = { conversationId, instruction: instruction.trim(), recurrence }
    if (await run((token) => chatResult(token, 'createSchedule', given))) setInstruction(spent(instruction, ''))
    setBusy(false)
  }
  async function remove({ id: first, instruction: words, recurrence: repeat, enabled }: ChannelSchedule): Promise<void> {
    let scheduleId = first
    const takeAway = () => run((token) => chatResult(token, 'deleteSchedule', { conversationId, scheduleId }))
    const bringBack = () =>
      run(async (token) => {
        const made = await chatResult(token, 'createSchedule', { conversationId, instruction: words, recurrence: repeat })
        scheduleId = made?.id ?? scheduleId
        return made && !enabled ? chatResult(token, 'setScheduleEnabled', { conversationId, scheduleId, enabled }) : made
      })
    if (!(await takeAway())) return
    recordUndoWithToast({ label: 'Delete a scheduled AI task', undo: orFail(bringBack), redo: orFail(takeAway) })
  }
  return (
    <PanelFrame title="Scheduled AI tasks">
      <p>
        Ombrix runs these on a timer, even when everyone is offline, and posts the result here. It needs the org's AI key set (Channels, AI
        member).
      </p>
      <TextArea
        aria-label="Instruction"
        rows={2}
        placeholder="e.g. Post a short standup prompt and summarise yesterday's messages"
        value={instruction}
        onChange={setInstruction}
      />
      <div className={styles.ask}>
        <SelectField aria-label="Repeat" value={recurrence} options={REPEATS} onChange={setRecurrence} />
        <Button disabled={busy || !instruction.trim()} onClick={() => void add()}>
          Add task
        </Button>
      </div>
      {failed && <p role="alert">This did not work. Check the connection and try again.</p>}
      {loaded.state === 'loading' && <p>Loading…</p>}
      {loaded.state === 'failed' && <p>The tasks could not be read right now.</p>}
      {loaded.state === 'ready' && !loaded.result.length && <p>No scheduled tasks yet.</p>}
      {loaded.state === 'ready' &&
        loaded.result.map((schedule) => {
          const { id, instruction: words, recurrence: repeat, nextRunAt, enabled } = schedule
          return (
            <article key={id} className={styles.item}>
              <p>{words}</p>
              <footer>
                <small>
                  {repeat} · next {formatMoment(nextRunAt)}
                  {!enabled && ' · paused'}
                </small>
                <Button
                  small
                  tone="plain"
                  onClick={() =>
                    void run((token) => chatResult(token, 'setScheduleEnabled', { conversationId, scheduleId: id, enabled: !enabled }))
                  }
                >
                  {enabled ? 'Pause' : 'Resume'}
                </Button>
                <Button small tone="plain" onClick={() => void remove(schedule)}>
                  Delete
                </Button>
              </footer>
            </article>
          )
        })}
    </PanelFrame>
  )
}
