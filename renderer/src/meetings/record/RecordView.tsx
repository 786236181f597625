// One finished meeting: its Brief, what came out of it, who spoke how much, and the transcript beside them.

import { type MouseEvent, useEffect, useMemo, useRef, useState } from 'react'
import type { MeetingRecord } from '../../../../shared/meetings/records.ts'
import { type MeetingCommitment, validateBriefSpans, validateCommitments } from '../../../../shared/meetings/validate.ts'
import { api } from '../../lib/api/index.ts'
import { formatFullMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askForName, askToConfirm } from '../../lib/prompt/prompts.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { useMeetingsStore } from '../meetingsStore.ts'
import { ActionsTab } from './ActionsTab.tsx'
import { AnalyticsTab } from './AnalyticsTab.tsx'
import { BriefTab } from './BriefTab.tsx'
import { type Anchor, anchorsOf, isFiled, itemsOf, speakerOf, statusOf, unfiledOf, yourNotes } from './model.ts'
import { putOnDesk } from './putOnDesk.ts'
import styles from './record.module.css'
import { seriesChoices } from './seriesChoices.ts'
import { TakePlayer } from './TakePlayer.tsx'
import { TranscriptPane } from './TranscriptPane.tsx'
import { transcribeTakes } from './transcribeTakes.ts'
import { useMeetingDetails } from './useMeetingDetails.ts'

type Tab = 'brief' | 'commitments' | 'analytics'
const TAB_KEYS: Readonly<Record<string, Tab>> = { 1: 'brief', 2: 'commitments', 3: 'analytics' }
/** The tab or the list has to be drawn before something in it can be shown. */
const DRAWN_MS = 60

const lengthLabel = (seconds: number) => (seconds < 60 ? `${seconds} s` : `${Math.round(seconds / 60)} min`)
const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || String(fault)
const tell = (text: string) => showNotice({ text, icon: 'error' }, 9000)

interface Props {
  meeting: MeetingRecord
  /** A moment that was asked for. */
  initialSegment: string | null
  onShown: () => void
  onBack: () => void
}

export function RecordView({ meeting, initialSegment, onShown, onBack }: Props) {
  const { id, title } = meeting
  const [details, add] = useMeetingDetails(meeting)
  const segments = useMemo(() => details.segments ?? [], [details.segments])
  const allItems = useWorkItemStore((state) => state.items)
  const items = useMemo(() => itemsOf(allItems, id), [allItems, id])
  const anchors = useMemo(() => anchorsOf(meeting.record?.spans ?? [], items, segments), [meeting.record, items, segments])
  const [tab, setTab] = useState<Tab>('commitments')
  const [speaker, setSpeaker] = useState<string | null>(null)
  const [query, setQuery] = useState('')
  const [selected, setSelected] = useState<string | null>(null)
  const [found, setFound] = useState<readonly MeetingCommitment[] | null>(null)
  const [busy, setBusy] = useState<'brief' | 'commitments' | null>(null)
  const [error, setError] = useState<{ tab: Tab; text: string } | null>(null)
  const [progress, setProgress] = useState<string | null>(null)
  const page = useRef<HTMLDivElement>(null)
  const search = useRef<HTMLInputElement>(null)
  // What is answered after the user has gone to another meeting is for nobody.
  const isHere = useRef(true)
  useEffect(() => {
    isHere.current = true
    return () => {
      isHere.current = false
    }
  }, [])

  const show = (selector: string) =>
    setTimeout(() => page.current?.querySelector(selector)?.scrollIntoView({ block: 'center', behavior: 'smooth' }), DRAWN_MS)
  function jump(segmentId: string) {
    const segment = segments.find((one) => one.id === segmentId)
    if (!segment) return
    if (speaker !== null && speakerOf(segment) !== speaker) setSpeaker(null)
    if (query.trim() && !segment.text.toLowerCase().includes(query.trim().toLowerCase())) setQuery('')
    setSelected(segmentId)
    show(`[data-segment="${CSS.escape(segmentId)}"]`)
  }
  const openAnchor = ({ kind, target }: Anchor) => {
    setTab(kind === 'heard' ? 'brief' : 'commitments')
    show(`[data-${kind === 'heard' ? 'section' : 'item'}="${CSS.escape(target)}"]`)
  }
  const wanted = useRef({ jump, onShown })
  wanted.current = { jump, onShown }
  useEffect(() => {
    if (!initialSegment || !segments.some((segment) => segment.id === initialSegment)) return
    wanted.current.jump(initialSegment)
    wanted.current.onShown()
  }, [initialSegment, segments])

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const { key, target } = event
      if (event.metaKey || event.ctrlKey || event.altKey || event.defaultPrevented) return
      if (target instanceof Element && target.closest('input, textarea, select, [contenteditable]')) return
      if (document.querySelector('[role=dialog][aria-modal=true]')) return
      const next = TAB_KEYS[key]
      if (next) setTab(next)
      else if (key === '/') {
        event.preventDefault()
        search.current?.focus()
      }
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [])

  /** One question to the model at a time; a failure is said where the button stands. */
  async function run(what: 'brief' | 'commitments', work: () => Promise<string | null>) {
    if (busy || !segments.length) return
    setBusy(what)
    setError(null)
    const failure = await work().catch(messageOf)
    if (!isHere.current) return
    setBusy(null)
    if (failure) setError({ tab: what, text: failure })
  }
  const build = (sections: readonly string[]) =>
    run('brief', async () => {
      const lines = segments.map(({ id: segment, startMs, speakerName, text }) => ({ id: segment, startMs, speakerName, text }))
      const answer = await api.meetings.enhanceRecord({ title, notes: yourNotes(meeting), sections, segments: lines })
      if (!answer.ok) return answer.error
      const yours = (meeting.record?.spans ?? []).filter(({ tier }) => tier === 'yours')
      const spans = [...yours, ...validateBriefSpans(answer.spans, segments)]
      await useMeetingsStore.getState().update(id, { record: { spans, generatedAt: Date.now() } })
      return null
    })
  const find = () =>
    run('commitments', async () => {
      const people = new Map(
        segments.flatMap(({ speakerAccountId, speakerName }) => (speakerAccountId ? [[speakerAccountId, speakerName]] : [])),
      )
      const answer = await api.meetings.extractCommitments({
        title,
        startedAt: meeting.createdAt,
        notes: yourNotes(meeting),
        segments: segments.map(({ id: segment, startMs, speakerName, speakerAccountId, text }) => ({
          id: segment,
          startMs,
          speakerName,
          speakerAccountId,
          text,
        })),
        roster: [...people].map(([accountId, name]) => ({ accountId, name })),
      })
      if (!isHere.current) return null
      const own = useAccountStore.getState().account?.id ?? null
      const agreed = answer.ok ? validateCommitments(answer.commitments, segments, own) : []
      setFound(agreed.filter((commitment) => !isFiled(commitment.title, items)))
      return answer.ok ? null : answer.error
    })

  async function transcribe() {
    if (progress !== null) return
    const say = (text: string) => isHere.current && setProgress(text)
    const answer = await transcribeTakes(meeting, say).catch((fault) => ({ ok: false as const, error: messageOf(fault) }))
    if (answer.ok) {
      const { transcript, summary, record } = answer
      await useMeetingsStore.getState().update(id, { transcript, summary, ...(record && { record }) })
    } else tell(`The meeting was not transcribed, and its recording is kept. ${answer.error}`)
    if (!isHere.current) return
    setProgress(null)
    if (!answer.ok) return
    add({ segments: answer.segments })
    setFound(null)
  }
  const exportAs = async (format: 'markdown' | 'json') => {
    const answer = await api.meetings.export(id, format).catch((fault) => ({ ok: false as const, error: messageOf(fault) }))
    if (answer.ok) showNotice({ text: `Saved as ${answer.path}`, icon: 'check_circle' }, 6000)
    else if (answer.error !== 'cancelled') tell(`The meeting could not be exported: ${answer.error}`)
  }
  const remove = async () => {
    const body = details.audio?.present
      ? 'Its transcript and its recording go too. This cannot be undone.'
      : 'Its transcript goes too. This cannot be undone.'
    if (!(await askToConfirm({ title: `Delete “${title}”?`, body, confirmLabel: 'Delete meeting', danger: true }))) return
    await useMeetingsStore
      .getState()
      .remove(id)
      .catch((fault) => tell(`The meeting could not be deleted: ${messageOf(fault)}`))
  }
  const rename = async () => {
    const wanted = (await askForName('Rename meeting', title))?.trim()
    if (!wanted || wanted === title) return
    const name = (to: string) => () => useMeetingsStore.getState().update(id, { title: to })
    await name(wanted)()
      .then(() => recordUndoWithToast({ label: `Rename “${title}”`, toastIcon: 'edit', undo: name(title), redo: name(wanted) }))
      .catch((fault) => tell(`The meeting could not be renamed: ${messageOf(fault)}`))
  }
  // Its desk may have been deleted since.
  const desk = useNodeStore(({ nodes }) => nodes.find((node) => node.id === meeting.deskNodeId)?.id)
  const openDesk = async () => {
    const made = desk ?? (await putOnDesk(meeting).catch((fault) => tell(`The desk could not be made: ${messageOf(fault)}`)))
    if (made) openDeskById(made)
  }
  const { audio } = details
  const keep = async () => {
    if (audio && (await api.meetings.keepAudio(id, !audio.kept).catch(() => false))) add({ audio: { ...audio, kept: !audio.kept } })
    else tell('This could not be changed.')
  }
  const menu = async ({ currentTarget }: MouseEvent) => {
    const series = await seriesChoices(meeting.seriesId)
    openMenu(currentTarget, [
      { label: 'Rename…', icon: 'edit', onClick: rename },
      { label: 'Export as Markdown…', icon: 'download', onClick: () => exportAs('markdown') },
      { label: 'Export as JSON…', icon: 'data_object', onClick: () => exportAs('json') },
      ...(audio?.present
        ? [
            { separator: true as const },
            { label: 'Keep the recording', icon: 'bookmark', checked: audio.kept, onClick: keep },
            { label: 'Show the recording in its folder', icon: 'folder_open', onClick: () => api.meetings.revealAudio(id) },
          ]
        : []),
      ...series,
      { separator: true },
      { label: 'Delete meeting…', icon: 'delete', danger: true, onClick: remove },
    ])
  }

  const count = items.length + (found?.length ?? 0) + unfiledOf(meeting.actionItems, items).length
  const failure = error?.tab === tab ? error.text : null
  const { durationSec, createdAt } = meeting
  return (
    <div ref={page} className={styles.record} data-testid="meeting-record">
      <header className={styles.head}>
        <IconButton icon="arrow_back" label="All meetings" onClick={onBack} />
        <div>
          <h1>{title}</h1>
          <p>
            {formatFullMoment(createdAt)}
            {durationSec !== null && ` · ${lengthLabel(durationSec)}`}
          </p>
        </div>
        {details.segments && <Chip>{statusOf(meeting, segments, audio?.present === true)}</Chip>}
        <span className={styles.space} />
        {progress !== null && (
          <span className={styles.quiet} role="status">
            {progress}
          </span>
        )}
        {audio?.present && progress === null && (
          <Button icon="graphic_eq" onClick={() => void transcribe()}>
            {segments.length ? 'Re-transcribe' : 'Transcribe'}
          </Button>
        )}
        <Button icon="desk" onClick={() => void openDesk()}>
          {desk ? 'Open desk' : 'Make a desk'}
        </Button>
        <IconButton icon="more_horiz" label="More" onClick={(event) => void menu(event)} />
      </header>
      <div className={styles.columns}>
        <section className={styles.main}>
          <Tabs<Tab>
            label="About this meeting"
            value={tab}
            onChange={setTab}
            options={[
              { value: 'brief', label: 'Overview' },
              { value: 'commitments', label: count ? `Action items ${count}` : 'Action items' },
              { value: 'analytics', label: 'Analytics' },
            ]}
          />
          <div className={styles.tab}>
            <h2 className="visually-hidden">About this meeting</h2>
            {tab === 'brief' && (
              <BriefTab
                meeting={meeting}
                canBuild={segments.length > 0}
                busy={busy === 'brief'}
                error={failure}
                onBuild={(sections) => void build(sections)}
                onJump={jump}
              />
            )}
            {tab === 'commitments' && (
              <ActionsTab
                {...{ meeting, segments, items, found }}
                prep={details.prep}
                busy={busy === 'commitments'}
                error={failure}
                onFind={() => void find()}
                onFiled={() => setFound(null)}
                onJump={jump}
              />
            )}
            {tab === 'analytics' && <AnalyticsTab segments={segments} />}
          </div>
        </section>
        {details.segments && (
          <TranscriptPane
            {...{ segments, durationSec, anchors, speaker, query, selected, search }}
            text={meeting.transcript}
            recording={audio?.present && <TakePlayer meetingId={id} />}
            onSpeaker={setSpeaker}
            onQuery={setQuery}
            onSelect={setSelected}
            onJump={jump}
            onAnchor={openAnchor}
          />
        )}
      </div>
    </div>
  )
}
