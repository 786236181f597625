// The timer for working on one desk. It counts only while the user is there: time away does not run down.
import { isObject } from '../../../../shared/records/common.ts'
import type { FocusOutcome, FocusSession } from '../../../../shared/records/focus.ts'
import { api } from '../api/index.ts'
import { hapticMedium, hapticSuccess } from '../sound/haptics.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { forgetStored, readStored, writeStored } from '../storeKit/stored.ts'
import { recordTrail } from '../storeKit/trail.ts'
import { useViewStore } from '../view/viewStore.ts'
import { onNodeChange } from './nodeChanges.ts'

interface Counters {
  active: FocusSession | null
  remainingSec: number
  activeSeconds: number
  pausedSeconds: number
  isEngaged: boolean
  renewedCount: number
  /** What was worked before each renewal, in seconds. */
  earlier: readonly { planned: number; active: number }[]
}
interface FocusSessionState extends Counters {
  start(deskId: string | null, plannedSeconds: number, kind?: string): Promise<void>
  renew(plannedSeconds: number): Promise<void>
  finish(outcome: FocusOutcome): Promise<FocusSession | null>
  abandon(): Promise<void>
  /** Goes on with the session in which the window was closed. */
  resume(): Promise<void>
}

/** How far the running session has come. */
const KEPT = 'zv:focus-session'
/** Whoever was away for longer begins anew; what was worked until then is counted. */
const LONGEST_BREAK = 4 * 3_600_000
const count = (value: unknown) => (typeof value === 'number' && value > 0 ? Math.floor(value) : 0)
function readKept() {
  const kept = readStored(KEPT)
  if (!isObject(kept)) return null
  const earlier = Array.isArray(kept.earlier) ? kept.earlier.filter(isObject) : []
  return {
    id: kept.id,
    at: count(kept.at),
    activeSeconds: count(kept.activeSeconds),
    pausedSeconds: count(kept.pausedSeconds),
    earlier: earlier.map(({ planned, active }) => ({ planned: count(planned), active: count(active) })),
  }
}

const idle: Counters = { active: null, remainingSec: 0, activeSeconds: 0, pausedSeconds: 0, isEngaged: true, renewedCount: 0, earlier: [] }

const listeners = new Set<(deskId: string) => unknown>()
/** Called with the desk whenever a session on it ends with the work done. */
export function onFocusFinished(run: (deskId: string) => unknown): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}

function isEngagedWith(deskId: string | null): boolean {
  if (document.hidden || !document.hasFocus()) return false
  const { view } = useViewStore.getState()
  return !deskId || (view.kind === 'task' && view.taskId === deskId)
}

export const useFocusSessionStore = createWindowStore<FocusSessionState>((set, get) => {
  let timer: ReturnType<typeof setInterval> | undefined
  let last: Promise<unknown> = Promise.resolve()
  /** One after the other: a second press while the core still answers would begin a session that never ends, or end one twice. */
  const inTurn = <Result>(run: () => Promise<Result>): Promise<Result> => {
    const turn = last.then(run)
    last = turn.catch(() => {})
    return turn
  }
  let starting: { key: string; done: Promise<void> } | null = null
  const stop = () => {
    clearInterval(timer)
    timer = undefined
    forgetStored(KEPT)
  }
  const keep = () => {
    const { active, activeSeconds, pausedSeconds, earlier } = get()
    if (active) writeStored(KEPT, { id: active.id, at: Date.now(), activeSeconds, pausedSeconds, earlier })
  }
  let tickedAt = 0
  const startTimer = () => {
    tickedAt = Date.now()
    timer ??= setInterval(tick, 1000)
  }
  /** A hidden window ticks once a minute, a computer that sleeps not at all. */
  const secondsMissed = () => {
    const seconds = Math.floor((Date.now() - tickedAt) / 1000) - 1
    tickedAt = Date.now()
    return seconds < 5 ? 0 : seconds
  }
  const tick = () => {
    const { active, activeSeconds } = get()
    if (!active) return stop()
    const pausedSeconds = get().pausedSeconds + secondsMissed()
    const isEngaged = isEngagedWith(active.taskId)
    if (!isEngaged) set({ isEngaged, pausedSeconds: pausedSeconds + 1 })
    else
      set({
        isEngaged,
        pausedSeconds,
        activeSeconds: activeSeconds + 1,
        remainingSec: Math.max(0, active.plannedSeconds - activeSeconds - 1),
      })
    keep()
  }
  const complete = async (outcome: FocusOutcome) => {
    const { active, activeSeconds } = get()
    return active && api.focus.complete(active.id, { actualSeconds: activeSeconds, outcome })
  }
  const begin = async (taskId: string | null, kind: string, plannedSeconds: number, earlier: Counters['earlier']) => {
    await complete('continued')
    const active = await api.focus.start({ taskId, kind, plannedSeconds })
    set({ ...idle, active, remainingSec: plannedSeconds, isEngaged: isEngagedWith(taskId), renewedCount: earlier.length, earlier })
    keep()
    startTimer()
    return active
  }
  const end = async (outcome: FocusOutcome) => {
    const { active, activeSeconds: actualSeconds } = get()
    if (!active) return null
    const completed = await complete(outcome)
    const { id: sessionId, taskId, plannedSeconds } = active
    if (taskId) recordTrail('session_ended', taskId, { sessionId, outcome, actualSeconds, plannedSeconds })
    stop()
    set(idle)
    return completed
  }
  return {
    ...idle,
    start(deskId, plannedSeconds, kind = '5min') {
      const key = JSON.stringify([deskId, plannedSeconds, kind])
      if (starting?.key === key) return starting.done
      const done = inTurn(async () => {
        const { id: sessionId } = await begin(deskId, kind, plannedSeconds, [])
        if (deskId) recordTrail('session_started', deskId, { kind, plannedSeconds, sessionId })
        hapticMedium()
      }).finally(() => {
        if (starting?.done === done) starting = null
      })
      starting = { key, done }
      return done
    },
    renew: (plannedSeconds) =>
      inTurn(async () => {
        const { active, activeSeconds, earlier } = get()
        if (!active) return
        const worked = { planned: active.plannedSeconds, active: activeSeconds }
        await begin(active.taskId, active.kind, plannedSeconds, [...earlier, worked])
      }),
    finish: (outcome) =>
      inTurn(async () => {
        const deskId = get().active?.taskId
        const completed = await end(outcome)
        if (outcome === 'done' && completed) {
          if (deskId) for (const run of listeners) run(deskId)
          hapticSuccess()
        }
        return completed
      }),
    abandon: () => inTurn(async () => void (await end('abandoned'))),
    resume: () =>
      inTurn(async () => {
        const kept = readKept()
        if (!kept || get().active) return
        const active = (await api.focus.recent(30)).find(({ id, completedAt }) => id === kept.id && !completedAt)
        if (!active) return forgetStored(KEPT)
        const { at, activeSeconds, earlier } = kept
        const away = Math.max(0, Date.now() - at)
        if (away > LONGEST_BREAK) {
          await api.focus.complete(active.id, { actualSeconds: activeSeconds, outcome: 'abandoned' })
          return forgetStored(KEPT)
        }
        set({
          active,
          activeSeconds,
          earlier,
          remainingSec: Math.max(0, active.plannedSeconds - activeSeconds),
          pausedSeconds: kept.pausedSeconds + Math.round(away / 1000),
          isEngaged: isEngagedWith(active.taskId),
          renewedCount: earlier.length,
        })
        startTimer()
      }),
  }
})
/** Nobody can go back to a desk that is in the trash. What was worked until then counts. */
onNodeChange((change) => {
  const { active, abandon } = useFocusSessionStore.getState()
  if (change.type !== 'removed' || !active?.taskId || !change.ids.includes(active.taskId)) return
  abandon().catch((error: unknown) => console.error('[focus] the session of a removed desk could not be ended', error))
})
Object.assign(globalThis, { __zvFocusSession: useFocusSessionStore })
