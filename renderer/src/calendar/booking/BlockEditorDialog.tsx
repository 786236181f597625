// Books a stretch of time, alone or with others, and changes one that is booked.
import { type FormEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { parseBookingText } from '../../../../shared/bookingText.ts'
import { newMeetingRoomId } from '../../../../shared/meetings/room.ts'
import { formatClockTime } from '../../../../shared/planner/intent.ts'
import type { Node } from '../../../../shared/records/node.ts'
import type { BlockMeeting, TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useBegunEdits } from '../../lib/kit/begunEdits.ts'
import { Switch } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { selectKept } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import type { Proposal } from '../grid/proposals.ts'
import styles from './BlockEditorDialog.module.css'
import { createBlockWithInvites, updateBlockWithUndo } from './booking.ts'
import { dateField, REPEATS, readFields, timeField } from './fields.ts'
import { InviteeField } from './InviteeField.tsx'
import { SeriesPreferences } from './SeriesPreferences.tsx'
import { RepeatField, WhenFields } from './WhenFields.tsx'

export interface EditorRequest {
  startMs: number
  durationMin?: number
  title?: string
  /** What the time is for. */
  node?: Pick<Node, 'id' | 'title'>
  /** The block to change. */
  block?: TimeBlock
  /** Books itself when its time has come. */
  proposal?: Proposal
}

const DEFAULT_MINUTES = 30
const WRITTEN = 'input:not([type="checkbox"]), select, textarea'
const PLACES = [
  { value: 'link', label: 'Link' },
  { value: 'inperson', label: 'In person' },
] as const
type Place = (typeof PLACES)[number]['value']
/** Where is still open, and not whether: no link is to be looked for. */
const OPEN_PLACE = 'In person'

function readRequest({ startMs, durationMin, title, node, block }: EditorRequest) {
  const meeting = block?.meeting
  return {
    title: block?.title ?? title ?? '',
    taskId: block?.taskId ?? node?.id ?? '',
    date: dateField(startMs),
    time: timeField(startMs),
    durationMin: block?.durationMin ?? durationMin ?? DEFAULT_MINUTES,
    recurrence: '',
    isMeeting: Boolean(meeting),
    invitees: meeting?.invitees ?? [],
    place: (meeting?.location ? 'inperson' : 'link') as Place,
    joinUrl: meeting?.joinUrl ?? '',
    location: meeting?.location && meeting.location !== OPEN_PLACE ? meeting.location : '',
    agenda: meeting?.agenda ?? '',
  }
}
type Form = ReturnType<typeof readRequest>

/** What was typed or taken in, and not merely chosen. */
const wordsOf = ({ title, isMeeting, invitees, place, joinUrl, location, agenda }: Form) => ({
  ...{ title, isMeeting, invitees, place, joinUrl, location, agenda },
})
const nameOf = ({ block, node, title, proposal }: EditorRequest): string | null =>
  proposal ? null : block ? `block ${block.id}` : `booking ${node?.id ?? title ?? ''}`

function meetingOf(form: Form, before: BlockMeeting | null | undefined): BlockMeeting | null {
  if (!form.isMeeting) return null
  const { place, joinUrl, location, agenda, invitees } = form
  return {
    // Somebody else's appointment has no room here, until others are asked to come.
    roomId: before?.roomId || (before && !invitees.length ? '' : newMeetingRoomId()),
    invitees: [...invitees],
    joinUrl: (place === 'link' && joinUrl.trim()) || null,
    location: place === 'inperson' ? location.trim() || OPEN_PLACE : null,
    agenda: agenda.trim() || null,
  }
}

/** What the block is for already, whatever that is, and the desks by their names. */
function usePlaces(request: EditorRequest, chosen: string): { value: string; label: string }[] {
  const nodes = useNodeStore((state) => state.nodes)
  const items = useWorkItemStore((state) => state.items)
  return useMemo(() => {
    const desks = listOpenDesks(nodes).sort((a, b) => a.title.localeCompare(b.title))
    const own = [request.block?.taskId ?? request.node?.id, chosen].flatMap((id) => {
      const one = desks.some((desk) => desk.id === id)
        ? undefined
        : (nodes.find((node) => node.id === id) ?? items.find((item) => item.id === id))
      return one ?? []
    })
    return [
      { value: '', label: 'No desk' },
      ...[...new Set([...own, ...desks])].map(({ id, title }) => ({ value: id, label: title || 'Untitled' })),
    ]
  }, [nodes, items, request, chosen])
}

export function BlockEditorDialog({ request, onClose }: { request: EditorRequest; onClose: () => void }) {
  const [start] = useState(() => readRequest(request))
  const { edits: words, set: keepWords, forget } = useBegunEdits(nameOf(request), () => wordsOf(start), 'agenda')
  const [form, setForm] = useState((): Form => ({ ...start, ...words }))
  useEffect(() => keepWords(wordsOf(form)), [keepWords, form])
  // Of another booking that was begun and left.
  const [isTitleKept] = useState(!request.block && form.title !== start.title)
  const finish = () => {
    forget()
    onClose()
  }
  const [error, setError] = useState('')
  const [saving, setSaving] = useState(false)
  const busy = useRef(false)
  /** The user has said that it is no meeting, whatever its title sounds like. */
  const hasRefused = useRef(false)
  const formId = useId()
  const places = usePlaces(request, form.taskId)
  const nodes = useNodeStore((state) => state.nodes)
  const rooms = useMemo(() => nodes.filter(({ kind, archived, title }) => kind === 'folder' && !archived && title), [nodes])
  const { block, proposal } = request
  const set = (part: Partial<Form>) => setForm((before) => ({ ...before, ...part }))
  // A title that is kept says nothing new about when.
  const spoken = parseBookingText(form.title === block?.title ? '' : form.title, rooms, form.isMeeting)
  // What books itself does so once.
  const isWeekly = spoken.isWeekly && !block && !proposal
  const linkedTitle = places.find(({ value }) => value && value === form.taskId)?.label
  const defaultTitle = linkedTitle ?? (form.isMeeting ? 'Meeting' : 'Focus time')

  const takeSpoken = (): Form => {
    const { cleaned, durationMin, start, room, meeting } = spoken
    if (durationMin === null && !start && !room && !meeting) return form
    const heard = {
      ...form,
      title: cleaned.trim(),
      durationMin: durationMin ?? form.durationMin,
      date: start?.day ? dateField(start.day) : form.date,
      time: start ? formatClockTime(start.minute).padStart(5, '0') : form.time,
      recurrence: form.recurrence || (isWeekly ? 'weekly' : ''),
      taskId: room?.id ?? form.taskId,
      isMeeting: form.isMeeting || (meeting && !hasRefused.current),
    }
    setForm(heard)
    return heard
  }
  const submit = async () => {
    if (busy.current) return
    const said = takeSpoken()
    const startMs = readFields(said.date, said.time)
    if (startMs === null) return setError('Give it a day and a time.')
    busy.current = true
    setSaving(true)
    const fields = {
      taskId: said.taskId || null,
      title: said.title.trim() || defaultTitle,
      startMs,
      durationMin: said.durationMin,
      meeting: meetingOf(said, block?.meeting),
    }
    try {
      if (block) await updateBlockWithUndo(block, fields)
      else await createBlockWithInvites({ ...fields, recurrence: said.recurrence || null })
      finish()
    } catch (fault) {
      console.error('[calendar]', fault)
      setError('This could not be saved. Nothing you typed is lost; try again.')
      busy.current = false
      setSaving(false)
    }
  }
  /** Escape may have been meant for the list of names. */
  const leave = async () => {
    const isChanged = JSON.stringify(form) !== JSON.stringify(start)
    if (!isChanged || (await askToConfirm({ title: 'Discard what you filled in?', confirmLabel: 'Discard', danger: true }))) finish()
  }
  const onSubmit = (event: FormEvent) => {
    event.preventDefault()
    void submit()
  }
  const setMeeting = (isMeeting: boolean) => {
    hasRefused.current = !isMeeting
    set({ isMeeting })
  }
  const verb = block ? 'Save' : form.isMeeting ? 'Schedule' : 'Book time'
  return (
    <Dialog
      title={block ? 'Edit block' : proposal ? 'Time held for you' : 'Book time'}
      width={520}
      onClose={() => void leave()}
      testId="block-editor"
      actions={
        <>
          <Button onClick={finish}>Cancel</Button>
          <Button tone="primary" type="submit" form={formId} disabled={saving}>
            {verb}
          </Button>
        </>
      }
    >
      <form id={formId} className={styles.form} onSubmit={onSubmit}>
        {proposal && <Countdown proposal={proposal} onTime={submit} />}
        <TextField
          ref={isTitleKept ? selectKept : undefined}
          label="Title"
          value={form.title}
          placeholder={defaultTitle}
          hint={spoken.echo ? `${spoken.echo}${isWeekly ? ', every week' : ''}` : undefined}
          onChange={(title) => set({ title })}
          // The form may grow by it, and what the pointer is pressing must stay in its place. To book takes in the title anyway.
          onBlur={({ relatedTarget }) => relatedTarget?.matches(WRITTEN) && takeSpoken()}
        />
        <div className={styles.when}>
          <WhenFields date={form.date} time={form.time} durationMin={form.durationMin} onChange={set} />
        </div>
        <div className={styles.two}>
          <SelectField label="For" value={form.taskId} options={places} onChange={(taskId) => set({ taskId })} />
          {!block && <RepeatField value={form.recurrence} onChange={(recurrence) => set({ recurrence })} />}
        </div>
        {block?.seriesId && (
          <p className={styles.series}>
            {REPEATS.find(({ value }) => value && value === block.recurrence)?.label ?? 'Part of a series'} · what you change here holds for
            this one only.
          </p>
        )}
        <Switch label="Meet with others" checked={form.isMeeting} onChange={setMeeting} />
        {form.isMeeting && (
          <>
            <InviteeField invitees={form.invitees} onChange={(invitees) => set({ invitees })} />
            <div className={styles.place}>
              <Segmented label="Where" value={form.place} options={PLACES} onChange={(place) => set({ place })} />
              {form.place === 'link' ? (
                <TextField
                  aria-label="Link to join"
                  type="url"
                  placeholder="https://"
                  value={form.joinUrl}
                  onChange={(joinUrl) => set({ joinUrl })}
                />
              ) : (
                <TextField
                  aria-label="Place"
                  placeholder="Where you meet"
                  value={form.location}
                  onChange={(location) => set({ location })}
                />
              )}
            </div>
            <TextArea label="Agenda" rows={2} value={form.agenda} onChange={(agenda) => set({ agenda })} />
            {block?.meeting && block.seriesId && <SeriesPreferences seriesId={block.seriesId} />}
          </>
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
      </form>
    </Dialog>
  )
}

function Countdown({ proposal: { reason, autoBookAtMs }, onTime }: { proposal: Proposal; onTime: () => unknown }) {
  const [left, setLeft] = useState(() => autoBookAtMs - Date.now())
  const latest = useRef(onTime)
  latest.current = onTime
  useEffect(() => {
    const timer = setInterval(() => {
      const rest = autoBookAtMs - Date.now()
      setLeft(rest)
      if (rest > 0) return
      clearInterval(timer)
      void latest.current()
    }, 1000)
    return () => clearInterval(timer)
  }, [autoBookAtMs])
  const seconds = Math.max(0, Math.ceil(left / 1000))
  return (
    <p className={styles.held}>
      {reason}
      <b>
        {Math.floor(seconds / 60)}:{String(seconds % 60).padStart(2, '0')}
      </b>
    </p>
  )
}
