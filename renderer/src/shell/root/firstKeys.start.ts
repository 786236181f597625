// Some screens open with the keyboard in their field. Who goes there by keys writes on at once, while the screen is still loading.
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import { typeIntoScreen } from '../../lib/earlyKeys.ts'
import { onVisit, useViewStore } from '../../lib/view/viewStore.ts'
import type { Segment, View, ViewKind } from '../../lib/view/views.ts'

const WRITTEN_IN: ReadonlySet<ViewKind> = new Set(['search', 'vault', 'browser', 'assemble'])

const pageOf = (view: View): ViewKind => ('app' in view && findSectionEntry(view.kind as Segment, view.app)?.screen) || view.kind

export function keepFirstKeys() {
  onVisit((view) => {
    const page = pageOf(view)
    if (WRITTEN_IN.has(page) && page !== pageOf(useViewStore.getState().view)) void typeIntoScreen()
  })
}
