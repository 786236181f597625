// Requests of a screen that come before the service for them has begun. A press in the first second would do nothing, and words that were
// entered with it would be gone.
const REQUESTS = [
  'zv:command-new-task',
  'zv:command-new-work-item',
  'zv:composer-stage',
  'zv:onboarding-hub',
  'zv:open-assistant',
  'zv:open-conversation',
  'zv:open-meeting',
]

/** The answer ends it: whatever has come until then is asked for once more. */
export function keepEarlyRequests(): () => void {
  const early: Event[] = []
  const keep = (event: Event) => void early.push(event)
  for (const name of REQUESTS) addEventListener(name, keep)
  return () => {
    for (const name of REQUESTS) removeEventListener(name, keep)
    for (const event of early) dispatchEvent(new CustomEvent(event.type, { detail: event instanceof CustomEvent ? event.detail : null }))
  }
}
