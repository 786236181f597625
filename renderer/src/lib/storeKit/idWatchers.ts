// For what belongs to one of many things: a component follows its own by id, and the news of the others never makes it draw.
import { useCallback, useSyncExternalStore } from 'react'

export class IdWatchers {
  readonly #runs = new Map<string, Set<() => void>>()

  tell(id: string): void {
    for (const run of [...(this.#runs.get(id) ?? [])]) run()
  }
  /** Tells those whose thing has news. */
  tellWhere(hasNews: (id: string) => boolean): void {
    for (const id of this.#runs.keys()) if (hasNews(id)) this.tell(id)
  }
  /** The answer ends it. */
  watch(id: string, run: () => void): () => void {
    const own = this.#runs.get(id) ?? new Set()
    this.#runs.set(id, own.add(run))
    return () => {
      own.delete(run)
      if (!own.size && this.#runs.get(id) === own) this.#runs.delete(id)
    }
  }
}

/** What `read` gives, read anew whenever there is news of the thing. */
export function useWatched<Value>(watchers: IdWatchers, id: string, read: () => Value): Value {
  const subscribe = useCallback((run: () => void) => watchers.watch(id, run), [watchers, id])
  return useSyncExternalStore(subscribe, read)
}
