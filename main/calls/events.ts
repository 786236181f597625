// Events from the core to its windows. An event that finds no window is lost: whoever needs it kept, keeps it.
import type { Event } from '../../bridge/family.ts'
import type { StreamEvent } from '../../bridge/streams.ts'
import { widgetsChanged } from '../../bridge/subscriptions.ts'
import { type AppWindow, platform } from '../platform/contract.ts'

/** `tellWindows(documents.onChanged, id, revision)` */
export function tellWindows<V extends unknown[]>(event: Event<V>, ...values: V): void {
  platform().bridge.send('all', event.event, ...values)
}

export function tellWindow<V extends unknown[]>(window: AppWindow, event: Event<V>, ...values: V): void {
  if (!window.gone) platform().bridge.send(window, event.event, ...values)
}

/** Every window but the one that spoke. */
export function tellOtherWindows<V extends unknown[]>(speaker: AppWindow, event: Event<V>, ...values: V): void {
  for (const window of platform().windows.all()) if (window.id !== speaker.id) tellWindow(window, event, ...values)
}

/** The focused window, else the first. */
export function tellFrontWindow<V extends unknown[]>(event: Event<V>, ...values: V): void {
  const { windows } = platform()
  const window = windows.focused() ?? windows.all()[0]
  if (window) tellWindow(window, event, ...values)
}

/** One piece of a streamed answer, to the page that asked for it. */
export function tellStream(window: AppWindow, channel: string, piece: StreamEvent): void {
  if (!window.gone) platform().bridge.send(window, channel, piece)
}

/** Changes that arrive in a burst, told once: `tell` gets the distinct ids of the last `wait` milliseconds. */
export function gather(wait: number, tell: (ids: string[]) => void): (ids: Iterable<string>) => void {
  const waiting = new Set<string>()
  return (ids) => {
    const first = waiting.size === 0
    for (const id of ids) if (id) waiting.add(id)
    if (!first || !waiting.size) return
    setTimeout(() => {
      const told = [...waiting]
      waiting.clear()
      tell(told)
    }, wait).unref()
  }
}

/** For writes that no window made, such as the local API's: the ids of the desks they touched. */
export const tellWidgetsChanged = gather(40, (taskIds) => tellWindows(widgetsChanged, { taskIds }))
