// What takes its time to be made or fetched opens by itself only for those who still wait for it.
import { showNotice } from '../notice/notices.ts'
import { isWritingOn, latestPress } from '../writingOn.ts'
import { useViewStore } from './viewStore.ts'

const OFFERED_MS = 20_000

/** Call it with the press. What it returns opens the thing; whoever has gone on meanwhile is told `text` instead, with the way there. */
export function openWhenReady(): <Opened>(text: string, open: () => Opened) => Opened | undefined {
  const { view } = useViewStore.getState()
  const press = latestPress()
  return (text, open) => {
    if (useViewStore.getState().view === view && !isWritingOn(press)) return open()
    showNotice({ text, icon: 'check_circle', action: { label: 'Open', run: open } }, OFFERED_MS)
    return undefined
  }
}
