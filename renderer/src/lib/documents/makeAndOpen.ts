// A new document is written in, or given its name, at once.
import type { DocType } from '../../../../shared/records/document.ts'
import { typeIntoNext } from '../earlyKeys.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { noteMadeHere } from '../stores/madeHere.ts'

export const makeAndOpen = (docType: DocType, open: (id: string) => unknown): Promise<void> =>
  typeIntoNext(async () => {
    const { id } = await useDocumentsStore.getState().createBlank(docType)
    noteMadeHere(id)
    await open(id)
  })
