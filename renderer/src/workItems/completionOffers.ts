// When something the user did suggests that an item is finished, the window offers once to close it.
import type { WorkItem } from '../../../shared/records/workItem.ts'
import { DAY_MS } from '../../../shared/workItems/due.ts'
import { closeActionFor } from '../../../shared/workItems/intents.ts'
import { isLiveWorkItem } from '../../../shared/workItems/items.ts'
import type { SignalInput, SignalOutcome, WorkItemSignal } from '../../../shared/workItems/signals.ts'
import type { WorkItemState } from '../../../shared/workItems/states.ts'
import { api } from '../lib/api/index.ts'
import { createWindowStore } from '../lib/storeKit/createWindowStore.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'

export interface CompletionOffer {
  signalId: string
  itemId: string
  title: string
  verbState: WorkItemState
  verbLabel: string
  reason: string
  confidence: number
}

type Signal = Pick<WorkItemSignal, 'id' | 'kind' | 'targetRef'>

export function completionOfferForSignal({ id, kind, targetRef }: Signal, items: readonly WorkItem[]): CompletionOffer | null {
  if (!targetRef) return null
  const offer = (item: WorkItem | undefined, reason: string, confidence: number): CompletionOffer | null => {
    if (!item) return null
    const { state, label } = closeActionFor(item.intentClass)
    return { signalId: id, itemId: item.id, title: item.title || 'this item', verbState: state, verbLabel: label, reason, confidence }
  }
  const live = items.filter((item) => isLiveWorkItem(item))
  if (kind === 'block_completed' || kind === 'focus_finished') {
    const reason = kind === 'focus_finished' ? 'You just finished a focus session on this' : 'You finished the time you booked for this'
    return offer(
      live.find((item) => item.id === targetRef),
      reason,
      1,
    )
  }
  if (kind !== 'chat_message_sent') return null
  const fromChat = live.filter((item) => item.sourceType === 'chat' && item.sourceRef === targetRef)
  const newest = fromChat.sort((a, b) => b.createdAt - a.createdAt)[0]
  return offer(newest, 'You replied in the chat this came from', 0.75)
}

/** Each message of a chat is a signal of its own; whoever has answered for one of them is not asked after the next. */
async function wasAsked({ id, kind, targetRef }: Signal, itemId: string): Promise<boolean> {
  if (await api.signals.matchState(id, itemId)) return true
  if (kind !== 'chat_message_sent') return false
  const since = useWorkItemStore.getState().items.find((item) => item.id === itemId)?.createdAt ?? 0
  const recent = await api.signals.list(since).catch(() => [])
  const earlier = recent.filter((signal) => signal.kind === kind && signal.targetRef === targetRef)
  const states = await Promise.all(earlier.map((signal) => api.signals.matchState(signal.id, itemId)))
  return states.some((state) => state !== null)
}

export const COMPLETION_OFFER_WINDOW_MS = 12_000

interface CompletionOfferState {
  offer: CompletionOffer | null
  /** Notes what happened, and shows an offer when it fits an open item. Never rejects. */
  observe(signal: SignalInput): Promise<void>
  resolve(outcome: SignalOutcome): void
}

export const useCompletionOfferStore = createWindowStore<CompletionOfferState>((set, get) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    offer: null,
    async observe(input) {
      try {
        const signal = await api.signals.record(input)
        const offer = completionOfferForSignal(signal, useWorkItemStore.getState().items)
        if (!offer || (await wasAsked(signal, offer.itemId))) return
        await api.signals.markPrompted(offer.signalId, offer.itemId, offer.confidence)
        clearTimeout(timer)
        set({ offer })
        timer = setTimeout(() => {
          if (get().offer?.signalId === offer.signalId) get().resolve('ignored')
        }, COMPLETION_OFFER_WINDOW_MS)
      } catch {
        // An offer is a courtesy: what the user did has succeeded without it.
      }
    },
    resolve(outcome) {
      const { offer } = get()
      if (!offer) return
      clearTimeout(timer)
      set({ offer: null })
      api.signals.outcome(offer.signalId, offer.itemId, outcome).catch(() => {})
    },
  }
})
Object.assign(globalThis, { __zvCompletionOffer: useCompletionOfferStore })

/** What the last seven days show, in a sentence each. */
export function buildWeeklyCompletionLines(signals: readonly Pick<WorkItemSignal, 'kind' | 'occurredAt'>[], now: number): string[] {
  const recent = signals.filter(({ occurredAt }) => now - occurredAt <= 7 * DAY_MS)
  const count = (...kinds: string[]) => recent.filter(({ kind }) => kinds.includes(kind)).length
  const desks = count('desk_closed')
  const sittings = count('focus_finished', 'block_completed')
  return [
    ...(desks ? [`${desks} ${desks === 1 ? 'desk' : 'desks'} closed this week — counted from the work, not the checkboxes.`] : []),
    ...(sittings ? [`${sittings} focused ${sittings === 1 ? 'sitting' : 'sittings'} finished this week.`] : []),
  ]
}
export { buildWeeklyCompletionLines as buildSignalInsights }
