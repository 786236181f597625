// Turns the user's words into proposed blocks, and proposals into booked time. Nothing is written before the user accepts.

import type { SetStateAction } from 'react'
import { parseBookingText } from '../../../../shared/bookingText.ts'
import { counted } from '../../../../shared/counted.ts'
import { atMinute, nextDay, type PlannedTime } from '../../../../shared/planner/freeTime.ts'
import {
  asksForWeek,
  leavesHourOpen,
  parseDeadline,
  parseMoveRequest,
  parseTargetDay,
  parseTimeWindow,
  readLength,
  topicOf,
} from '../../../../shared/planner/intent.ts'
import {
  hasItsHour,
  listPlannableItems,
  type PlaceOptions,
  type PlanGhost,
  placeItemsInWindows,
  placeOnDays,
  reorderKeepingSlots,
  spreadAcrossWeek,
} from '../../../../shared/planner/place.ts'
import type { PlannerSettings } from '../../../../shared/planner/settings.ts'
import type { ExternalEvent } from '../../../../shared/records/calendar.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { blockEnd, type TimeBlock } from '../../../../shared/records/timeBlock.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { addDays, calendarDaysBetween, parseDueValue, resolveDueInfo, startOfDay } from '../../../../shared/workItems/due.ts'
import { taskAsWorkItem } from '../../../../shared/workItems/items.ts'
import { parseMentions } from '../../../../shared/workItems/mentions.ts'
import { isTerminalWorkItemState } from '../../../../shared/workItems/states.ts'
import { parseTags } from '../../../../shared/workItems/tags.ts'
import { api } from '../../lib/api/index.ts'
import { formatWeekday } from '../../lib/dates.ts'
import { daysOfEvent } from '../../lib/daysOfEvent.ts'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useExternalCalendarsStore } from '../../lib/stores/calendars.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordUndoWithToast, useUndoStore } from '../../lib/undo/undo.ts'
import { whenOf } from '../booking/booking.ts'
import { getPlannerSettings } from './settings.ts'

export interface PlanRow extends PlanGhost {
  id: string
}
interface Move {
  block: TimeBlock
  itemId: string
}
interface PlannerState {
  /** What is typed. */
  intent: string
  busy: boolean
  note: string | null
  /** The words named something, and no open item is about it. */
  noMatch: boolean
  /** What the words named, as the title of a new item. */
  newItem: string | null
  /** What the words named together with a time of day. */
  booking: { title: string; startMs: number; durationMin: number } | null
  proposals: readonly PlanRow[] | null
  moves: readonly Move[] | null
  lastIntent: string
  plan(intent: string, day: number): Promise<void>
  /** Enter: plans the words, and pressed again does what was offered for them. */
  answer(day: number): Promise<void>
  /** Adds what the last words named as an item, and plans that. */
  planNewItem(day: number): Promise<void>
  /** Books what the last words named, at the time they named. */
  book(): Promise<void>
  replan(day: number): Promise<void>
  accept(): Promise<void>
  discard(): void
  change(id: string, part: Partial<Pick<PlanRow, 'startMs' | 'durationMin'>>): void
  drop(id: string): void
  reorder(movedId: string, targetId: string, position: 'before' | 'after'): void
}

const MINUTE = 60_000
const NOTHING = { note: null, noMatch: false, newItem: null, booking: null, proposals: null, moves: null }

interface Booked {
  blocks: TimeBlock[]
  /** Blocks and what other calendars hold. */
  all: PlannedTime[]
  /** Holidays and the like, by their midnight. */
  daysOff: ReadonlyMap<number, string>
}

const OFF =
  /\b(holidays?|vacation|days? off|out of office|bank holiday|feiertage?|urlaub|frei|jours? f[eé]ri[eé]s?|cong[eé]s?|feriados?|festivos?|ferie)\b/i
/** Whole days that say so, or that come from a calendar of such days. */
function readDaysOff(events: readonly ExternalEvent[]): Map<number, string> {
  const names = new Map(useExternalCalendarsStore.getState().calendars.map(({ id, name }) => [id, name]))
  const found = new Map<number, string>()
  for (const event of events) {
    if (!event.allDay || !(OFF.test(event.title) || OFF.test(names.get(event.calendarId) ?? ''))) continue
    for (const day of daysOfEvent(event)) found.set(day, event.title)
  }
  return found
}

const eventAsTime = ({ startMs, endMs, attendees, conferenceUrl }: ExternalEvent): PlannedTime => ({
  startMs,
  durationMin: (endMs - startMs) / MINUTE,
  status: 'planned',
  meeting: attendees.length || conferenceUrl ? {} : null,
  taskId: null,
})

/** From a week back, where something may have slipped, to the end of the working week after the day. */
async function readBooked(day: number, now: number): Promise<Booked> {
  const [from, to] = [addDays(startOfDay(Math.min(day, now)), -7), addDays(Math.max(day, now), 15)]
  const [blocks, events] = await Promise.all([
    api.timeBlocks.list(from, to),
    api.externalCalendars.listEvents(from, to).catch((): ExternalEvent[] => []),
  ])
  const busy = events.filter(({ allDay, selfResponse }) => !allDay && selfResponse !== 'declined')
  return { blocks, all: [...blocks, ...busy.map(eventAsTime)], daysOff: readDaysOff(events) }
}

const itemIdsOf = (blocks: readonly TimeBlock[]) => [...new Set(blocks.flatMap(({ taskId }) => taskId ?? []))]
export const isSlipped = (block: TimeBlock, now: number): boolean =>
  block.status === 'planned' && blockEnd(block) < now && block.taskId !== null && !block.meeting && !isFinished(block.taskId)

/** Whether a task of Focus is closed, or a desk done. */
export function isFinished(id: string): boolean {
  const item = useWorkItemStore.getState().items.find((one) => one.id === id)
  if (item) return isTerminalWorkItemState(item.workItemState)
  return useNodeStore.getState().nodes.find((node) => node.id === id)?.status === 'done'
}

const deskTitles = () => new Map(useNodeStore.getState().nodes.map(({ id, title }) => [id, title]))

/** The items of Focus, and the desks and tasks of plans that are due by that day. */
function workBy(day: number): WorkItem[] {
  const { items } = useWorkItemStore.getState()
  const known = new Set(items.map(({ id }) => id))
  const isOpen = ({ kind, archived, status }: Node) => kind === 'task' && !archived && status !== 'done' && status !== 'parked'
  const isDue = ({ dueDate }: Node) => (resolveDueInfo(dueDate, day)?.days ?? 1) <= 0
  const due = useNodeStore.getState().nodes.filter((node) => isOpen(node) && isDue(node) && !known.has(node.id))
  return [...items, ...due.map(taskAsWorkItem)]
}

interface Plan {
  found: readonly PlanGhost[]
  note: string
  moves?: readonly Move[]
  noMatch?: boolean
}

/** After its last hour today means tomorrow. */
function resolveDay(day: number, settings: PlannerSettings, now: number): { day: number; rolled: boolean } {
  const rolled = day === startOfDay(now) && now >= atMinute(day, settings.dayEndMin)
  return { day: rolled ? nextDay(day) : day, rolled }
}

function planMove(
  targets: readonly number[],
  settings: PlannerSettings,
  items: readonly WorkItem[],
  booked: Booked,
  day: number,
  now: number,
): Plan {
  const today = startOfDay(now)
  const on = (which: number) => booked.blocks.filter(({ startMs, status }) => status === 'planned' && startOfDay(startMs) === which)
  const movable = on(today).filter(({ meeting, locked, taskId }) => !meeting && !locked && taskId)
  const fixed = on(day).filter(({ meeting, locked, startMs }) => (meeting || locked) && startMs > now).length
  if (!movable.length) {
    const left = 'Nothing left today that I can move — what remains is meetings or pinned blocks, and those need you.'
    return { found: [], note: fixed ? left : 'Nothing left on today to move.' }
  }
  const ids = itemIdsOf(movable)
  // What is moved is on the calendar already, which must not keep it from being placed.
  const found = placeOnDays(items, booked.all, settings, targets, now, { onlyItemIds: ids, deskTitles: deskTitles(), source: 'intent' })
  if (!found.length) return { found, note: 'Those days have no room in the working window — nothing moved.' }
  const placed = new Set(found.map(({ itemId }) => itemId))
  const days = targets.map((target) => (calendarDaysBetween(now, target) === 1 ? 'tomorrow' : formatWeekday(target))).join(' + ')
  const rest = ids.length - placed.size
  return {
    found,
    moves: movable.flatMap((block) => (block.taskId && placed.has(block.taskId) ? { block, itemId: block.taskId } : [])),
    note: [
      `Moving ${placed.size} of today’s blocks — ${days}. Accepting removes them from today.`,
      fixed && 'Meetings and pinned blocks stay put — those need you.',
      rest && `${rest} didn’t fit and ${rest === 1 ? 'stays' : 'stay'} on today.`,
    ]
      .filter(Boolean)
      .join(' '),
  }
}

async function planIntent(intent: string, selectedDay: number, now: number, only?: readonly string[]): Promise<Plan> {
  const usual = { ...getPlannerSettings() }
  const length = readLength(intent)?.minutes
  if (length) Object.assign(usual, { defaultBlockMin: length, maxSessionMin: Math.max(length, usual.maxSessionMin) })
  const window = parseTimeWindow(intent, usual)
  const settings = window ? { ...usual, dayStartMin: window.startMin, dayEndMin: window.endMin } : usual
  const named = parseTargetDay(intent, now)
  const { day, rolled } = resolveDay(named ?? selectedDay, settings, now)
  const spread = asksForWeek(intent)
  const booked = await readBooked(day, now)
  const items = workBy(day)
  const targets = parseMoveRequest(intent, now)
  if (targets) return planMove(targets, settings, items, booked, selectedDay, now)

  const meets = booked.blocks.some(({ meeting, status, startMs }) => meeting && status === 'planned' && startOfDay(startMs) === day)
  const off = booked.daysOff.get(day)
  const run = [
    rolled
      ? 'Today’s working window has closed — this plans tomorrow instead.'
      : named !== null && named !== selectedDay && `Planning ${formatWeekday(day)}.`,
    off && !spread && `${formatWeekday(day)} is marked “${off}”.`,
    window && `Keeping it to ${window.label}.`,
    spread && 'Spreading across the week.',
    meets && settings.meetingBufferMin > 0 && `Kept ${settings.meetingBufferMin} min clear around your meetings.`,
  ]
    .filter(Boolean)
    .join(' ')
  const place = (options: PlaceOptions, on = day) =>
    (spread ? spreadAcrossWeek : placeItemsInWindows)(items, booked.all, settings, on, now, {
      ...{ deskTitles: deskTitles(), daysOff: booked.daysOff },
      ...options,
    })
  /** What is left of today may be too short for anything: then the next working day is better than nothing. */
  const placeOrNext = (options: PlaceOptions, note: string): Plan => {
    const found = place(options)
    if (found.length || spread || named !== null || day !== startOfDay(now)) return { found, note: withDue(note, found, items) }
    const next = nextWorkingDay(day, booked.daysOff)
    const later = place(options, next)
    const when = calendarDaysBetween(now, next) === 1 ? 'tomorrow' : formatWeekday(next)
    return { found: later, note: later.length ? withDue(`Today has no room left — this plans ${when} instead.`, later, items) : note }
  }

  if (only) return placeOrNext({ onlyItemIds: only, source: 'intent' }, run)
  const placedIds = new Set(await api.timeBlocks.planned())
  if (!topicOf(intent)) return placeOrNext({ placedIds }, run)
  const titles = deskTitles()
  const candidates = listPlannableItems(items, Math.max(now, atMinute(day, settings.dayStartMin)))
    .filter(({ id }) => !placedIds.has(id))
    .map((item) => {
      const { id, title, tags, mentions, parentId } = item
      const context = [...parseTags(tags), ...parseMentions(mentions).map((one) => one.title), titles.get(parentId ?? '')]
      // To ask for the work on a desk is not to ask for its appointments.
      return { id, title, context: hasItsHour(item, now) ? '' : context.filter(Boolean).join(', ') }
    })
  const chosen = await api.workItems.planSelect(intent, candidates)
  if (!chosen.ids.length) return { found: [], note: chosen.note ?? 'No open items match that.', noMatch: true }
  return placeOrNext({ onlyItemIds: chosen.ids, source: 'intent' }, [chosen.note, run].filter(Boolean).join(' — '))
}

function nextWorkingDay(day: number, daysOff: ReadonlyMap<number, string>): number {
  let next = nextDay(day)
  for (let tried = 0; tried < 14 && ([0, 6].includes(new Date(next).getDay()) || daysOff.has(next)); tried++) next = nextDay(next)
  return next
}

/** Time after its due day is offered with a word about it. */
function withDue(note: string, found: readonly PlanGhost[], items: readonly WorkItem[]): string {
  const late = found.filter(({ itemId, startMs }) => {
    const due = parseDueValue(items.find(({ id }) => id === itemId)?.dueAt)
    return due && startOfDay(due.ms) < startOfDay(startMs) && startOfDay(due.ms) >= startOfDay(Date.now())
  })
  const [first] = late
  if (!first) return note
  const what = late.length === 1 ? `“${first.title}” is` : `${late.length} of them are`
  return [note, `${what} due before that.`].filter(Boolean).join(' ')
}

/** "Dentist Monday at 9 for 45 min" is no work to find room for. */
function readBooking(intent: string, now: number): PlannerState['booking'] {
  const { cleaned, start, durationMin } = parseBookingText(intent, [], true, now)
  const title = cleaned.trim()
  if (!start || !title) return null
  const today = startOfDay(now)
  const day = start.day ?? (atMinute(today, start.minute) > now ? today : nextDay(today))
  const startMs = atMinute(day, start.minute)
  return {
    title: title.charAt(0).toUpperCase() + title.slice(1),
    startMs,
    durationMin: durationMin ?? getPlannerSettings().defaultBlockMin,
  }
}

export const usePlanner = createWindowStore<PlannerState>((set, get) => {
  let rows = 0
  const show = ({ found, note, moves, noMatch }: Plan) =>
    set({
      proposals: found.length ? found.map((ghost) => ({ ...ghost, id: `row-${++rows}` })) : null,
      note: note || null,
      moves: moves ?? null,
      noMatch: noMatch ?? false,
    })
  /** One at a time, and a failure says so. */
  const run = async (work: () => Promise<void>) => {
    if (get().busy) return
    set({ ...NOTHING, busy: true })
    try {
      await work()
    } catch (error) {
      console.error('[calendar]', error)
      set({ note: 'The plan could not be made. Nothing was changed; try again.' })
    } finally {
      set({ busy: false })
    }
  }
  const setIntent = (next: SetStateAction<string>) => set(({ intent }) => ({ intent: typeof next === 'function' ? next(intent) : next }))
  const planned = (plan: Plan) => {
    if (plan.found.length || plan.noMatch || plan.moves) return show(plan)
    const nothing = 'Nothing to place — the day is full, or everything left is waiting on someone else.'
    show({ ...plan, note: plan.note ? `${plan.note} Still nothing fit — the queue may be empty or waiting on others.` : nothing })
  }
  return {
    intent: '',
    busy: false,
    lastIntent: '',
    ...NOTHING,
    plan: (intent, day) =>
      run(async () => {
        const now = Date.now()
        const plan = await planIntent(intent, day, now)
        if (parseMoveRequest(intent, now)) return show(plan)
        const topic = topicOf(intent)
        // Whoever says half past three means it, also where the words fit an open item.
        const booking = topic && !leavesHourOpen(intent) ? readBooking(intent, now) : null
        if (booking) {
          const { startMs, durationMin } = booking
          planned({ ...plan, found: plan.found.slice(0, 1).map((ghost) => ({ ...ghost, startMs, durationMin })) })
          return set({ booking, note: null, lastIntent: intent })
        }
        planned(plan)
        const title = topic && topic.charAt(0).toUpperCase() + topic.slice(1)
        const isKnown = plan.found.some((ghost) => ghost.title.toLowerCase() === title.toLowerCase())
        set({ lastIntent: intent, newItem: title && !isKnown ? title : null })
      }),
    answer(day) {
      const { intent, lastIntent, booking, newItem, proposals, plan, planNewItem, book, accept } = get()
      const isOffered = intent.trim() === lastIntent
      // An open item may only sound like what was typed.
      const isItem = proposals?.some(({ title }) => title.toLowerCase() === booking?.title.toLowerCase())
      if (isOffered && booking) return isItem ? accept() : book()
      return isOffered && newItem && !proposals ? planNewItem(day) : plan(intent.trim(), day)
    },
    async planNewItem(day) {
      const { newItem, lastIntent } = get()
      if (!newItem) return
      await run(async () => {
        // Whoever books none of the plan still finds here what was typed, and by when it is wanted.
        const item = await useWorkItemStore.getState().create({
          title: newItem,
          notes: lastIntent.toLowerCase() === newItem.toLowerCase() ? null : lastIntent,
          dueAt: parseDeadline(lastIntent, Date.now()),
          intentClass: 'to_do',
          wiOrigin: 'human',
        })
        planned(await planIntent(lastIntent, day, Date.now(), [item.id]))
      })
    },
    async book() {
      const { booking, busy } = get()
      if (!booking || busy) return
      const label = `Booked “${booking.title}” · ${whenOf(booking)}`
      const nothing = async () => {}
      const { beginBatch, endBatch } = useUndoStore.getState()
      beginBatch()
      try {
        await run(async () => {
          await sendLine(get().intent, setIntent, async () => !!(await useTimeBlockStore.getState().create(booking)))
          recordUndoWithToast({ label, toastIcon: 'event_available', undo: nothing, redo: nothing })
        })
      } finally {
        endBatch(label)
      }
    },
    replan: (day) =>
      run(async () => {
        const now = Date.now()
        const { blocks, all } = await readBooked(day, now)
        const slipped = blocks.filter((block) => isSlipped(block, now))
        if (!slipped.length) return show({ found: [], note: 'Nothing slipped. Clean slate.' })
        for (const { id } of slipped) await useTimeBlockStore.getState().update(id, { status: 'missed' })
        const items = workBy(day)
        const options = { onlyItemIds: itemIdsOf(slipped), deskTitles: deskTitles(), source: 'replan' } as const
        const found = placeItemsInWindows(items, all, getPlannerSettings(), day, now, options)
        const note = found.length
          ? `${counted(slipped.length, 'block')} slipped — marked missed (the record stays), fresh time proposed below.`
          : `${counted(slipped.length, 'slipped block')} marked missed — no room left today to re-propose.`
        show({ found, note })
      }),
    async accept() {
      const { proposals, moves, busy, intent } = get()
      if (busy || !proposals?.length) return
      set({ busy: true, intent: '' })
      const { beginBatch, endBatch } = useUndoStore.getState()
      const { create, remove } = useTimeBlockStore.getState()
      const label = `${moves ? 'Moved' : 'Planned'} ${counted(proposals.length, 'block')}`
      const done = new Set<string>()
      const nothing = async () => {}
      beginBatch()
      try {
        for (const { id, itemId, startMs, durationMin } of proposals) {
          await create({ taskId: itemId, title: '', startMs, durationMin, origin: 'auto' })
          done.add(id)
          for (const { block } of moves?.filter((move) => move.itemId === itemId) ?? []) await remove(block.id, 'one', block)
        }
        set({ ...NOTHING })
      } catch (error) {
        console.error('[calendar]', error)
        set((now) => ({ proposals: proposals.filter(({ id }) => !done.has(id)), intent: now.intent || intent }))
        showNotice({ text: `${done.size} of ${proposals.length} blocks were booked. The others are still proposed.`, icon: 'error' }, 9000)
      } finally {
        if (done.size) recordUndoWithToast({ label, toastIcon: 'event_available', undo: nothing, redo: nothing })
        endBatch(label)
        set({ busy: false })
      }
    },
    discard: () => set({ ...NOTHING }),
    change: (id, part) => set({ proposals: get().proposals?.map((row) => (row.id === id ? { ...row, ...part } : row)) ?? null }),
    drop(id) {
      const rest = get().proposals?.filter((row) => row.id !== id) ?? []
      set(rest.length ? { proposals: rest } : { ...NOTHING })
    },
    reorder: (movedId, targetId, position) => set({ proposals: reorderKeepingSlots(get().proposals ?? [], movedId, targetId, position) }),
  }
})
