// Edits one item: what it is, when it is due, whose it is and where it lives.
import { type ReactNode, useEffect, useState } from 'react'
import { readDraftedMail } from '../../../shared/mail/draftedMail.ts'
import type { Node } from '../../../shared/records/node.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { closeActionFor, INTENT_LABELS, INTENT_OPTIONS } from '../../../shared/workItems/intents.ts'
import { URGENCIES } from '../../../shared/workItems/urgency.ts'
import { Button } from '../lib/kit/Button.tsx'
import { useBegunEdits } from '../lib/kit/begunEdits.ts'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { Field, SelectField, TextArea, TextField } from '../lib/kit/Field.tsx'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { writeMail } from '../mail/index.ts'
import { AssigneePicker, closeTask, WorkItemStatusPicker } from '../workItems/index.ts'
import { reserveMeetingOnCalendar } from './calendarBlock.ts'
import { type ItemEdits, readItemEdits, saveWorkItemEdits, withDue } from './itemEdits.ts'
import { findItemBlock } from './meetingTimes.ts'
import { TagMentionInput } from './TagMentionInput.tsx'
import styles from './WorkItemDetailsDialog.module.css'

export interface WorkItemDetailsDialogProps {
  item: WorkItem
  /** Where it may live. */
  desks: readonly Pick<Node, 'id' | 'title'>[]
  onClose: (changed: boolean) => void
}

const RSVPS = [
  { value: '', label: 'No answer asked for' },
  { value: 'needed', label: 'Needs your answer' },
  { value: 'yes', label: 'Yes' },
  { value: 'no', label: 'No' },
  { value: 'maybe', label: 'Maybe' },
]

export function WorkItemDetailsDialog({ item: current, desks, onClose }: WorkItemDetailsDialogProps) {
  // As it was when the editor opened: what another device changes meanwhile is no edit of the user's, and stays.
  const [item] = useState(current)
  const { edits, set, isChanged, forget } = useBegunEdits(`edit ${item.id}`, () => readItemEdits(item), 'notes')
  const [message, setMessage] = useState('')
  const [busy, setBusy] = useState(false)
  const [changed, setChanged] = useState(false)
  const state = useWorkItemStore(({ items }) => items.find(({ id }) => id === item.id)?.workItemState ?? current.workItemState)
  const isItem = item.kind === 'work_item'

  const close = async () => {
    const question = { title: 'Discard your changes?', confirmLabel: 'Discard', danger: true, cancelIsDefault: true }
    if (isChanged && !(await askToConfirm(question))) return
    forget()
    onClose(changed)
  }
  const save = async (): Promise<boolean> => {
    if (busy) return false
    setBusy(true)
    const saved = await saveWorkItemEdits(item, edits)
    setBusy(false)
    if (saved.ok) {
      forget()
      onClose(changed || saved.changed)
    } else setMessage(saved.error)
    return saved.ok
  }
  const mail = readDraftedMail(edits.notes)

  return (
    <Dialog
      title="Edit task"
      width={520}
      onClose={close}
      closeOnBackdrop={false}
      testId="work-item-details"
      corner={
        <WorkItemStatusPicker
          state={state}
          closeChoice={closeActionFor(edits.intentClass)}
          onPick={async (next) => {
            if (next === closeActionFor(edits.intentClass).state) await closeTask(item, next)
            else await useWorkItemStore.getState().setState(item.id, next)
            setChanged(true)
          }}
        />
      }
      actions={
        <>
          {message && (
            <p role="alert" className={styles.message}>
              {message}
            </p>
          )}
          <Button onClick={close}>Cancel</Button>
          <Button tone="primary" disabled={busy} onClick={save}>
            Save
          </Button>
        </>
      }
    >
      <form
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault()
          void save()
        }}
      >
        <TextField label="Title" autoFocus value={edits.title} onChange={(title) => set({ title })} />
        <TextArea label="Notes" rows={4} value={edits.notes} onChange={(notes) => set({ notes })} />
        {mail && (
          <div>
            <Button small icon="mail" onClick={async () => (await save()) && writeMail(mail)}>
              Write this mail
            </Button>
          </div>
        )}
        <Pair>
          <SelectField
            label="Kind"
            value={edits.intentClass}
            options={INTENT_OPTIONS}
            hint={INTENT_OPTIONS.find(({ value }) => value === edits.intentClass)?.hint}
            onChange={(intentClass) => set({ intentClass })}
          >
            {!(edits.intentClass in INTENT_LABELS) && <option value={edits.intentClass}>{edits.intentClass}</option>}
          </SelectField>
          <TextField label="Due" type="date" value={edits.dueDay} onChange={(dueDay) => set({ dueDay })} />
          {edits.dueDay && <TextField label="At" type="time" value={edits.dueTime} onChange={(dueTime) => set({ dueTime })} />}
        </Pair>
        <Pair>
          <SelectField label="Desk" value={edits.deskId} onChange={(deskId) => set({ deskId })}>
            <option value="">No desk — just Focus</option>
            {edits.deskId && !desks.some(({ id }) => id === edits.deskId) && <option value={edits.deskId}>Its present desk</option>}
            {desks.map(({ id, title }) => (
              <option key={id} value={id}>
                {title || 'Untitled desk'}
              </option>
            ))}
          </SelectField>
          {isItem && <SelectField label="Urgency" value={edits.urgency} options={URGENCIES} onChange={(urgency) => set({ urgency })} />}
        </Pair>
        {isItem && (
          <Field label="Tags">
            {() => (
              <TagMentionInput
                tags={edits.tags}
                mentions={edits.mentions}
                onTags={(tags) => set({ tags })}
                onMentions={(mentions) => set({ mentions })}
              />
            )}
          </Field>
        )}
        {isItem && edits.intentClass === 'to_meet' && <MeetingFields item={item} edits={edits} set={set} />}
        <AssigneePicker value={edits.assigneeIds} onChange={(assigneeIds) => set({ assigneeIds })} />
        <button type="submit" hidden />
      </form>
    </Dialog>
  )
}

const Pair = ({ children }: { children: ReactNode }) => <div className={styles.pair}>{children}</div>

function MeetingFields({ item, edits, set }: { item: WorkItem; edits: ItemEdits; set: (part: Partial<ItemEdits>) => void }) {
  const [block, setBlock] = useState<TimeBlock | null>(null)
  const [answer, setAnswer] = useState('')
  useEffect(() => {
    let current = true
    // Whoever books asks again.
    findItemBlock(item.id).then(
      (found) => current && setBlock(found),
      () => {},
    )
    return () => {
      current = false
    }
  }, [item.id])
  const reserve = async () => {
    try {
      setAnswer(await reserveMeetingOnCalendar(item, edits, await findItemBlock(item.id)))
      setBlock(await findItemBlock(item.id))
    } catch {
      setAnswer('Your calendar could not be read. Try again.')
    }
  }
  return (
    <fieldset className={styles.meeting}>
      <Pair>
        <TextField label="Meets on" type="date" value={edits.meetDay} onChange={(meetDay) => set(withDue(item, edits, { meetDay }))} />
        <TextField label="At" type="time" value={edits.meetTime} onChange={(meetTime) => set(withDue(item, edits, { meetTime }))} />
        <TextField
          label="Minutes"
          type="number"
          min={5}
          step={5}
          placeholder="30"
          value={edits.meetMinutes}
          onChange={(meetMinutes) => set({ meetMinutes })}
        />
      </Pair>
      <Pair>
        <TextField label="Join link" type="url" value={edits.meetUrl} onChange={(meetUrl) => set({ meetUrl })} />
        <TextField label="Place" value={edits.meetLocation} onChange={(meetLocation) => set({ meetLocation })} />
      </Pair>
      <Pair>
        <TextField
          label="People from outside"
          placeholder="E-mail addresses"
          value={edits.meetAttendees}
          onChange={(meetAttendees) => set({ meetAttendees })}
        />
        <SelectField label="Your answer" value={edits.meetRsvp} options={RSVPS} onChange={(meetRsvp) => set({ meetRsvp })} />
      </Pair>
      <p className={styles.reserve}>
        <Button small icon="event" onClick={reserve}>
          {block ? 'Update the calendar' : 'Put it on the calendar'}
        </Button>
        <span role="status">{answer}</span>
      </p>
    </fieldset>
  )
}
