// Tells one listener that something was written, once the writing has paused.
const delay = 900
let handler: (() => void) | null = null
let timer: ReturnType<typeof setTimeout> | undefined

export function setChangeNoticeHandler(next: (() => void) | null) {
  handler = next
}

export function scheduleChangeNotice() {
  if (!handler) return
  clearTimeout(timer)
  timer = setTimeout(() => {
    timer = undefined
    handler?.()
  }, delay)
}
