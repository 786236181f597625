// What changed on a desk, and on what belongs to it, since the user was last there.
import type { HealthSnapshot } from '../../../../../shared/records/event.ts'
import { api } from '../../../lib/api/index.ts'
import { onFlush } from '../../../lib/link/flush.ts'
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'
import { forgetStored, readStored, writeStored } from '../../../lib/storeKit/stored.ts'
import { onShownChange } from '../../../lib/stores/shownChanges.ts'
import { onWidgetChange } from '../../../lib/stores/widgetChanges.ts'

interface ContextHealth {
  deskId: string | null
  /** The desk against the last visit. */
  lastVisit: HealthSnapshot | null
  related: readonly string[]
  health: Readonly<Record<string, HealthSnapshot>>
}
const closed: ContextHealth = { deskId: null, lastVisit: null, related: [], health: {} }
export const useContextHealthStore = createWindowStore<ContextHealth>(() => closed)

const isOpen = (deskId: string) => useContextHealthStore.getState().deskId === deskId

export async function refreshHealth(ids: readonly string[]): Promise<void> {
  const found = await Promise.all(ids.map((id) => api.context.health(id).catch(() => null)))
  const known = found.flatMap((snapshot) => (snapshot ? [[snapshot.objectId, snapshot] as const] : []))
  useContextHealthStore.setState(({ health }) => ({ health: { ...health, ...Object.fromEntries(known) } }))
}

const WORKED_ON = 'ombrix.desk-worked-on'
let ended: Promise<unknown> | undefined
/** Who was cut off at work, by a forced end of the program, has seen what they did themselves. */
export function endLastVisit(): Promise<unknown> {
  const deskId = readStored(WORKED_ON)
  ended ??= Promise.resolve(typeof deskId === 'string' && api.context.markReviewed(deskId)).catch(() => {})
  return ended
}

/** Returns what ends the visit. What the user does during a visit is no news at the next one. */
export function visitDesk(deskId: string): () => void {
  useContextHealthStore.setState({ ...closed, deskId })
  const lastIsEnded = endLastVisit()
  const look = async () => {
    await lastIsEnded
    const lastVisit = await api.context.resumeSummary(deskId)
    // Only now: it would have counted nothing afterwards.
    await api.context.markReviewed(deskId)
    const related = await api.context.related(deskId)
    if (isOpen(deskId)) useContextHealthStore.setState({ lastVisit, related })
  }
  look().catch((error: unknown) => console.warn('[desk] its changes were not read', error))
  let hasWorked = false
  const noteWork = ({ taskId }: { taskId: string }) => {
    if (taskId !== deskId || hasWorked) return
    hasWorked = true
    writeStored(WORKED_ON, deskId)
  }
  const review = () => {
    if (hasWorked) forgetStored(WORKED_ON)
    hasWorked = false
    return api.context.markReviewed(deskId).catch(() => {})
  }
  const ends = [onFlush(review), onShownChange(noteWork), onWidgetChange((widget, { type }) => type !== 'loaded' && noteWork(widget))]
  return () => {
    for (const end of ends) end?.()
    void review()
    if (isOpen(deskId)) useContextHealthStore.setState(closed)
  }
}

export const hideLastVisit = () => useContextHealthStore.setState({ lastVisit: null, related: [] })
