// Which document a new document widget is to show: a new one, or one of those changed last.
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import type { WidgetKindEntry } from '../../lib/widgetKinds.ts'

export interface OfficeChoice {
  entry: WidgetKindEntry
  /** On the desk. */
  x: number
  y: number
}
export const useOfficeChoice = createWindowStore<{ choice: OfficeChoice | null }>(() => ({ choice: null }))

export const isOfficeKind = (kind: string) => kind === 'doc' || kind === 'sheet' || kind === 'slides'
export const chooseOfficeDocument = (choice: OfficeChoice | null) => useOfficeChoice.setState({ choice })
