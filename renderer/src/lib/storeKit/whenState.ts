import type { WindowStore } from './createWindowStore.ts'

/** Once the store is so: at once, or after a later change. */
export async function whenState<T>(store: Pick<WindowStore<T>, 'getState' | 'subscribe'>, isSo: (state: T) => boolean): Promise<void> {
  if (isSo(store.getState())) return
  await new Promise<void>((done) => {
    const stop = store.subscribe((state) => {
      if (!isSo(state)) return
      stop()
      done()
    })
  })
}
