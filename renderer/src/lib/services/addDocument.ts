// Asks which document of one type to add somewhere: a new one, one from a file, or one that exists.
import type { DocType } from '../../../../shared/records/document.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { addToOpenDesk } from './openDesk.ts'

interface AddDocument {
  request: { docType: DocType; onPicked: (documentId: string) => unknown } | null
  close(): void
}
export const useAddDocumentStore = createWindowStore<AddDocument>((set) => ({ request: null, close: () => set({ request: null }) }))

/** Those that are mostly there already, here or as a file. */
const ASKED: readonly string[] = ['doc', 'sheet', 'slides'] satisfies DocType[]

/** As `addToOpenDesk`, but an office document is chosen first. */
export function chooseForOpenDesk(kind: string): unknown {
  if (!ASKED.includes(kind)) return addToOpenDesk(kind)
  const onPicked = async (documentId: string) => {
    const id = await addToOpenDesk(kind, documentId)
    // A whole document seldom finds room where the user is looking.
    if (id) (await import('../stores/widgets.ts')).useWidgetStore.getState().focusOn(id)
  }
  return useAddDocumentStore.setState({ request: { docType: kind as DocType, onPicked } })
}
