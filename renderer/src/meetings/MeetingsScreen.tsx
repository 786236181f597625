// All meetings, the newest first, and the one that is open.

import { useEffect, useState } from 'react'
import { formatElapsed, type MeetingRecord, type SegmentHit } from '../../../shared/meetings/records.ts'
import { api } from '../lib/api/index.ts'
import { formatDayOfWeek } from '../lib/dates.ts'
import { Button } from '../lib/kit/Button.tsx'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { Skeleton } from '../lib/kit/Skeleton.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { findWords } from '../lib/page/FindField.tsx'
import { PageHeader } from '../lib/page/PageHeader.tsx'
import { launchMeeting } from './launch/launch.ts'
import styles from './MeetingsScreen.module.css'
import { useMeetingsStore } from './meetingsStore.ts'
import { openMessageRecorder } from './message/recorderStore.ts'
import { NewMeetingDialog } from './NewMeetingDialog.tsx'
import { RecordView } from './record/RecordView.tsx'
import { startQuickRecording, useMeetingCaptureStore } from './recording.ts'
import { MeetingRoomView } from './room/MeetingRoomView.tsx'
import { useMeetingRoomStore } from './room/roomStore.ts'

const TYPING_MS = 200

const about = ({ createdAt, durationSec }: MeetingRecord) =>
  [formatDayOfWeek(createdAt), durationSec !== null && (durationSec < 60 ? `${durationSec} s` : `${Math.round(durationSec / 60)} min`)]
    .filter(Boolean)
    .join(' · ')

/** null while nothing is looked for. */
function useSpoken(query: string): readonly SegmentHit[] | 'failed' | null {
  const [hits, setHits] = useState<readonly SegmentHit[] | 'failed' | null>(null)
  const wanted = query.trim()
  useEffect(() => {
    if (!wanted) return setHits(null)
    let isWanted = true
    const timer = setTimeout(async () => {
      const found = await api.meetings.searchSegments(wanted).catch(() => 'failed' as const)
      if (isWanted) setHits(found)
    }, TYPING_MS)
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [wanted])
  return hits
}

function MeetingList({ meetings }: { meetings: readonly MeetingRecord[] }) {
  const [query, setQuery] = useState('')
  const [adding, setAdding] = useState(false)
  const isRecording = useMeetingCaptureStore(({ status }) => status !== 'idle')
  const hits = useSpoken(query)
  const open = (id: string, segmentId: string | null = null) => useMeetingsStore.setState({ open: { id, segmentId } })
  const isSought = findWords(query)
  const named = meetings.filter(({ title }) => isSought(title))
  const record = (
    <Button key="record" icon="mic" disabled={isRecording} onClick={() => void startQuickRecording()}>
      Record
    </Button>
  )
  const add = (
    <Button key="add" icon="add" onClick={() => setAdding(true)}>
      Add a past one
    </Button>
  )
  const message = <IconButton icon="voice_chat" label="Send a recorded message" onClick={openMessageRecorder} />
  const meet = (
    <Button key="meet" tone="primary" icon="videocam" disabled={isRecording} onClick={() => void launchMeeting()}>
      Meet now
    </Button>
  )
  return (
    <div className={styles.page} data-testid="meetings-screen">
      <PageHeader
        title="OmbrixCall"
        subtitle="What was said and agreed."
        actions={
          <>
            {message}
            {meetings.length > 0 && [record, add, meet]}
          </>
        }
      />
      {!meetings.length && (
        <EmptyState
          icon="video_call"
          title="No recorded meetings yet"
          className={styles.empty}
          action={
            <div className={styles.line}>
              {record}
              {add}
              {meet}
            </div>
          }
        >
          Meet others here, record a talk with your microphone, or keep the notes of a meeting that took place elsewhere. What you write in
          a meeting that nobody records is in Files, under Meetings.
        </EmptyState>
      )}
      {meetings.length > 0 && (
        <>
          <div className={styles.controls}>
            <input
              type="search"
              className="zv-field"
              aria-label="Search meetings"
              placeholder="Search what was said"
              value={query}
              onChange={(event) => setQuery(event.target.value)}
            />
          </div>
          {named.length > 0 && (
            <div className={styles.paper}>
              {named.map((meeting) => (
                <Row
                  key={meeting.id}
                  icon="video_call"
                  tone="emerald"
                  label={meeting.title}
                  detail={about(meeting)}
                  onClick={() => open(meeting.id)}
                />
              ))}
            </div>
          )}
          {hits === 'failed' && <p role="alert">What was said could not be searched. Change a word to try it again.</p>}
          {hits && hits !== 'failed' && hits.length > 0 && (
            <>
              <h2 className={styles.said}>Said in meetings</h2>
              <div className={styles.paper}>
                {hits.map(({ segmentId, meetingId, meetingTitle, speakerName, startMs, text }) => (
                  <Row
                    key={segmentId}
                    icon="format_quote"
                    label={text}
                    detail={`${speakerName || 'Speaker'} · ${meetingTitle} · ${formatElapsed(startMs)}`}
                    onClick={() => open(meetingId, segmentId)}
                  />
                ))}
              </div>
            </>
          )}
          {hits?.length === 0 && !named.length && <p className={styles.quiet}>Nothing was found. Try another word.</p>}
        </>
      )}
      {adding && (
        <NewMeetingDialog
          onClose={() => setAdding(false)}
          onMade={({ id }) => {
            setAdding(false)
            open(id)
          }}
        />
      )}
    </div>
  )
}

export default function MeetingsScreen() {
  const isInRoom = useMeetingRoomStore(({ status }) => status !== 'idle')
  return isInRoom ? <MeetingRoomView /> : <Records />
}

function Records() {
  const { meetings, loaded, open, load } = useMeetingsStore()
  const [error, setError] = useState(false)
  // A meeting may lie in another organisation, to which a link still leads.
  const [elsewhere, setElsewhere] = useState<MeetingRecord | null>(null)
  useEffect(() => {
    load().catch(() => setError(true))
  }, [load])
  const id = open?.id ?? null
  const listed = meetings.find((meeting) => meeting.id === id)
  const isMissing = loaded && id !== null && !listed
  useEffect(() => {
    if (!isMissing || !id) return
    let isWanted = true
    void api.meetings
      .get(id)
      .catch(() => null)
      .then((found) => {
        if (!isWanted) return
        setElsewhere(found)
        if (found) return
        useMeetingsStore.setState({ open: null })
        showNotice({ text: 'This meeting is not here any more.', icon: 'info' }, 8000)
      })
    return () => {
      isWanted = false
    }
  }, [isMissing, id])

  const shown = listed ?? (elsewhere?.id === id ? elsewhere : null)
  if (error && !loaded) {
    return (
      <EmptyState icon="error" title="The meetings could not be read" className={styles.empty}>
        They are still on this computer. Open this screen again in a moment.
      </EmptyState>
    )
  }
  if (!loaded) return <Skeleton className={styles.page} lines={5} />
  if (!shown) return <MeetingList meetings={meetings} />
  return (
    <RecordView
      key={shown.id}
      meeting={shown}
      initialSegment={open?.segmentId ?? null}
      onShown={() => useMeetingsStore.setState({ open: { id: shown.id, segmentId: null } })}
      onBack={() => useMeetingsStore.setState({ open: null })}
    />
  )
}
