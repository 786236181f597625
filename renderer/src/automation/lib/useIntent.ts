import { useEffect, useRef } from 'react'
import { type IntentKey, usePendingIntentStore } from '../../lib/stores/pendingIntents.ts'

/** Does at once what another screen asked for, such as making something new. */
export function useIntent(key: IntentKey, run: () => unknown) {
  const isPending = usePendingIntentStore(({ pending }) => pending === key)
  const newest = useRef(run)
  newest.current = run
  useEffect(() => {
    if (isPending && usePendingIntentStore.getState().consume(key)) void newest.current()
  }, [isPending, key])
}
