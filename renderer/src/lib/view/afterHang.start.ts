// Says why the window is not where it was left, and leads back there.
import { showNotice } from '../notice/notices.ts'
import { useViewStore, viewThatHung } from './viewStore.ts'

export function tellAfterHang() {
  const view = viewThatHung()
  if (!view || view.kind === 'home') return
  const text = 'The last screen had stopped answering, so it was not opened again.'
  const action = { label: 'Open it anyway', run: () => useViewStore.getState().go(view) }
  showNotice({ text, icon: 'info', action }, 20_000)
}
