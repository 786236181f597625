// The first screen of a run can already be a visit.
import { onVisit } from '../../lib/view/viewStore.ts'
import { useOpenTrayStore } from './openTray.ts'

export function rememberVisits() {
  onVisit((view) => useOpenTrayStore.getState().open(view))
}
