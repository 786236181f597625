// Tells the flows of two things that happen in the workspace. Nobody waits for them, and they fail nobody.
import { AsyncLocalStorage } from 'node:async_hooks'

export type AutomationEvent = { name: 'task-completed'; nodeId: string } | { name: 'row-added'; tableId: string }

let dispatcher: ((event: AutomationEvent) => unknown) | null = null
/** Set within the work of a flow, and only there: what the user does meanwhile starts flows as always. */
const suppressed = new AsyncLocalStorage<true>()

export function setAutomationDispatcher(dispatch: ((event: AutomationEvent) => unknown) | null): void {
  dispatcher = dispatch
}

export function emitAutomationEvent(event: AutomationEvent): void {
  if (suppressed.getStore() || !dispatcher) return
  const dispatch = dispatcher
  queueMicrotask(async () => {
    try {
      await dispatch(event)
    } catch (error) {
      console.error(`[automation] ${event.name} failed:`, error)
    }
  })
}

/** What the work writes starts no flows, however the work ends. */
export const withAutomationSuppressed = <T>(work: () => Promise<T>): Promise<T> => suppressed.run(true, work)
