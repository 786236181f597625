// Whoever saves with a delay registers here: the window asks before it closes, when it hides and before the application quits.
const flushers = new Set<() => unknown>()

export function onFlush(run: () => unknown): () => void {
  flushers.add(run)
  return () => flushers.delete(run)
}

export async function flushPage(): Promise<void> {
  await Promise.allSettled([...flushers].map(async (run) => run()))
}
