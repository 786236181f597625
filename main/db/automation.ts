// Tells the flows of two things that happen in the workspace. Nobody waits for them, and they fail nobody.

export type AutomationEvent = { name: 'task-completed'; nodeId: string } | { name: 'row-added'; tableId: string }

let dispatcher: ((event: AutomationEvent) => unknown) | null = null
let suppressed = 0

export function setAutomationDispatcher(dispatch: ((event: AutomationEvent) => unknown) | null): void {
  dispatcher = dispatch
}

export function emitAutomationEvent(event: AutomationEvent): void {
  if (suppressed > 0 || !dispatcher) return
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
export async function withAutomationSuppressed<T>(work: () => Promise<T>): Promise<T> {
  suppressed++
  try {
    return await work()
  } finally {
    suppressed--
  }
}
