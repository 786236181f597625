// Whether the proposal is open, and what was proposed for each desk as it then was.
import type { SmartStackGroup } from '../../../../shared/records/smartStack.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'

export const useSmartStackStore = createWindowStore(() => ({ open: false }))
export const openSmartStack = () => useSmartStackStore.setState({ open: true })
export const closeSmartStack = () => useSmartStackStore.setState({ open: false })

interface Proposed {
  fingerprint: string
  groups: readonly SmartStackGroup[]
}
/** For as long as the window is open. */
export const proposedFor = new Map<string, Proposed>()

export const looseWidgets = (widgets: readonly Widget[]): Widget[] =>
  widgets.filter(({ archived, pinned, kind, parentSectionId }) => !archived && !pinned && kind !== 'section' && !parentSectionId)

/** Changes with what the widgets say, not with where they stand. */
export const fingerprintOf = (widgets: readonly Widget[]): string =>
  looseWidgets(widgets)
    .map(({ id, title, content }) => `${id} ${title} ${content.length}`)
    .sort()
    .join('\n')
