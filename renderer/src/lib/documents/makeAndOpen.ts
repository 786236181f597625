// A new document is written in, or given its name, at once.
import type { DocType } from '../../../../shared/records/document.ts'
import { typeIntoNext } from '../earlyKeys.ts'
import { useDocumentsStore } from '../stores/documents.ts'
import { noteMadeHere } from '../stores/madeHere.ts'

/** Where letters are tools from the first one on. */
const DRAWN: ReadonlySet<DocType> = new Set(['design', 'draw'])

export function makeAndOpen(docType: DocType, open: (id: string) => unknown): Promise<void> {
  const make = async () => {
    const { id } = await useDocumentsStore.getState().createBlank(docType)
    noteMadeHere(id)
    await open(id)
  }
  return DRAWN.has(docType) ? make() : typeIntoNext(make)
}
