// What the area of calls does for other screens. They offer only what is provided.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface CalledPerson {
  accountId: string
  handle: string
}
export interface PeopleCalls {
  call(person: CalledPerson, media: 'audio' | 'video'): unknown
  /** Asks whether somebody has a moment, without ringing. */
  knock(person: CalledPerson): unknown
  /** A meeting about a conversation. `people` are invited at once. */
  meet(origin: { kind: 'chat'; channelId: string; title: string }, people?: readonly CalledPerson[]): unknown
}

const useStore = createWindowStore<{ calls: Partial<PeopleCalls> }>(() => ({ calls: {} }))

export const providePeopleCalls = (part: Partial<PeopleCalls>) => useStore.setState(({ calls }) => ({ calls: { ...calls, ...part } }))
export const usePeopleCalls = (): Partial<PeopleCalls> => useStore((state) => state.calls)
