// The timer for working on one desk. It counts only while the user is there: time away does not run down.
import type { FocusOutcome, FocusSession } from '../../../../shared/records/focus.ts'
import { api } from '../api/index.ts'
import { hapticMedium, hapticSuccess } from '../sound/haptics.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { recordTrail } from '../storeKit/trail.ts'
import { useViewStore } from '../view/viewStore.ts'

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
  const stop = () => {
    clearInterval(timer)
    timer = undefined
  }
  const tick = () => {
    const { active, activeSeconds, pausedSeconds } = get()
    if (!active) return stop()
    const isEngaged = isEngagedWith(active.taskId)
    if (!isEngaged) return set({ isEngaged, pausedSeconds: pausedSeconds + 1 })
    set({ isEngaged, activeSeconds: activeSeconds + 1, remainingSec: Math.max(0, active.plannedSeconds - activeSeconds - 1) })
  }
  const complete = async (outcome: FocusOutcome) => {
    const { active, activeSeconds } = get()
    return active && api.focus.complete(active.id, { actualSeconds: activeSeconds, outcome })
  }
  const begin = async (taskId: string | null, kind: string, plannedSeconds: number, earlier: Counters['earlier']) => {
    await complete('continued')
    const active = await api.focus.start({ taskId, kind, plannedSeconds })
    set({ ...idle, active, remainingSec: plannedSeconds, isEngaged: isEngagedWith(taskId), renewedCount: earlier.length, earlier })
    timer ??= setInterval(tick, 1000)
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
    async start(deskId, plannedSeconds, kind = '5min') {
      const { id: sessionId } = await begin(deskId, kind, plannedSeconds, [])
      if (deskId) recordTrail('session_started', deskId, { kind, plannedSeconds, sessionId })
      hapticMedium()
    },
    async renew(plannedSeconds) {
      const { active, activeSeconds, earlier } = get()
      if (!active) return
      const worked = { planned: active.plannedSeconds, active: activeSeconds }
      await begin(active.taskId, active.kind, plannedSeconds, [...earlier, worked])
    },
    async finish(outcome) {
      const deskId = get().active?.taskId
      const completed = await end(outcome)
      if (outcome === 'done' && completed) {
        if (deskId) for (const run of listeners) run(deskId)
        hapticSuccess()
      }
      return completed
    },
    abandon: async () => void (await end('abandoned')),
  }
})
Object.assign(globalThis, { __zvFocusSession: useFocusSessionStore })
