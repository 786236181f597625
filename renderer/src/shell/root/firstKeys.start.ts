// Some screens open with the keyboard in their field. Who goes there by keys writes on at once, while the screen is still loading.
import type { DocType } from '../../../../shared/records/document.ts'
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import { typeIntoScreen, typeOnScreen } from '../../lib/earlyKeys.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { Segment, View, ViewKind } from '../../lib/view/views.ts'
import { nextScreenShown } from './nextScreen.ts'

const WRITTEN_IN: ReadonlySet<ViewKind> = new Set(['search', 'vault', 'browser', 'assemble'])

/** Their keyboard is in the words, or in a cell, as soon as they are there. Elsewhere letters choose tools. */
const WRITTEN: ReadonlySet<DocType> = new Set(['doc', 'sheet'])

/** Each text is a place of its own: what is typed on the way from one to the next belongs into that. */
function writtenPlaceOf(view: View): string | undefined {
  const id = view.kind === 'document' ? view.documentId : view.kind === 'office' && view.doc
  if (id) return useDocumentsStore.getState().list.find((one) => one.id === id && WRITTEN.has(one.docType))?.id
  const page = ('app' in view && findSectionEntry(view.kind as Segment, view.app)?.screen) || view.kind
  return WRITTEN_IN.has(page) ? page : undefined
}

export function keepFirstKeys() {
  useViewStore.subscribe(({ view }, { view: before }) => {
    const place = writtenPlaceOf(view)
    if (place && place !== writtenPlaceOf(before)) void typeIntoScreen(nextScreenShown())
    if (view.kind === 'task' && !(before.kind === 'task' && before.taskId === view.taskId)) void typeOnScreen(nextScreenShown())
  })
}
