// The user's time: days, months and years, the planner above them and the open items beside them.
import { type SyntheticEvent, useEffect, useMemo, useRef, useState } from 'react'
import { listPlannableItems } from '../../../shared/planner/place.ts'
import type { TimeBlock } from '../../../shared/records/timeBlock.ts'
import { addDays, startOfDay } from '../../../shared/workItems/due.ts'
import { rankInList } from '../../../shared/workItems/items.ts'
import { useNow } from '../focusLists/index.ts'
import { api } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Segmented, Tabs } from '../lib/kit/Tabs.tsx'
import { claimBlockRange, useTimeBlockStore } from '../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import type { View, ViewKinds } from '../lib/view/views.ts'
import { CalendarAccountsSettings } from './accounts/CalendarAccountsSettings.tsx'
import { BlockEditorDialog, type EditorRequest } from './booking/BlockEditorDialog.tsx'
import styles from './CalendarScreen.module.css'
import { deleteBlock, orSay } from './grid/blockActions.ts'
import { snapTime } from './grid/geometry.ts'
import { WeekTimeGrid } from './grid/WeekTimeGrid.tsx'
import { importCalendarFiles } from './importFile.ts'
import { type CalendarMode, readMode, titleOf, writeMode } from './mode.ts'
import { addMonths, startOfMonth, startOfWeek } from './overview/diary.ts'
import { MonthView } from './overview/MonthView.tsx'
import { YearView } from './overview/YearView.tsx'
import { BacklogRail } from './planner/BacklogRail.tsx'
import { IntentBox } from './planner/IntentBox.tsx'
import { PlannerSettingsForm } from './planner/PlannerSettingsForm.tsx'
import { isSlipped, usePlanner } from './planner/planner.ts'
import { ReviewList } from './planner/ReviewList.tsx'

/** As long as a double click may take. */
const DOUBLE_MS = 500
const MODES = [
  { value: 'day', label: 'Day' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'year', label: 'Year' },
] as const satisfies { value: CalendarMode; label: string }[]
const SETTINGS = [
  { value: 'calendars', label: 'Calendars' },
  { value: 'planning', label: 'Planning' },
] as const

/** The day that each visit was left at: "Back" leads there again. */
const leftAt = new WeakMap<View, number>()

export default function CalendarScreen({ day: asked }: ViewKinds['calendar']) {
  const now = useNow()
  const [mode, setMode] = useState(readMode)
  const view = useViewStore((state) => state.view)
  const sought = view.kind === 'calendar' ? view : null
  /** The day that is looked at, also inside a week or month. */
  const [day, setDay] = useState(() => leftAt.get(view) ?? startOfDay(asked ?? Date.now()))
  /** The moment that was asked for last, here or elsewhere. */
  const [moment, setMoment] = useState<{ day?: number } | null>(sought)
  // Asked for once more it is a new view of the same day, which may be out of sight by now.
  useEffect(() => {
    setMoment(sought)
    if (sought?.day === undefined || leftAt.has(sought)) return
    setDay(startOfDay(sought.day))
    setMode((before) => (before === 'year' ? 'week' : before))
  }, [sought])
  useEffect(() => {
    if (sought) leftAt.set(sought, day)
  }, [sought, day])
  const [holding, setHolding] = useState(false)
  const [settings, setSettings] = useState<(typeof SETTINGS)[number]['value'] | null>(null)
  const [editor, setEditor] = useState<EditorRequest | null>(null)
  const proposals = usePlanner((state) => state.proposals)
  const blocks = useTimeBlockStore((state) => state.blocks)
  const items = useWorkItemStore((state) => state.items)
  const waiting = useMemo(
    () =>
      listPlannableItems(items, now)
        .map((item) => ({ item, score: rankInList(item, now) }))
        .sort((a, b) => b.score - a.score)
        .map(({ item }) => item),
    [items, now],
  )
  // Whatever days are shown: what slipped last week is waiting for a time, and what is booked isn't, however far ahead.
  const today = startOfDay(now)
  const openedOn = useRef(today)
  useEffect(() => {
    // Left open over night on that day, it shows the next one in the morning.
    const before = openedOn.current
    openedOn.current = today
    setDay((shown) => (shown === before ? today : shown))
  }, [today])
  useEffect(() => claimBlockRange(addDays(today, -7), addDays(today, 1)), [today])
  const [onCalendar, setOnCalendar] = useState<ReadonlySet<string>>(new Set())
  // biome-ignore lint/correctness/useExhaustiveDependencies: it changes with the blocks, and as they end
  useEffect(() => {
    api.timeBlocks.planned().then(
      (ids) => setOnCalendar(new Set(ids)),
      (error) => console.error('[calendar]', error),
    )
  }, [blocks, now])
  // Of the days that are planned anew: those that are looked at may lie further back.
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is finished has not slipped
  const slipped = useMemo(
    () => blocks.filter((block) => block.startMs >= addDays(today, -7) && isSlipped(block, now)).length,
    [blocks, today, now, items],
  )

  const show = (next: CalendarMode, at = day) => {
    writeMode(next)
    setMode(next)
    setDay(startOfDay(at))
    setMoment({ day: at })
  }
  /** Many press a day twice: the second press means nothing to what the first one has opened in its place. */
  const opened = useRef<{ mode: CalendarMode; time: number } | null>(null)
  const open = (next: CalendarMode, at: number) => {
    opened.current = { mode: next, time: performance.now() }
    show(next, at)
  }
  const skipSecondPress = (event: SyntheticEvent) => {
    if (opened.current?.mode === mode && performance.now() - opened.current.time < DOUBLE_MS) event.stopPropagation()
  }
  const step = (by: 1 | -1) => {
    if (mode === 'year') setDay(addMonths(day, 12 * by))
    else setDay(mode === 'month' ? addMonths(day, by) : addDays(day, mode === 'week' ? 7 * by : by))
  }
  // The proposals are shown where they are.
  const first = proposals?.length ? Math.min(...proposals.map(({ startMs }) => startMs)) : null
  useEffect(() => {
    if (first === null) return
    setDay(startOfDay(first))
    setMode((before) => (before === 'month' || before === 'year' ? 'week' : before))
  }, [first])

  /** A block that is put back on the list leaves the calendar. Time that stands for no task is deleted by that. */
  const takeBack = (block: TimeBlock, x: number, y: number): boolean => {
    if (!document.elementFromPoint(x, y)?.closest('[data-backlog]')) return false
    if (block.taskId) void orSay(useTimeBlockStore.getState().remove(block.id), 'This block could not be taken off the calendar.')
    else void deleteBlock(block)
    return true
  }
  const isGrid = mode === 'day' || mode === 'week'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a file can be chosen under "Calendars and planning" too
    <div
      className={styles.page}
      onDragOver={(event) => event.dataTransfer.types.includes('Files') && event.preventDefault()}
      onDrop={(event) => {
        const files = [...event.dataTransfer.files]
        if (!files.length) return
        event.preventDefault()
        void importCalendarFiles(files)
      }}
    >
      <header className={styles.head}>
        <h1>{titleOf(mode, day)}</h1>
        <Button onClick={() => setDay(startOfDay(Date.now()))}>Today</Button>
        <div>
          <IconButton icon="chevron_left" label={`Previous ${mode}`} onClick={() => step(-1)} />
          <IconButton icon="chevron_right" label={`Next ${mode}`} onClick={() => step(1)} />
        </div>
        <span />
        <Segmented label="View" value={mode} options={MODES} onChange={(next) => show(next)} />
        <Button icon="add" onClick={() => setEditor({ startMs: nextHour(day, now) })}>
          Book time
        </Button>
        <IconButton icon="tune" label="Calendars and planning" onClick={() => setSettings('calendars')} />
      </header>
      {/* Whoever looks back at a day that is over plans today. */}
      <IntentBox day={Math.max(day, today)} slipped={slipped} />
      <div className={styles.body} onPointerDownCapture={skipSecondPress} onClickCapture={skipSecondPress}>
        {isGrid && (
          <>
            <WeekTimeGrid
              fill
              weekStart={mode === 'week' ? startOfWeek(day) : day}
              days={mode === 'week' ? 7 : 1}
              ghosts={proposals ?? undefined}
              sought={moment}
              onGhostRemove={(itemId) => {
                const row = proposals?.find((one) => one.itemId === itemId)
                if (row) usePlanner.getState().drop(row.id)
              }}
              onBlockDragActive={setHolding}
              onBlockDragOut={takeBack}
            />
            {proposals ? (
              <ReviewList rows={proposals} className={styles.review} />
            ) : (
              <BacklogRail items={waiting} onCalendar={onCalendar} now={now} receiving={holding} />
            )}
          </>
        )}
        {mode === 'month' && <MonthView month={startOfMonth(day)} now={now} onOpenDay={(at) => open('day', at)} />}
        {mode === 'year' && (
          <YearView
            year={new Date(day).getFullYear()}
            now={now}
            onOpenDay={(at) => open('day', at)}
            onOpenMonth={(at) => open('month', at)}
          />
        )}
      </div>
      {editor && <BlockEditorDialog request={editor} onClose={() => setEditor(null)} />}
      {settings && (
        <Dialog
          title="Calendars and planning"
          width={640}
          onClose={() => setSettings(null)}
          actions={<Button onClick={() => setSettings(null)}>Done</Button>}
        >
          <Tabs label="Settings" value={settings} options={SETTINGS} onChange={setSettings} className={styles.tabs} />
          {settings === 'calendars' ? <CalendarAccountsSettings /> : <PlannerSettingsForm />}
        </Dialog>
      )}
    </div>
  )
}

/** The next full quarter today; nine o'clock on another day. */
function nextHour(day: number, now: number): number {
  return day === startOfDay(now) ? snapTime(now + 15 * 60_000) : new Date(day).setHours(9, 0, 0, 0)
}
