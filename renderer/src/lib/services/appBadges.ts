// How much waits for the user in an application of the sidebar. Its area tells it.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

/** By the application's key. */
const useStore = createWindowStore<{ waiting: Readonly<Record<string, number>> }>(() => ({ waiting: {} }))

export function tellAppBadge(app: string, count: number): void {
  if ((useStore.getState().waiting[app] ?? 0) !== count) useStore.setState(({ waiting }) => ({ waiting: { ...waiting, [app]: count } }))
}
export const useAppBadge = (app: string): number => useStore((state) => state.waiting[app] ?? 0)
