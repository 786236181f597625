// What came out of a meeting: work items, what the model has found, and what the last meeting left open.

import { useState } from 'react'
import { parseMeetingLink } from '../../../../shared/meetings/link.ts'
import { formatElapsed, type MeetingPrep, type MeetingRecord, type TranscriptSegment } from '../../../../shared/meetings/records.ts'
import type { MeetingCommitment } from '../../../../shared/meetings/validate.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { parseDueValue } from '../../../../shared/workItems/due.ts'
import { canonicalIntentClass, INTENT_LABELS } from '../../../../shared/workItems/intents.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { formatDay } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordMade } from '../../workItems/index.ts'
import { CarriedList } from './CarriedList.tsx'
import { CommitmentsPanel } from './CommitmentsPanel.tsx'
import { unfiledOf } from './model.ts'
import styles from './record.module.css'

const day = (due: string) => formatDay(parseDueValue(due)?.ms ?? Number.NaN)
const refuse = (what: string) => () => showNotice({ text: what, icon: 'error' }, 8000)

function ItemRow({ item, segments, onJump }: { item: WorkItem; segments: readonly TranscriptSegment[]; onJump: (id: string) => void }) {
  const { id, title, workItemState, intentClass, dueAt, sourceUrl } = item
  const isDone = isTerminalWorkItemState(workItemState)
  const known = canonicalIntentClass(intentClass)
  const segment = segments.find((one) => one.id === parseMeetingLink(sourceUrl)?.segmentId)
  const toggle = () =>
    useWorkItemStore
      .getState()
      .setState(id, isDone ? 'open' : 'completed')
      .catch(refuse('This task could not be changed.'))
  return (
    <li data-item={id} className={join(isDone && styles.done)}>
      <span data-tip={isDone ? 'Completed — click to reopen' : 'Mark complete everywhere in Ombrix'}>
        <Check round checked={isDone} aria-label={`Complete: ${title}`} onChange={() => void toggle()} />
      </span>
      <span className={styles.words}>
        {title}
        <small>{known ? INTENT_LABELS[known] : intentClass}</small>
        {dueAt && <small>due {day(dueAt)}</small>}
        {segment && (
          <button type="button" className={styles.source} onClick={() => onJump(segment.id)}>
            {formatElapsed(segment.startMs)} in transcript
          </button>
        )}
      </span>
      <span data-tip="This task is in Focus and points back at this meeting">
        <Chip>In Focus</Chip>
      </span>
    </li>
  )
}

/** Lines of older meetings that are no tasks yet. */
function UnfiledRow({ text, meeting }: { text: string; meeting: MeetingRecord }) {
  const [busy, setBusy] = useState(false)
  const [isDesk, setIsDesk] = useState(false)
  const run = async (work: () => Promise<unknown>) => {
    if (busy) return
    setBusy(true)
    await work().catch(refuse(`“${text}” could not be added.`))
    setBusy(false)
  }
  const addToFocus = async () => {
    const { id } = await useWorkItemStore.getState().create({
      title: text,
      notes: `From the meeting “${meeting.title}”.`,
      parentId: meeting.deskNodeId,
      intentClass: 'to_do',
      dueAt: null,
      confidence: 1,
      approvalState: 'approved',
      wiOrigin: 'human',
      sourceType: 'meeting',
      sourceRef: meeting.id,
    })
    recordMade([id], { label: `Add task “${text}”`, toastIcon: 'add_task' })
  }
  const makeDesk = async () => {
    await useNodeStore.getState().create({ kind: 'task', title: text, parentId: null })
    setIsDesk(true)
  }
  return (
    <li className={join(isDesk && styles.done)}>
      <span className={styles.words}>{text}</span>
      {!isDesk && (
        <>
          <Button small disabled={busy} onClick={() => void run(addToFocus)}>
            Add to Focus
          </Button>
          <Button small tone="plain" disabled={busy} onClick={() => void run(makeDesk)}>
            Make a desk
          </Button>
        </>
      )}
    </li>
  )
}

interface Props {
  meeting: MeetingRecord
  segments: readonly TranscriptSegment[]
  items: readonly WorkItem[]
  found: readonly MeetingCommitment[] | null
  prep: MeetingPrep | null
  busy: boolean
  error: string | null
  onFind: () => void
  onFiled: () => void
  onJump: (id: string) => void
}

export function ActionsTab({ meeting, segments, items, found, prep, busy, error, onFind, onFiled, onJump }: Props) {
  const unfiled = unfiledOf(meeting.actionItems, items)
  const isEmpty = !items.length && !found?.length && !unfiled.length && !prep?.carried.length
  return (
    <>
      <div className={styles.build}>
        <Button
          tone="soft"
          icon="auto_awesome"
          disabled={!segments.length || busy}
          data-tip={segments.length ? undefined : 'Commitments are found in a transcript with times'}
          onClick={onFind}
        >
          {busy ? 'Finding commitments…' : 'Find commitments'}
        </Button>
      </div>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {found?.length === 0 && !error && (
        <p className={styles.quiet}>
          {items.length
            ? 'Nothing was found that is not filed already.'
            : 'Nobody took anything on in this meeting, as far as the transcript says.'}
        </p>
      )}
      {found && (
        <CommitmentsPanel
          commitments={found}
          meetingId={meeting.id}
          meetingTitle={meeting.title}
          deskNodeId={meeting.deskNodeId}
          onFiled={onFiled}
        />
      )}
      {items.length > 0 && (
        <section className={styles.group}>
          <h3>From this meeting</h3>
          <ul className={styles.items}>
            {items.map((item) => (
              <ItemRow key={item.id} {...{ item, segments, onJump }} />
            ))}
          </ul>
        </section>
      )}
      {prep && <CarriedList items={prep.carried} lastTitle={prep.lastMeeting?.title} lastAt={prep.lastMeeting?.createdAt} />}
      {unfiled.length > 0 && (
        <section className={styles.group}>
          <h3>Not filed yet</h3>
          <ul className={styles.items}>
            {unfiled.map(({ text, at }) => (
              <UnfiledRow key={at} text={text} meeting={meeting} />
            ))}
          </ul>
        </section>
      )}
      {isEmpty && found === null && <p className={styles.quiet}>No action items from this meeting yet.</p>}
    </>
  )
}
