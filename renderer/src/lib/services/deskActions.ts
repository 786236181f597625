// Actions that concern a whole desk and belong to other areas: calls, conversations, what the assistant builds. The desk's pill offers
// those that are provided.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export const DESK_ACTIONS = ['chat', 'meeting', 'build', 'resume', 'history'] as const
export type DeskActionName = (typeof DESK_ACTIONS)[number]
export interface DeskWideAction {
  run(deskId: string): unknown
}

type Provided = Partial<Record<DeskActionName, DeskWideAction>>
const useStore = createWindowStore<{ actions: Provided }>(() => ({ actions: {} }))

/** Null takes it back. */
export const provideDeskAction = (name: DeskActionName, action: DeskWideAction | null) =>
  useStore.setState(({ actions }) => ({ actions: { ...actions, [name]: action ?? undefined } }))

export const deskActions = (): Provided => useStore.getState().actions
export const useDeskActions = (): Provided => useStore((state) => state.actions)
