// The widget whose menu asked for its settings. Its body opens them, if need be as soon as it is there.
import { useEffect, useRef } from 'react'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

const useAsked = createWindowStore<{ widgetId: string | null }>(() => ({ widgetId: null }))
export const askForSetup = (widgetId: string) => useAsked.setState({ widgetId })

export function useSetupRequest(widgetId: string, open: () => void) {
  const isAsked = useAsked((state) => state.widgetId === widgetId)
  const latest = useRef(open)
  latest.current = open
  useEffect(() => {
    if (!isAsked) return
    useAsked.setState({ widgetId: null })
    latest.current()
  }, [isAsked])
}
