// Tells that something was written, once the writing has paused.
const delay = 900
let handler: (() => void) | null = null
let timer: ReturnType<typeof setTimeout> | undefined

export function setChangeNoticeHandler(next: (() => void) | null) {
  handler = next
}

const watchers = new Set<() => void>()
/** For screens that show what other places write. Returns what ends it. */
export function watchChanges(run: () => void): () => void {
  watchers.add(run)
  return () => void watchers.delete(run)
}
export const tellWatchers = () => {
  for (const run of watchers) run()
}

export function scheduleChangeNotice() {
  if (!handler && !watchers.size) return
  clearTimeout(timer)
  timer = setTimeout(() => {
    timer = undefined
    handler?.()
    tellWatchers()
  }, delay)
}
