import { useEffect } from 'react'
import { IconButton } from '../kit/IconButton.tsx'
import { historyKeys, listenForHistoryKeys } from './historyKeys.ts'
import { useViewStore } from './viewStore.ts'

/** The way back and forward through the screens, in the top bar. */
export function HistoryControls() {
  const { back, forward } = useViewStore.getState()
  const canGoBack = useViewStore((state) => state.past.length > 0)
  const canGoForward = useViewStore((state) => state.future.length > 0)
  useEffect(listenForHistoryKeys, [])
  return (
    <>
      <IconButton
        icon="arrow_back"
        label="Back"
        aria-label="Back"
        data-tip={`Back (${historyKeys.back})`}
        data-testid="history-back"
        disabled={!canGoBack}
        onClick={back}
      />
      <IconButton
        icon="arrow_forward"
        label="Forward"
        aria-label="Forward"
        data-tip={`Forward (${historyKeys.forward})`}
        data-testid="history-forward"
        disabled={!canGoForward}
        onClick={forward}
      />
    </>
  )
}
