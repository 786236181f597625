// A meeting that begins now, or one that is put on the calendar.
import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { newMeetingRoomId } from '../../../../shared/meetings/room.ts'
import {
  createBlockWithInvites,
  dateField,
  describeSending,
  InviteeField,
  RepeatField,
  readFields,
  sendMeetingInvitations,
  timeField,
  WhenFields,
} from '../../calendar/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { selectKept, useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { accountName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { launchMeeting, useMeetingRoomStore } from '../../meetings/index.ts'
import styles from './QuickMeetingDialog.module.css'

const DEFAULT_TITLE = 'Quick meeting'
const HALF_HOUR = 1_800_000
const WHEN = [
  { value: 'now', label: 'Start now' },
  { value: 'later', label: 'Schedule' },
] as const
const PLACES = [
  { value: 'link', label: 'Link' },
  { value: 'inperson', label: 'In person' },
] as const

/** The next half hour that has not begun. */
const nextStart = () => Math.ceil((Date.now() + 1) / HALF_HOUR) * HALF_HOUR
const addressesOf = (invitees: readonly string[]) => [
  ...new Set(invitees.map((one) => one.trim().toLowerCase()).filter((one) => one.includes('@'))),
]

async function startNow(title: string, durationMin: number, invitees: readonly string[]): Promise<boolean> {
  const roomId = await launchMeeting({ kind: 'standalone', title })
  if (!roomId) return false
  for (const { accountId, email } of usePeopleStore.getState().people) {
    if (email && invitees.includes(email.toLowerCase())) useMeetingRoomStore.getState().invite({ accountId })
  }
  if (!invitees.length) return true
  const { account } = useAccountStore.getState()
  const invitation = { title, startMs: Date.now(), durationMin, roomId, invitees, hostName: account && accountName(account) }
  // The meeting has begun and waits for no mail.
  void sendMeetingInvitations(invitation).then((result) => {
    const text = describeSending(result)
    if (text) showNotice({ text, icon: result.failed.length ? 'warning' : 'mail' }, 9000)
  })
  return true
}

const WORDS = { title: '', invitees: [] as string[], joinUrl: '', location: '', agenda: '' }
function firstChoices() {
  const start = nextStart()
  return {
    ...{ when: 'now' as 'now' | 'later', date: dateField(start), time: timeField(start), durationMin: 30 },
    ...{ place: 'link' as 'link' | 'inperson', recurrence: '', taskId: '' },
  }
}
type Choices = ReturnType<typeof firstChoices>
const NOTHING_CHOSEN: Partial<Choices> = {}

export function QuickMeetingDialog({ onClose }: { onClose: () => void }) {
  const [words, setWords, forgetWords] = useKeptWords('new meeting', WORDS)
  const [first] = useState(firstChoices)
  const [chosen, setChosen, forgetChosen] = useKeptWords('when to meet', NOTHING_CHOSEN)
  const nodes = useNodeStore((state) => state.nodes)
  const desks = listOpenDesks(nodes).sort((a, b) => a.title.localeCompare(b.title))
  const form = { ...words, ...first, ...chosen }
  // The desk of an earlier choice may be gone.
  if (!desks.some(({ id }) => id === form.taskId)) form.taskId = ''
  const finish = () => {
    forgetWords()
    forgetChosen()
    onClose()
  }
  // Choices without a word are no meeting begun: the next one may start at once.
  const leave = JSON.stringify(words) === JSON.stringify(WORDS) ? finish : onClose
  useEffect(() => {
    setChosen((before) => {
      const { date = first.date, time = first.time, ...rest } = before
      const startMs = readFields(date, time)
      // The moment that was chosen earlier has passed.
      return startMs !== null && startMs < Date.now() ? rest : before
    })
  }, [setChosen, first])
  const [error, setError] = useState('')
  const [busy, setBusy] = useState(false)
  const isBusy = useRef(false)
  const formId = useId()
  const write = (part: Partial<typeof WORDS>) => setWords((before) => ({ ...before, ...part }))
  const set = (part: Partial<Choices>) => setChosen((before) => ({ ...before, ...part }))
  const isLater = form.when === 'later'

  /** Answers what went wrong. */
  const run = async (): Promise<string> => {
    const title = form.title.trim() || DEFAULT_TITLE
    const invitees = addressesOf(form.invitees)
    if (!isLater) {
      const isOn = await startNow(title, form.durationMin, invitees)
      return isOn ? '' : 'Could not start the meeting. Check your microphone and camera permissions.'
    }
    const startMs = readFields(form.date, form.time)
    if (startMs === null) return 'Pick a valid date and time.'
    const { place, joinUrl, location, agenda, taskId, recurrence, durationMin } = form
    const meeting = {
      roomId: newMeetingRoomId(),
      invitees,
      joinUrl: (place === 'link' && joinUrl.trim()) || null,
      location: (place === 'inperson' && location.trim()) || null,
      agenda: agenda.trim() || null,
    }
    await createBlockWithInvites({ taskId: taskId || null, title, startMs, durationMin, meeting, recurrence: recurrence || null })
    return ''
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (isBusy.current) return
    isBusy.current = true
    setBusy(true)
    setError('')
    const fault = await run().catch((reason: unknown) => {
      console.error('[home] a meeting could not be made', reason)
      return 'The meeting could not be saved. Nothing you typed is lost; try again.'
    })
    isBusy.current = false
    setBusy(false)
    // Where one signs in has opened. What is written here waits until then.
    if (fault && !isLater && !useAccountStore.getState().sessionToken) onClose()
    else if (fault) setError(fault)
    else finish()
  }
  return (
    <Dialog
      title="New meeting"
      width={520}
      z={260}
      onClose={leave}
      closeOnBackdrop={!form.title && !form.invitees.length && !form.agenda}
      testId="home-quick-meeting"
      actions={
        <>
          <Button onClick={finish}>Cancel</Button>
          <Button tone="primary" type="submit" form={formId} disabled={busy}>
            {isLater ? 'Schedule' : 'Start'}
          </Button>
        </>
      }
    >
      <form id={formId} className={styles.form} onSubmit={(event) => void submit(event)}>
        <Segmented label="When" value={form.when} options={[...WHEN]} onChange={(when) => set({ when })} />
        <TextField
          ref={selectKept}
          label="Title"
          autoFocus
          value={form.title}
          placeholder={DEFAULT_TITLE}
          onChange={(title) => write({ title })}
        />
        <InviteeField invitees={form.invitees} onChange={(invitees) => write({ invitees })} />
        {isLater && (
          <>
            <div className={styles.row}>
              <WhenFields date={form.date} time={form.time} durationMin={form.durationMin} onChange={set} />
            </div>
            <div className={styles.row}>
              <SelectField
                label="For"
                value={form.taskId}
                options={[
                  { value: '', label: 'No desk' },
                  ...desks.map(({ id, title }) => ({ value: id, label: title || 'Untitled desk' })),
                ]}
                onChange={(taskId) => set({ taskId })}
              />
              <RepeatField value={form.recurrence} onChange={(recurrence) => set({ recurrence })} />
            </div>
            <Segmented label="Where" value={form.place} options={[...PLACES]} onChange={(place) => set({ place })} />
            {form.place === 'link' ? (
              <TextField
                label="Link"
                hint="Without one you meet in OmbrixDesk."
                value={form.joinUrl}
                onChange={(joinUrl) => write({ joinUrl })}
              />
            ) : (
              <TextField label="Place" value={form.location} onChange={(location) => write({ location })} />
            )}
            <TextArea label="Agenda" rows={3} value={form.agenda} onChange={(agenda) => write({ agenda })} />
          </>
        )}
        {error && <p role="alert">{error}</p>}
      </form>
    </Dialog>
  )
}
