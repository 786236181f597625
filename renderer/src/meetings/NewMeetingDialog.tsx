// A meeting that took place elsewhere: notes of it, and a transcript when there is one.
import { type FormEvent, useEffect, useState } from 'react'
import { readPastedTranscript } from '../../../shared/meetings/pasted.ts'
import type { MeetingRecord } from '../../../shared/meetings/records.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import { api } from '../lib/api/index.ts'
import { formatFullMoment } from '../lib/dates.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { SelectField, TextArea, TextField } from '../lib/kit/Field.tsx'
import { useKeptWords } from '../lib/kit/keptWords.ts'
import { askToConfirm } from '../lib/prompt/prompts.ts'
import { placeOf, recentMeetings } from './bookedMeetings.ts'
import { useMeetingsStore } from './meetingsStore.ts'

interface Written {
  title: string
  notes: string
  transcript: string
  /** As its field holds it; without it the meeting is of now. */
  when?: string
}

export async function addMeeting({ title, notes, transcript, when = '' }: Written, booked?: TimeBlock): Promise<MeetingRecord> {
  const { create, update } = useMeetingsStore.getState()
  const segments = readPastedTranscript(transcript)
  const last = segments?.at(-1)
  const createdAt = booked?.startMs ?? (when ? new Date(when).getTime() : undefined)
  const meeting = await create({
    title: title.trim() || booked?.title || 'Untitled meeting',
    ...placeOf(booked),
    ...(createdAt && { createdAt }),
    transcript: transcript.trim(),
    durationSec: last ? last.endMs / 1000 : null,
  })
  if (segments) await api.meetings.saveSegments(meeting.id, segments)
  const lines = notes
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  if (!lines.length) return meeting
  const spans = lines.map((text) => ({ tier: 'yours' as const, text, segmentId: null, startMs: null, section: null }))
  return (await update(meeting.id, { record: { spans, generatedAt: Date.now() } })) ?? meeting
}

export function NewMeetingDialog({ onClose, onMade }: { onClose: () => void; onMade: (meeting: MeetingRecord) => void }) {
  const [written, setWritten, forget] = useKeptWords<Written>('meeting written down', { title: '', notes: '', transcript: '' })
  const [recent, setRecent] = useState<readonly TimeBlock[]>([])
  const [blockId, setBlockId] = useState('')
  useEffect(() => {
    let isHere = true
    void recentMeetings(Date.now()).then((found) => isHere && setRecent(found))
    return () => {
      isHere = false
    }
  }, [])
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const set = (key: keyof Written) => (value: string) => setWritten((before) => ({ ...before, [key]: value }))
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (busy) return
    setBusy(true)
    try {
      const meeting = await addMeeting(
        written,
        recent.find(({ id }) => id === blockId),
      )
      forget()
      onMade(meeting)
    } catch (fault) {
      setError(`The meeting could not be kept: ${fault instanceof Error ? fault.message : String(fault)}`)
      setBusy(false)
    }
  }
  const isWritten = Object.values(written).some((text) => text.trim())
  const isEmpty = !blockId && !isWritten
  const cancel = async () => {
    const question = { title: 'Discard what you typed?', confirmLabel: 'Discard', danger: true }
    if (isWritten && !(await askToConfirm(question))) return
    forget()
    onClose()
  }
  return (
    <Dialog
      title="New meeting"
      width={520}
      onClose={onClose}
      closeOnBackdrop={isEmpty}
      actions={
        <>
          <Button onClick={() => void cancel()}>Cancel</Button>
          <Button tone="primary" type="submit" form="new-meeting" disabled={busy || isEmpty}>
            Keep meeting
          </Button>
        </>
      }
    >
      <form id="new-meeting" onSubmit={(event) => void submit(event)} style={{ display: 'grid', gap: 'var(--space-12)' }}>
        <TextField label="Title" value={written.title} onChange={set('title')} placeholder="Untitled meeting" />
        {recent.length > 0 && (
          <SelectField
            label="From your calendar (optional)"
            value={blockId}
            onChange={setBlockId}
            options={[
              { value: '', label: 'Not booked' },
              ...recent.map(({ id, title, startMs }) => ({ value: id, label: `${title || 'Meeting'} · ${formatFullMoment(startMs)}` })),
            ]}
          />
        )}
        {!blockId && (
          <TextField
            label="When (optional)"
            type="datetime-local"
            value={written.when ?? ''}
            onChange={set('when')}
            hint="Without it: now."
          />
        )}
        <TextArea label="Your notes" rows={4} value={written.notes} onChange={set('notes')} />
        <TextArea
          label="Transcript"
          rows={6}
          value={written.transcript}
          onChange={set('transcript')}
          placeholder="[0:12] Ann: Shall we start?"
          hint="Lines that begin with their time can be searched, and lead from the Brief back to what was said."
          error={error}
        />
      </form>
    </Dialog>
  )
}
