// Which conversations the user has before their eyes. Only those count as read: a window in the background reads nothing.
const shown = new Map<string, number>()
const listeners = new Set<() => void>()

/** While a conversation is on the screen; the answer ends it. */
export function showConversation(id: string): () => void {
  shown.set(id, (shown.get(id) ?? 0) + 1)
  for (const run of listeners) run()
  return () => {
    const left = (shown.get(id) ?? 1) - 1
    if (left) shown.set(id, left)
    else shown.delete(id)
  }
}

export const isBeingRead = (id: string): boolean => shown.has(id) && document.visibilityState === 'visible' && document.hasFocus()

/** Called when something came before the user's eyes. */
export function onSeen(run: () => void): () => void {
  listeners.add(run)
  addEventListener('focus', run)
  document.addEventListener('visibilitychange', run)
  return () => {
    listeners.delete(run)
    removeEventListener('focus', run)
    document.removeEventListener('visibilitychange', run)
  }
}
